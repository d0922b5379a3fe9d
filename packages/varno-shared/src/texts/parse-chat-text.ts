/** The small markup that people type in chat. Strangers type it too, so reading takes as long as the text is long. */
import { type Inline, parseInline } from './inline.ts';

/**
 * Null where the separator cell has no colon.
 */
type Align = 'left' | 'right' | 'center' | null;

export type Block =
  | { type: 'p'; c: Inline[] }
  | { type: 'quote'; c: Inline[] }
  | { type: 'pre'; v: string }
  | Table
  | { type: 'ul'; items: Inline[][] }
  | { type: 'ol'; start: number; items: Inline[][] };

/** Rows end with their last written cell: a short text can ask for millions of empty ones. */
export type Table = { type: 'table'; align: Align[]; head: Inline[][]; rows: Inline[][][] };

export const CODE_FENCE = '```';
export const QUOTE_LINE = /^>\s?/;
/**
 * The space after the sign is required, or a line that begins with *bold* would turn into a
 * bullet.
 */
export const BULLET_LINE = /^\s*[-*•]\s+/;
/**
 * With three digits at most, a sentence that begins with a year such as 1999. stays text.
 */
export const NUMBERED_LINE = /^\s*(\d{1,3})[.)]\s+/;

/** A block and where the text goes on after it. */
type Found = { block: Block; next: number };

/**
 * Tries each line as the start of a block. Lines that start none gather from `paragraph` up to
 * `at`, until a block or the end of the text closes them.
 */
export function parseChatText(text: string): Block[] {
  const lines = text.split('\n');
  const lastFence = lines.findLastIndex(closesFence);
  const blocks: Block[] = [];
  let paragraph = 0;
  let at = 0;
  const closeParagraph = () => {
    const written = withoutBlankEnds(lines.slice(paragraph, at));
    if (written.length > 0) blocks.push({ type: 'p', c: parseInline(written.join('\n')) });
  };
  while (at < lines.length) {
    // The order decides between readings: pipes in fenced code make no table, and "- a|b" above
    // "-|-" is a table, not a list.
    const found =
      codeAt(lines, at, lastFence) ?? tableAt(lines, at) ?? quoteAt(lines, at) ?? listAt(lines, at);
    if (!found) {
      at++;
      continue;
    }
    // Must come before the block is added and `at` moves on, since it takes the lines up to `at`
    // and has to stand ahead of the block.
    closeParagraph();
    blocks.push(found.block);
    at = found.next;
    paragraph = at;
  }
  closeParagraph();
  return blocks;
}

const closesFence = (line: string) => line.trimEnd().endsWith(CODE_FENCE);

/** `lastFence` is the last line that can close a block: no later one is opened, or searched for its end. */
function codeAt(lines: readonly string[], at: number, lastFence: number): Found | null {
  const line = lines[at]?.trim() ?? '';
  if (!line.startsWith(CODE_FENCE)) return null;
  // More than six characters, so that the two fences share no backquote and something stands
  // between them.
  if (line.length > 6 && line.endsWith(CODE_FENCE))
    return { block: { type: 'pre', v: line.slice(3, -3) }, next: at + 1 };
  // Past this check a closing line surely follows, which is what lets the loop below end.
  if (at >= lastFence) return null;
  let end = at + 1;
  while (!closesFence(lines[end] ?? '')) end++;
  // What follows the opening fence is kept as code: "```ts" gives a first line "ts". A bare fence
  // leaves a blank line there, which is dropped below.
  const code = [
    lines[at]?.trimStart().slice(3) ?? '',
    ...lines.slice(at + 1, end),
    lines[end]?.trimEnd().slice(0, -3) ?? '',
  ];
  return { block: { type: 'pre', v: withoutBlankEnds(code).join('\n') }, next: end + 1 };
}

/**
 * Drops whole blank lines at both ends; the indent of the first written line stays.
 */
function withoutBlankEnds(lines: readonly string[]): readonly string[] {
  const isWritten = (line: string) => line.trim() !== '';
  const first = lines.findIndex(isWritten);
  return first === -1 ? [] : lines.slice(first, lines.findLastIndex(isWritten) + 1);
}

function tableAt(lines: readonly string[], at: number): Found | null {
  const [line = '', separator = ''] = lines.slice(at, at + 2);
  if (!line.includes('|') || !separator.includes('|')) return null;
  const rules = cellsOf(separator);
  const head = cellsOf(line);
  // Both lines need equally many cells, and each separator cell needs a dash.
  if (head.length !== rules.length || !rules.every((rule) => /^:?-+:?$/.test(rule))) return null;
  const rows: Inline[][][] = [];
  let next = at + 2;
  // The first line without a pipe ends the table. Cells beyond the head are cut off before they
  // are parsed.
  for (; lines[next]?.includes('|'); next++)
    rows.push(
      cellsOf(lines[next] ?? '')
        .slice(0, head.length)
        .map(parseInline),
    );
  return {
    block: { type: 'table', align: rules.map(alignOf), head: head.map(parseInline), rows },
    next,
  };
}

function alignOf(rule: string): Align {
  if (rule.endsWith(':')) return rule.startsWith(':') ? 'center' : 'right';
  return rule.startsWith(':') ? 'left' : null;
}

/** Pipes divide cells, but not within code and not after a backslash. */
function cellsOf(line: string): string[] {
  // Outer pipes go first, or they would add empty cells at the ends. One after a backslash stays,
  // as it belongs to the last cell.
  const row = line
    .trim()
    .replace(/^\|/, '')
    .replace(/(?<!\\)\|$/, '');
  const cells: string[] = [];
  let cell = '';
  let isCode = false;
  // Takes an escaped pipe, a run of plain characters, or else any single character, so nothing is
  // lost. From "x \| y|`p|q`" come the cells "x | y" and "`p|q`".
  for (const [piece] of row.matchAll(/\\\||[^\\|`]+|[^]/g)) {
    if (piece === '|' && !isCode) {
      cells.push(cell.trim());
      cell = '';
    } else {
      // After a backquote that never closes, the remaining pipes of the row no longer divide.
      if (piece === '`') isCode = !isCode;
      cell += piece === '\\|' ? '|' : piece;
    }
  }
  return [...cells, cell.trim()];
}

function quoteAt(lines: readonly string[], at: number): Found | null {
  const { texts, next } = linesLike(QUOTE_LINE, lines, at);
  return next > at ? { block: { type: 'quote', c: parseInline(texts.join('\n')) }, next } : null;
}

function listAt(lines: readonly string[], at: number): Found | null {
  // The first line settles the kind and the start: "3) a" and "7. b" make one list from 3, and a
  // bullet after them begins another. A start of 0 works too, as the text "0" is truthy.
  const number = NUMBERED_LINE.exec(lines[at] ?? '')?.[1];
  const { texts, next } = linesLike(number ? NUMBERED_LINE : BULLET_LINE, lines, at);
  if (next === at) return null;
  const items = texts.map(parseInline);
  return { block: number ? { type: 'ol', start: Number(number), items } : { type: 'ul', items }, next };
}

/** The lines from here on that begin alike, without their beginnings. */
function linesLike(
  beginning: RegExp,
  lines: readonly string[],
  at: number,
): { texts: string[]; next: number } {
  const texts: string[] = [];
  let next = at;
  // Past the last line the empty text matches none of the patterns, which ends the loop. They
  // carry no g flag, so test() starts afresh each time.
  for (; beginning.test(lines[next] ?? ''); next++) texts.push(lines[next]?.replace(beginning, '') ?? '');
  return { texts, next };
}
