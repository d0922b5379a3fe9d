/**
 * Strangers write texts over which browsers lay out line after line for seconds: without a blank, in Thai, in mixed
 * directions, or with thousands of marks on one letter. Laid out in blocks, only those in sight take time.
 */

/** About as much as fits on a screen. */
export const BLOCK_LENGTH = 2000;
/** No paragraph that is meant to be read is longer, so none is torn. */
export const LONGEST_LINE = 5000;

/** Letters of no language carry as many. */
const MOST_MARKS = 10;
const TOO_MANY_MARKS = new RegExp(String.raw`(\p{M}{${MOST_MARKS}})\p{M}+`, 'gu');

export const withFewMarks = (text: string): string => text.replace(TOO_MANY_MARKS, '$1');

/** The text in parts that each begin a line: where it has one, else in the middle of a very long one. */
export function textBlocks(text: string): string[] {
  const blocks: string[] = [];
  let rest = text;
  while (rest.length > LONGEST_LINE) {
    const near = rest.slice(0, LONGEST_LINE);
    const lineEnd = near.indexOf('\n', BLOCK_LENGTH);
    const end = lineEnd === -1 ? endWithinLine(near) : lineEnd;
    blocks.push(rest.slice(0, end));
    rest = rest.slice(lineEnd === -1 ? end : end + 1);
  }
  return rest === '' ? blocks : [...blocks, rest];
}

const LINE_LENGTH = 80;

/** About how many lines the text takes, so that a page is nearly as high as it will be. */
export const linesIn = (length: number, breaks: number): number =>
  Math.ceil(length / LINE_LENGTH + breaks / 2);

function endWithinLine(line: string): number {
  const blank = line.lastIndexOf(' ', BLOCK_LENGTH);
  if (blank > BLOCK_LENGTH / 2) return blank + 1;
  const isWithinCharacter = /[\uDC00-\uDFFF]/.test(line.charAt(BLOCK_LENGTH));
  return isWithinCharacter ? BLOCK_LENGTH + 1 : BLOCK_LENGTH;
}
