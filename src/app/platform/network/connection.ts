import { Injectable, inject } from '@angular/core';
import { SteadyClock } from '#platform/steady-clock';

/** Whether the backend can be reached, as its realtime database knows it. */
@Injectable({ providedIn: 'root' })
export class Connection {
  private readonly clock = inject(SteadyClock);
  /** Milliseconds by which the backend's clock is ahead of that one, once it is known. */
  private ahead?: number;

  /** The present time as all phones see it, however their own clocks are set. */
  now(): number {
    return this.ahead === undefined ? Date.now() : this.clock.now() + this.ahead;
  }

  /** Tells each change; the returned function ends it. */
  follow(changed: (isConnected: boolean) => void): () => void {
    const watch = Promise.all([
      import('firebase/database'),
      import('./firebase-app.ts'),
      import('#platform/local-clouds').then(({ localClouds }) => localClouds()),
    ]).then(([{ connectDatabaseEmulator, forceWebSockets, getDatabase, onValue, ref }, { firebaseApp }, local]) => {
      forceWebSockets(); // or it changes to long polling after one failure, and stays there
      const database = getDatabase(firebaseApp);
      if (local && !isLocal) connectDatabaseEmulator(database, 'localhost', local.database);
      isLocal = true;
      const ends = [
        onValue(ref(database, '.info/serverTimeOffset'), value => (this.ahead = Date.now() + (Number(value.val()) || 0) - this.clock.now())),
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
