/** Texts of notes, shapes and on their own. */
import type { BoardItem } from '../../records/boards.ts';
import { directionOf } from '../../texts/direction.ts';
import { fitText, type TextFit, type TextLayout, textLayoutBox } from '../text-fit.ts';
import { fontOf, onClearTextCaches, textMeasurer } from '../text-widths.ts';
import type { Paper } from './paper.ts';

type PlacedText = { layout: TextLayout; fit: TextFit };
/**
 * The size of the box that the fit was made for; another size makes it out of date.
 */
type Known = PlacedText & { w: number; h: number };

/** Finding the size is slow, so it stays with the item's data until that or the box changes. */
let fits = new WeakMap<object, Known>();
// A WeakMap cannot be emptied, so a new one takes its place. Fits made with the old widths must
// not outlive them.
onClearTextCaches(() => {
  fits = new WeakMap();
});

/** The item's text, or the one that is being written in its place. Null for items without a text. */
export function cachedTextFit(paper: Paper, item: BoardItem, written?: string): PlacedText | null {
  // The key is the data object itself, so a changed text is noticed only when it comes in a new
  // object.
  const known = fits.get(item.data);
  if (written === undefined && known?.w === item.w && known.h === item.h) return movedBy(known, item);
  // Laid out as if at 0, 0, so that moving an item needs no new fit; `movedBy` adds the position.
  const layout = textLayoutBox({ ...item, x: 0, y: 0 });
  if (!layout || !('text' in item.data)) return null;
  const fit = fitText(textMeasurer(paper, layout), written ?? item.data.text, layout);
  // A text still being written is not kept, or it would be returned later as the item's own.
  if (written === undefined) fits.set(item.data, { layout, fit, w: item.w, h: item.h });
  return movedBy({ layout, fit }, item);
}

const movedBy = ({ layout, fit }: PlacedText, { x, y }: BoardItem): PlacedText => ({
  layout: { ...layout, x: layout.x + x, y: layout.y + y },
  fit: { ...fit, top: fit.top + y },
});

const anchors = { left: 0, center: 0.5, right: 1 } as const;

export function drawFittedText(paper: Paper, item: BoardItem, colour: string): void {
  if (!('text' in item.data) || item.data.text.trim() === '') return;
  const placed = cachedTextFit(paper, item);
  if (!placed) return;
  const { layout, fit } = placed;
  const measure = textMeasurer(paper, layout);
  const anchor = anchors[layout.align];
  // The point that `textAlign` refers to: centred in a box at 10 that is 200 wide, it is 110.
  const x = layout.x + layout.w * anchor;
  paper.fillStyle = colour;
  paper.font = fontOf(layout.weight, fit.size, layout.italic);
  paper.textBaseline = 'top';
  paper.textAlign = layout.align;
  paper.direction = directionOf(item.data.text);
  fit.lines.slice(0, fit.shown).forEach((line, index) => {
    // An empty line draws nothing but keeps its height, since y comes from the index.
    if (!line) return;
    const y = fit.top + index * fit.lineHeight;
    paper.fillText(line, x, y);
    if (!layout.underline) return;
    const width = measure(line, fit.size);
    // Set again so that the next line has the right font, whatever measuring left on the paper.
    paper.font = fontOf(layout.weight, fit.size, layout.italic);
    paper.fillRect(x - width * anchor, y + 0.94 * fit.size, width, Math.max(1, fit.size / 14));
  });
}

/** One line, from its left end or as `align` says. What does not fit ends with "…". */
export function drawLabel(
  paper: Paper,
  text: string,
  x: number,
  y: number,
  {
    weight,
    size,
    colour,
    most = Number.POSITIVE_INFINITY,
    align = 'left',
    baseline = 'middle',
  }: {
    weight: number;
    size: number;
    colour: string;
    most?: number;
    align?: 'left' | 'center' | 'right';
    baseline?: 'top' | 'middle';
  },
): void {
  if (!text || most <= 0) return;
  const shown = shortened(paper, text, weight, size, most);
  paper.fillStyle = colour;
  paper.font = fontOf(weight, size);
  paper.textAlign = align;
  paper.textBaseline = baseline;
  paper.direction = directionOf(text);
  paper.fillText(shown, x, y);
}

export const textWidth = (paper: Paper, text: string, weight: number, size: number): number =>
  textMeasurer(paper, { weight, italic: false })(text, size);

/**
 * Halves the range between a length that fits and one that does not. If 6 of 10 letters fit with
 * the "…", it tries 5, 7 and 6, and stops at 6 and 7. When not even one letter fits, "…" alone is
 * left.
 */
function shortened(paper: Paper, text: string, weight: number, size: number, most: number): string {
  if (most === Number.POSITIVE_INFINITY || textWidth(paper, text, weight, size) <= most) return text;
  paper.font = fontOf(weight, size);
  let [fits, tooMany] = [0, text.length];
  while (tooMany - fits > 1) {
    const middle = Math.floor((fits + tooMany) / 2);
    if (paper.measureText(`${text.slice(0, middle)}…`).width <= most) fits = middle;
    else tooMany = middle;
  }
  // The cut may fall inside a surrogate pair; `toWellFormed` replaces the lone half with a valid
  // character.
  return `${text.slice(0, fits).toWellFormed().trimEnd()}…`;
}
