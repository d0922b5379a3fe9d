/** Lays the long texts of an e-mail out in blocks, see `web/foundation/long-text/`. Others stay as they came. */
import {
  BLOCK_LENGTH,
  LONGEST_LINE,
  linesIn,
  textBlocks,
  withFewMarks,
} from '#web/foundation/long-text/text-blocks.ts';

/** An e-mail with less text is laid out at once. */
const SHORT_MAIL = 10_000;
export const BLOCK_CLASS = 'halvo-block';
/** Each piece of text takes as long as some letters, however short it is: thousands of elements may hold one each. */
const SHORTEST_PIECE = 5;
const lengthOf = (text: Text) => Math.max(text.length, SHORTEST_PIECE);

export const IN_LINE: ReadonlySet<string> = new Set(
  (
    'A ABBR B BDI BDO BIG BR BUTTON CITE CODE DEL DFN EM FONT I IMG INS KBD MARK Q S SAMP SMALL SPAN STRIKE STRONG ' +
    'SUB SUP TIME TT U VAR WBR'
  ).split(' '),
);

export function layOutLongTexts(part: Element | DocumentFragment): void {
  const walker = document.createTreeWalker(part, NodeFilter.SHOW_TEXT);
  let length = 0;
  while (walker.nextNode()) {
    const text = walker.currentNode as Text;
    const shown = withFewMarks(text.data);
    if (shown !== text.data) text.data = shown;
    length += lengthOf(text);
  }
  if (length > SHORT_MAIL) partLines(part);
}

/** Puts lines that follow each other into blocks. Answers how much text is left outside of them. */
function partLines(parent: Element | DocumentFragment): number {
  let lines: ChildNode[] = [];
  let length = 0;
  const closeBlock = () => {
    const next = lines.at(-1)?.nextSibling ?? null;
    parent.insertBefore(blockOf(...lines), next);
    lines = [];
    length = 0;
  };
  for (const child of Array.from(parent.childNodes)) {
    if (child instanceof Text && child.length > LONGEST_LINE) {
      if (lines.length > 0) closeBlock();
      child.replaceWith(...textBlocks(child.data).map((text) => blockOf(text)));
      continue;
    }
    const inside = child instanceof Element ? partInside(child) : lengthOf(child as Text);
    if (child instanceof Element && !IN_LINE.has(child.nodeName)) {
      // It ends the line by itself.
      if (length > BLOCK_LENGTH) closeBlock();
      lines = [];
      length = 0;
      continue;
    }
    lines.push(child);
    length += inside;
    if (length > (child.nodeName === 'BR' ? BLOCK_LENGTH : LONGEST_LINE)) closeBlock();
  }
  return length;
}

/** Newsletters have thousands of short rows, in which there is nothing to part. */
const partInside = (element: Element): number =>
  element.nodeName === 'TR' && isShort(element) ? 0 : partLines(element);

const isShort = (element: Element): boolean =>
  element.textContent.length + element.getElementsByTagName('*').length * 2 * SHORTEST_PIECE < BLOCK_LENGTH;

function blockOf(...lines: (Node | string)[]): HTMLElement {
  const block = document.createElement('span');
  block.className = BLOCK_CLASS;
  block.append(...lines);
  const length = linesIn(block.textContent.length, block.querySelectorAll('br').length);
  block.style.setProperty('--lines', String(length));
  return block;
}
