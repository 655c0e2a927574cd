const [FIRST, LAST] = [301, 399];

/** The number after the highest one; freed numbers only when 399 is taken. Undefined: none is left. */
export function freeNumber(taken: readonly number[]): number | undefined {
  const next = Math.max(FIRST - 1, ...taken) + 1;
  if (next <= LAST) return next;
  return Array.from({ length: LAST - FIRST + 1 }, (_, place) => FIRST + place).find(number => !taken.includes(number));
}
