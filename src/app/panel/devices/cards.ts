import type { Wording } from '#core/texts/wording';

export interface Card<Row> {
  readonly key: string;
  readonly heading?: Wording;
  readonly rows: readonly Row[];
}

interface Section<Row> extends Omit<Card<Row>, 'rows'> {
  /** The section begins a card of its own, unless the card before has a single row. */
  readonly isApart?: boolean;
  /** Undefined: there is no such section. Without any row only its heading shows. */
  readonly rows: readonly Row[] | undefined;
}

/** Puts sections into cards. One without a heading goes on in the card before, as long as that has none either. */
export function cardsOf<Row>(sections: readonly Section<Row>[]): Card<Row>[] {
  const cards: Card<Row>[] = [];
  for (const { isApart, rows, ...section } of sections) {
    if (!rows || (!section.heading && !rows.length)) continue;
    const last = cards.at(-1);
    const goesOn = last && !last.heading && !section.heading && (!isApart || last.rows.length === 1);
    if (goesOn) cards[cards.length - 1] = { ...last, rows: [...last.rows, ...rows] };
    else cards.push({ ...section, rows });
  }
  return cards;
}
