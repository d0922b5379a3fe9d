/**
 * How long it takes to read the worst that strangers may write: as long as a message can be, twice that and four
 * times that. More than 50 ms for the first is too slow; each next one should take about twice as long.
 */

import { findContactParts } from '#shared/texts/find-contact-parts.ts';
import { parseChatText } from '#shared/texts/parse-chat-text.ts';

const LENGTHS = [20_000, 40_000, 80_000];

const texts = [
  'a',
  '*a ',
  '*a* ',
  '**a *b __c _d ~~e ~f ',
  '`',
  '`a',
  '```a\n',
  '|',
  '|\n',
  'a|\n-|\n',
  '> ',
  '1. \n',
  '2',
  '2-',
  '415-555-2671 ',
  '415-555-2671          ',
  '(',
  'https://a.example/( ',
  'https://...',
  '< ',
  'a.',
  'a@',
  'a@a.',
  'a@a.example ',
];

function milliseconds(text: string): number {
  const times = Array.from({ length: 5 }, () => {
    const start = performance.now();
    parseChatText(text);
    findContactParts(text);
    return performance.now() - start;
  });
  return Math.min(...times);
}

const results = texts.map((piece) => ({
  piece,
  times: LENGTHS.map((length) => milliseconds(piece.repeat(length / piece.length))),
}));
console.log(`Reading ${LENGTHS.join(', ')} characters, the slowest of ${texts.length} texts:`);
for (const { piece, times } of results
  .toSorted((a, b) => Math.max(...b.times) - Math.max(...a.times))
  .slice(0, 5))
  console.log(`${times.map((time) => time.toFixed(1)).join(', ')} ms of ${JSON.stringify(piece)}`);
