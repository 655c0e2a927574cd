/**
 * The text in which pages look for a vendor's words: the whole failure as JSON, without backslashes, because clouds put
 * JSON into texts and some words stand beside a quotation mark.
 */
export function failureText(failure: unknown): string {
  const value = failure instanceof Error ? { ...failure, message: failure.message } : failure;
  try {
    return (JSON.stringify(value) ?? '').replaceAll('\\', '');
  } catch {
    return String(failure);
  }
}

/** Whether a failure holds at least one of the words. */
export function mentions(failure: unknown, ...words: string[]): boolean {
  const text = failureText(failure);
  return words.some(word => text.includes(word));
}
