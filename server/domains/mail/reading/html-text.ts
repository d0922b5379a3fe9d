/** Writes down the words of an HTML e-mail while it is read, line by line as people see them. */

const LINES = new Set(
  'address article aside center dd dir div dl dt figcaption figure footer header hr li main ol pre section table tr ul'.split(
    ' ',
  ),
);
const PARAGRAPHS = new Set('blockquote h1 h2 h3 h4 h5 h6 p'.split(' '));
const CELLS = new Set(['td', 'th']);
/** Newsletters fill their preview with characters that nobody sees; a single one may be part of a word. */
const UNSEEN = /(?: ?[\u034F\u00AD\u200B-\u200D]){2,} ?/g;

export function textWriter() {
  const written: string[] = [];
  /** Line breaks before the next words; blocks within blocks share theirs. */
  let breaks = 0;
  let preformatted = 0;

  const addWords = (words: string) => {
    const isFirst = written.length === 0 || breaks > 0;
    const next = isFirst || written.at(-1)?.endsWith(' ') ? words.trimStart() : words;
    if (next === '') return;
    if (written.length > 0) written.push('\n'.repeat(breaks));
    written.push(next);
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

  return {
    open: (element: string) => {
      if (element === 'br') addBreak();
      if (element === 'pre') preformatted += 1;
      addEdge(element);
    },
    close: (element: string) => {
      if (element === 'pre') preformatted -= 1;
      addEdge(element);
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
        .join('')
        .replace(UNSEEN, ' ')
        .split('\n')
        .map((line) => line.trimEnd())
        .join('\n')
        .trim(),
  };
}
