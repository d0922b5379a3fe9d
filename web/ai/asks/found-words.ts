/** The text in parts: those for which it was found, and the rest. Words of two letters stand everywhere. */
export function partsWithWords(text: string, words: string | null): { part: string; isWord: boolean }[] {
  const wanted = (words ?? '')
    .toLowerCase()
    .split(/[\s,;:!?"“”()]+/)
    .filter((word) => word.length > 2);
  if (wanted.length === 0) return [{ part: text, isWord: false }];
  const pattern = wanted.map((word) => word.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')).join('|');
  return text
    .split(new RegExp(`(${pattern})`, 'giu'))
    .map((part, place) => ({ part, isWord: place % 2 === 1 }))
    .filter(({ part }) => part !== '');
}
