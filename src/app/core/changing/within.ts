/** Milliseconds that a reading gets to tell what became of a command: people have waited for the command's own answer already. */
export const PATIENCE = 10_000;

/** The outcome of some work, or a failure as without a connection when it takes longer. The work itself goes on. */
export function within<T>(milliseconds: number, work: Promise<T>): Promise<T> {
  let timer: ReturnType<typeof setTimeout>;
  const tooLate = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(Object.assign(new Error('No answer in time'), { status: 0 })), milliseconds);
  });
  return Promise.race([work, tooLate]).finally(() => clearTimeout(timer));
}
