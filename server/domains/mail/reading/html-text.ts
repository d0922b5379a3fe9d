/** Writes down the words of an HTML e-mail while it is read, line by line as people see them. */
import { quoteHeadAt } from '#shared/vocabulary/quote-heads.ts';
import { beginsForwarded, quoteMarkOf } from '#shared/vocabulary/quoted-text.ts';

const LINES = new Set(
  'address article aside center dd dir div dl dt figcaption figure footer header hr li main ol pre section table tr ul'.split(
    ' ',
  ),
);
const PARAGRAPHS = new Set('blockquote h1 h2 h3 h4 h5 h6 p'.split(' '));
const CELLS = new Set(['td', 'th']);
/** Newsletters fill their preview with characters that nobody sees; a single one may be part of a word. */
const UNSEEN = /(?: ?[\u034F\u00AD\u200B-\u200D]){2,} ?/g;

/** `breaks`: those before it. */
type Piece = { words: string; breaks: number; quoted: boolean };
/** An element that is open. */
type Box = {
  quoted: boolean;
  /** Its first piece, if it holds an earlier message and its head, which was not found yet. */
  holderFrom?: number | undefined;
};

/** Earlier messages get the marks that they have in plain text. */
export function textWriter() {
  const written: Piece[] = [];
  const boxes: Box[] = [{ quoted: false }];
  /** Line breaks before the next words; blocks within blocks share theirs. */
  let breaks = 0;
  let preformatted = 0;

  const isQuoted = () => boxes.at(-1)?.quoted === true;
  const addWords = (words: string) => {
    const isFirst = written.length === 0 || breaks > 0;
    const next = isFirst || written.at(-1)?.words.endsWith(' ') ? words.trimStart() : words;
    if (next === '') return;
    written.push({ words: next, breaks: written.length > 0 ? breaks : 0, quoted: isQuoted() });
    breaks = 0;
  };
  const addBreak = () => {
    breaks = Math.min(breaks + 1, 2);
  };
  const addEdge = (element: string) => {
    if (PARAGRAPHS.has(element)) breaks = 2;
    else if (LINES.has(element)) breaks = Math.max(breaks, 1);
    else if (CELLS.has(element)) addWords(' ');
  };

  const wordsFrom = (start: number) =>
    written
      .slice(start)
      .map(({ words }) => words)
      .join('');
  const followsHead = () => {
    const line = written.findLastIndex((piece) => piece.breaks > 0);
    return quoteHeadAt([wordsFrom(Math.max(line, 0)).trim()], 0) !== undefined;
  };
  const quoteFrom = (start: number) => {
    for (const piece of written.slice(start)) piece.quoted = true;
  };
  const openBox = (element: string, attributes: Readonly<Record<string, string>>) => {
    const around = boxes.at(-1);
    const mark = quoteMarkOf(element, attributes);
    let quoted = around?.quoted === true || mark === 'quote' || mark === 'rest';
    if (element === 'blockquote' && !quoted) quoted = around?.holderFrom !== undefined || followsHead();
    const holder = quoted ? boxes.findLast(({ holderFrom }) => holderFrom !== undefined) : undefined;
    if (holder?.holderFrom !== undefined && element === 'blockquote') {
      const isForwarded = beginsForwarded(wordsFrom(holder.holderFrom));
      quoteFrom(holder.holderFrom);
      holder.holderFrom = undefined;
      if (isForwarded) holder.quoted = true;
    }
    // What follows beside it is an earlier message too.
    if (mark === 'rest' && around) around.quoted = true;
    boxes.push({ quoted, holderFrom: mark === 'holder' && !quoted ? written.length : undefined });
  };

  return {
    isQuoted,
    open: (element: string, attributes: Readonly<Record<string, string>>) => {
      if (element === 'br') addBreak();
      if (element === 'pre') preformatted += 1;
      openBox(element, attributes);
      addEdge(element);
    },
    close: (element: string) => {
      if (element === 'pre') preformatted -= 1;
      addEdge(element);
      const box = boxes.pop();
      if (box?.holderFrom !== undefined) quoteFrom(box.holderFrom);
    },
    write: (text: string) => {
      if (preformatted === 0) addWords(text.replace(/\s+/g, ' '));
      else {
        text.split('\n').forEach((line, number) => {
          if (number > 0) addBreak();
          addWords(line);
        });
      }
    },
    end: () =>
      written
        .map(({ words, breaks, quoted }, at) => {
          const isNewLine = breaks > 0 || at === 0;
          return `${'\n'.repeat(breaks)}${quoted && isNewLine ? '> ' : ''}${words}`;
        })
        .join('')
        .replace(UNSEEN, ' ')
        .split('\n')
        .map((line) => line.trimEnd())
        .join('\n')
        .trim(),
  };
}
