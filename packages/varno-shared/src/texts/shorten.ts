/** Never ends in half a character. */
export const shorten = (text: string, most: number): string => text.slice(0, most).toWellFormed().trim();
