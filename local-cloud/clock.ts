/** The clouds' own clock: it can be moved forward, and whatever falls due on the way happens in its order. */
export class Clock {
  #offset = 0;
  readonly #jobs = new Set<{ due: number; run: () => void; timer?: NodeJS.Timeout }>();

  now(): number {
    return Date.now() + this.#offset;
  }

  iso(): string {
    return new Date(this.now()).toISOString();
  }

  /** Runs something later, as long as the process lives; the returned function calls it off. */
  after(milliseconds: number, run: () => void): () => void {
    const job = { due: this.now() + milliseconds, run, timer: undefined as NodeJS.Timeout | undefined };
    const start = () => {
      this.#jobs.delete(job);
      run();
    };
    job.run = start;
    job.timer = setTimeout(start, milliseconds).unref();
    this.#jobs.add(job);
    return () => this.#drop(job);
  }

  forward(milliseconds: number): void {
    const target = this.now() + milliseconds;
    for (;;) {
      const next = [...this.#jobs].sort((a, b) => a.due - b.due)[0];
      if (!next || next.due > target) break;
      this.#offset += Math.max(0, next.due - this.now());
      clearTimeout(next.timer);
      next.run();
    }
    this.#offset += Math.max(0, target - this.now());
    for (const job of this.#jobs) {
      clearTimeout(job.timer);
      job.timer = setTimeout(job.run, job.due - this.now()).unref();
    }
  }

  reset(): void {
    for (const job of this.#jobs) this.#drop(job);
    this.#offset = 0;
  }

  #drop(job: { timer?: NodeJS.Timeout; due: number; run: () => void }): void {
    clearTimeout(job.timer);
    this.#jobs.delete(job);
  }
}
