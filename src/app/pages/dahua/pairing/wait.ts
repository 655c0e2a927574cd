import { signal } from '@angular/core';

/** Seconds that people see running down, and how they ended. */
export class Wait {
  readonly length: number;
  readonly left = signal(0);
  readonly over: Promise<string>;
  private resolve!: (how: string) => void;
  private readonly timer: ReturnType<typeof setInterval>;

  constructor(seconds: number) {
    this.length = seconds;
    this.left.set(seconds);
    this.over = new Promise(resolve => (this.resolve = resolve));
    this.timer = setInterval(() => {
      if (this.left() > 1) this.left.update(left => left - 1);
      else this.end('run down');
    }, 1000);
  }

  end(how: string): void {
    clearInterval(this.timer);
    this.left.set(0);
    this.resolve(how);
  }
}
