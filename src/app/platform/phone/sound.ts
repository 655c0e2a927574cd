import { Injectable } from '@angular/core';

/** Plays the app's own recordings. */
@Injectable({ providedIn: 'root' })
export class Sound {
  /** A file below assets/sounds/, like "en/arm_male". Fails when the phone refuses. */
  async play(name: string): Promise<void> {
    await new Audio(`assets/sounds/${name}.mp3`).play();
  }
}
