/** Marks that turn the direction of writing would turn the words around the name too. */
export const tidyName = (typed: string): string =>
  typed
    .replace(/[\u202A-\u202E\u2066-\u2069]/g, '')
    .replace(/[\s\p{Cc}]+/gu, ' ')
    .trim()
    .slice(0, 80)
    .toWellFormed();
