import { leavesDoubt } from '#core/texts/failure-text';
import { PATIENCE, within } from './within.ts';

interface Making<Entry, Wanted, Reply> {
  /** What is there now. */
  list(): Promise<readonly Entry[]>;
  make(wanted: Wanted): Promise<Reply>;
  /** Whether this entry may have come of that try. */
  isFrom(entry: Entry, tried: Wanted): boolean;
  /** Changes an entry, which an earlier try has made, to what the form says now. */
  bring(entry: Entry, wanted: Wanted, tried: readonly Wanted[]): Promise<unknown>;
}

/**
 * For a form that makes something in a list:
 *
 *     private readonly create = makeOnce({ list, make, isFrom: (room, tried) => room.name === tried.name, bring });
 *     await this.create(this.form.getRawValue());
 *
 * A try whose answer was lost may have made the entry all the same. Then the next try finds it among those that weren't there before
 * the first, and only changes it, because the form may say something else by now. Answers what was made: the cloud's reply or the entry.
 */
export function makeOnce<Entry extends { readonly id: unknown }, Wanted, Reply>({ list, make, isFrom, bring }: Making<Entry, Wanted, Reply>) {
  let before: ReadonlySet<unknown> | undefined;
  /** Nobody knows what became of them. */
  let tried: Wanted[] = [];
  const find = async () => (await within(PATIENCE, list())).find(entry => !before!.has(entry.id) && tried.some(wanted => isFrom(entry, wanted)));

  async function makeOrFind(wanted: Wanted): Promise<Reply | Entry> {
    const earlier = tried.length && (await find());
    tried.push(wanted);
    if (earlier) return finish(earlier, wanted);
    try {
      return await make(wanted);
    } catch (failure) {
      const isFirst = tried.length === 1;
      if (isFirst && !leavesDoubt(failure)) {
        [before, tried] = [undefined, []];
        throw failure;
      }
      // Even a refusal may be the work of an earlier try: "exists".
      const made = await find().catch(() => undefined);
      if (!made) throw failure;
      return isFirst ? made : finish(made, wanted);
    }
  }
  async function finish(made: Entry, wanted: Wanted): Promise<Entry> {
    await bring(made, wanted, tried);
    return made;
  }
  return async (wanted: Wanted): Promise<Reply | Entry> => {
    before ??= new Set((await list()).map(({ id }) => id));
    const made = await makeOrFind(wanted);
    [before, tried] = [undefined, []];
    return made;
  };
}
