/** Records of a reply that the app can't make sense of. Its message names the members, never their values. */
export class OddRecords extends Error {}

/** What several requests or records brought together, though some may have failed: that much is shown, marked as outdated. */
export class Gathered<T> {
  readonly found: T;
  readonly failure: unknown;

  constructor(found: T, failure?: unknown) {
    this.found = found;
    this.failure = failure;
  }

  map<Other>(edit: (found: T) => Other): Gathered<Other> {
    return new Gathered(edit(this.found), this.failure);
  }
}
