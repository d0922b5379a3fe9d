import { Fragment } from 'react';

/** So much of a text is shown, with the first word that was found. */
const SHOWN = 240;
const BEFORE = 60;

/** Marks what was searched for. Signs in the words stand for themselves. */
export function HighlightWords({ text, words }: { text: string; words: string }) {
  const wanted = [words, ...words.split(/\s+/)]
    .filter(Boolean)
    .map((word) => word.replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&'));
  if (wanted.length === 0) return excerpt(text, 0);
  const found = new RegExp(`(${wanted.join('|')})`, 'giu');
  return excerpt(text, text.search(found))
    .split(found)
    .map((part, place) => {
      const Part = place % 2 === 1 ? 'mark' : Fragment;
      // oxlint-disable-next-line react/no-array-index-key -- nothing but its place tells a part from the others
      return <Part key={place}>{part}</Part>;
    });
}

function excerpt(text: string, at: number): string {
  const from = at > BEFORE && text.length > SHOWN ? at - BEFORE : 0;
  const shown = text.slice(from, from + SHOWN).toWellFormed();
  return (from > 0 ? '…' : '') + shown + (from + SHOWN < text.length ? '…' : '');
}
