import { Injectable } from '@angular/core';

/** Whether the backend can be reached, as its realtime database knows it. */
@Injectable({ providedIn: 'root' })
export class Connection {
  /** Milliseconds by which the backend's clock is ahead of the phone's, as far as is known. */
  private ahead = 0;

  /** The present time as all phones see it, however their own clocks are set. */
  now(): number {
    return Date.now() + this.ahead;
  }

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
      const ends = [
        onValue(ref(database, '.info/serverTimeOffset'), value => (this.ahead = Number(value.val()) || 0)),
        onValue(ref(database, '.info/connected'), value => changed(value.val() === true)),
      ];
      return () => ends.forEach(end => end());
    });
    watch.catch(() => changed(false)); // its script couldn't be loaded
    return () => void watch.then(end => end()).catch(() => undefined);
  }
}

/** The stand-in may be named only once. */
let isLocal = false;
