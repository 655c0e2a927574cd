/** A text as one segment, or one value, of an address. Also brackets and quotation marks, which some readers cut at. */
export const encodePart = (text: string): string =>
  encodeURIComponent(text).replace(/[!'()*]/g, character => `%${character.charCodeAt(0).toString(16).toUpperCase()}`);
