/**
 * A long e-mail shows its beginning first, and all of it as soon as that is on the screen. Nobody may notice: only what lies
 * below the screen comes later, and only where nothing above it moves then. That is tried out before, with a lot of text in
 * place of what is missing, in such boxes as it comes in.
 */
import { BLOCK_CLASS, IN_LINE } from './long-texts.ts';

/** Elements. They fill a few screens. */
const BEGINNING = 200;
/** What stands beside each other is not parted. Where more than these are left, all of it shows at once. */
const MOST_FIRST = 1000;
/** With no more than these after them, an e-mail shows at once. */
const SHORT_REST = 800;
/** More kinds of boxes than any newsletter puts below each other. */
const MOST_KINDS = 50;

const STAND_IN = 'halvo-stand-in';
/** Wider than any screen, and high enough to move what is centred beside it. */
const MUCH_TEXT = 'much text '.repeat(40);

/** What follows an element of the beginning in the same box. */
type Missing = { nodes: DocumentFragment; standIns: readonly Element[] };
export type Rest = Missing[];

/** Takes out what follows the beginning, at every level. */
export function takeRest(mail: HTMLElement): Rest {
  const elements = mail.getElementsByTagName('*');
  if (elements.length < BEGINNING + SHORT_REST) return [];
  const rest: Missing[] = [];
  let last = elements[BEGINNING] ?? mail;
  for (; last !== mail; last = last.parentElement ?? mail) {
    const box = last.parentElement;
    last = endOfLine(last);
    if (!box?.lastChild || !last.nextElementSibling || last instanceof HTMLTableCellElement) continue;
    const following = mail.ownerDocument.createRange();
    following.setStartAfter(last);
    following.setEndAfter(box.lastChild);
    const nodes = following.extractContents();
    const standIns = outlinesOf(nodes.children);
    for (const standIn of standIns) standIn.classList.add(STAND_IN);
    box.append(...standIns);
    rest.push({ nodes, standIns });
  }
  if (elements.length > MOST_FIRST) addRest(rest, () => undefined);
  return rest;
}

function endOfLine(element: Element): Element {
  let end = element;
  while (end.nextElementSibling && isWithinLine(end)) end = end.nextElementSibling;
  return end;
}

const isWithinLine = ({ nodeName }: Element) => IN_LINE.has(nodeName) && nodeName !== 'BR';

/** One for each kind of box, and one for lines of text. */
function outlinesOf(elements: HTMLCollection): Element[] {
  const outlines: Element[] = [];
  let hasLines = false;
  for (const element of elements) {
    const isLine = IN_LINE.has(element.nodeName);
    if (isLine && hasLines) continue;
    hasLines ||= isLine;
    const outline = isLine ? textIn(document.createElement('div')) : outlineOf(element);
    if (!outlines.some((other) => other.isEqualNode(outline))) outlines.push(outline);
    if (outlines.length === MOST_KINDS) break;
  }
  return outlines;
}

function outlineOf(element: Element): Element {
  const outline = element.cloneNode() as Element;
  if (element instanceof HTMLTableRowElement) outline.append(...Array.from(element.cells, outlineOf));
  else if (outline instanceof HTMLTableElement || outline instanceof HTMLTableSectionElement) {
    textIn(outline.insertRow().insertCell());
  } else textIn(outline);
  return outline;
}

function textIn(element: Element): Element {
  element.append(MUCH_TEXT);
  return element;
}

/** Puts the rest where it belongs; `prepare` gets each part of it before, and the box that it goes into. */
export function addRest(rest: Rest, prepare: (nodes: DocumentFragment, box: Element) => void): void {
  for (const { nodes, standIns } of rest.splice(0)) {
    const [place, ...others] = standIns;
    if (!place?.parentElement) continue;
    prepare(nodes, place.parentElement);
    for (const other of others) other.remove();
    place.replaceWith(nodes);
  }
}

/** How much of the beginning stays as it is whatever follows it, in pixels from its top. */
export function steadyHeight(content: HTMLElement, rest: Rest): number {
  // What stands in blocks is laid out when it is seen.
  const shown = [...content.querySelectorAll(`:not(.${BLOCK_CLASS} *, .${STAND_IN}, .${STAND_IN} *)`)];
  content.classList.add('halvo-tried');
  const ends = rest.map(endOf);
  const places = shown.map((element) => element.getBoundingClientRect());
  content.classList.remove('halvo-tried');
  const { top, height } = content.getBoundingClientRect();
  const moved = shown.flatMap((element, place) => movedFrom(element, places[place]));
  return Math.min(top + height, ...ends, ...moved) - top;
}

/** Where something of what is missing stands beside or above what it follows. */
function endOf({ standIns }: Missing): number {
  if (standIns.length === MOST_KINDS) return -Infinity;
  const end = standIns[0]?.previousElementSibling?.getBoundingClientRect().bottom ?? 0;
  const tops = standIns.filter(isShown).map((standIn) => standIn.getBoundingClientRect().top);
  return Math.min(...tops.filter((top) => top < end - 1));
}

const isShown = (element: Element) => element.getClientRects().length > 0;

function movedFrom(element: Element, before: DOMRect | undefined): number[] {
  const { left, top, width } = element.getBoundingClientRect();
  if (!before) return [];
  const isSame = [left - before.left, top - before.top, width - before.width].every(
    (difference) => Math.abs(difference) < 1,
  );
  return isSame ? [] : [Math.min(top, before.top)];
}

/** The widest box that an e-mail asks for, in pixels. */
export function widestBox(html: string): number {
  let widest = 0;
  for (const [, width] of html.matchAll(/(?<!max-)width["':= ]{1,4}(\d{3,5})/gi)) {
    widest = Math.max(widest, Number(width));
  }
  return widest;
}

/** Nothing of it shows. */
export const isFolded = (rest: Rest): boolean =>
  rest.every(({ standIns }) => standIns.every((one) => one.closest('.folded .halvo-quote')));

/** About how high the e-mail will be, so that the page keeps its length. */
export function expectedHeight(content: HTMLElement, rest: Rest): number {
  const missing = rest.reduce((sum, { nodes }) => sum + nodes.querySelectorAll('*').length, 0);
  return content.offsetHeight * (1 + missing / BEGINNING);
}

/**
 * Once the beginning is on the screen, or with it where more than its steady part would be seen. Returns what calls it off.
 */
export function afterBeginning(content: HTMLElement, steady: number, add: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const frame = requestAnimationFrame(() => {
    const { top, bottom } = content.getBoundingClientRect();
    // What grows above the screen moves what is on it, unless the browser holds that in place.
    const isSeen = bottom > 0 ? top + steady < innerHeight : !CSS.supports('overflow-anchor', 'auto');
    if (isSeen) add();
    else timer = setTimeout(add);
  });
  return () => {
    cancelAnimationFrame(frame);
    clearTimeout(timer);
  };
}
