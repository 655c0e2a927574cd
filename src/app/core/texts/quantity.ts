/** Like "21.5 °C", with the comma of the app's language. `decimals` are always shown; without them as many as there are, up to two. */
export function quantity(value: number, unit: string, decimals?: number): string {
  const digits = { maximumFractionDigits: decimals ?? 2, ...(decimals !== undefined && { minimumFractionDigits: decimals }), useGrouping: false };
  return value.toLocaleString(document.documentElement.lang || 'en', digits) + unit;
}

/** What all clouds measure in. */
export const CELSIUS = ' °C';

export const degrees = (celsius: number): string => quantity(celsius, CELSIUS);
