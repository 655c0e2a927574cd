import { Injectable } from '@angular/core';

/** Whether the backend can be reached, as its realtime database knows it. */
@Injectable({ providedIn: 'root' })
export class Connection {
  /** Tells each change; the returned function ends it. */
  follow(changed: (isConnected: boolean) => void): () => void {
    const watch = Promise.all([
      import('firebase/database'),
      import('./firebase-app.ts'),
      import('./local-clouds.ts').then(({ localClouds }) => localClouds()),
    ]).then(([{ connectDatabaseEmulator, forceWebSockets, getDatabase, onValue, ref }, { firebaseApp }, local]) => {
      forceWebSockets(); // or it changes to long polling after one failure, and stays there
      const database = getDatabase(firebaseApp);
      if (local && !isLocal) connectDatabaseEmulator(database, 'localhost', local.database);
      isLocal = true;
      return onValue(ref(database, '.info/connected'), value => changed(value.val() === true));
    });
    watch.catch(() => changed(false)); // its script couldn't be loaded
    return () => void watch.then(end => end()).catch(() => undefined);
  }
}

/** The stand-in may be named only once. */
let isLocal = false;
