const segmenter = new Intl.Segmenter(undefined, { granularity: 'word' });

/** "Invoices" and "invoice" are the same here: only how a word begins counts. */
const WORD_BEGINS = 5;

const wordsOf = (text: string): Set<string> =>
  new Set(
    [...segmenter.segment(text.normalize('NFC').toLowerCase())].flatMap(({ segment, isWordLike }) =>
      isWordLike ? segment.slice(0, WORD_BEGINS) : [],
    ),
  );

/** A word that stands in more of them, such as "the", says nothing about any. */
const TELLING_PART = 0.2;

/** Those that share most telling words with the question come first, all others stay in their order. */
export function fittingFirst<Memory extends { text: string }>(
  memories: readonly Memory[],
  question: string,
): Memory[] {
  const asked = wordsOf(question);
  const shared = memories.map(({ text }) => [...wordsOf(text).intersection(asked)]);
  const counts = new Map<string, number>();
  for (const word of shared.flat()) counts.set(word, (counts.get(word) ?? 0) + 1);
  const most = Math.max(1, memories.length * TELLING_PART);
  const telling = shared.map((words) => words.filter((word) => (counts.get(word) ?? 0) <= most).length);
  return memories
    .map((memory, place) => ({ memory, fits: telling[place] ?? 0 }))
    .toSorted((one, other) => other.fits - one.fits)
    .map(({ memory }) => memory);
}
