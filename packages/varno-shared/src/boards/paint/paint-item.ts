/** Paints items, each as it lies on its page. */
import type { BoardItem, ItemOf } from '../../records/boards.ts';
import { directionOf } from '../../texts/direction.ts';
import { chalkPalette } from '../../vocabulary/boards.ts';
import { inEnglish } from '../../words.ts';
import { type Box, itemBounds, meets, shapeCorners, union, widened } from '../item-geometry.ts';
import { byDepth } from '../items.ts';
import { wrapText } from '../text-fit.ts';
import { fontOf, textMeasurer } from '../text-widths.ts';
import type { Viewport } from '../view.ts';
import { BOARD_ACCENT, BOARD_INK, BOARD_MUTED, framePalette, inkForTheme, noteFill } from './colours.ts';
import { drawInk } from './paint-ink.ts';
import { drawCardBack, drawNotePin, drawReportCard } from './paint-report.ts';
import { drawFittedText, drawLabel } from './paint-text.ts';
import { castShadow, circle, endShadow, fillRounded, type Paper } from './paper.ts';

/**
 * Every field may be left out. `drawItems` hands these on to `paintItem` with `all` filled in, so
 * that pins are looked up in one and the same map for the whole page.
 */
export type ItemDrawOptions = {
  /** Pixels of the target per screen pixel. */
  dpr?: number;
  selected?: ReadonlySet<string>;
  /**
   * Wins over `names`: the author under a note is left out even where the name is known.
   */
  namesHidden?: boolean;
  dark?: boolean;
  /** Decoded pictures by the ids of their files. */
  images?: ReadonlyMap<string, unknown>;
  /** Everyone else's work is faint. */
  onlyWorkOf?: string | null;
  /** Of the people who wrote the notes, by their ids. */
  names?: ReadonlyMap<string, string>;
  /** The whole board, to find what notes are pinned to. */
  all?: ReadonlyMap<string, BoardItem>;
};

/** So far outside of a selected item stands its outline, in screen pixels; half of the line goes farther. */
const OUTLINE_DISTANCE = 6;
/**
 * Divided by the zoom like the distance, so both keep their size on screen. The reach counts the
 * whole width although half would do: at zoom 0.5 it is (6 + 3) / 0.5 = 18 board units.
 */
const OUTLINE_WIDTH = 3;

/** How far the outline of a selected item reaches, in board units. */
export const outlineReach = (zoom: number): number => (OUTLINE_DISTANCE + OUTLINE_WIDTH) / zoom;

/** Shadows, and texts and lines that are larger than their box. */
const PAINTED_AROUND = 36;

/** Everything that painting an item may touch, also the line to what it is pinned to. Outlines are not in it. */
export function paintedBounds(item: BoardItem, all?: ReadonlyMap<string, BoardItem>): Box {
  const box = itemBounds(item);
  // The margin grows with the line, since caps and arrow heads do too: a width of 4 gives 24 on
  // each side.
  if (item.kind === 'ink' || item.kind === 'shape') return widened(box, item.data.width * 2 + 16);
  // Without a pin, or when its item is not in `all`, this is falsy and the note's own box is
  // enough.
  const pin = item.kind === 'note' && item.data.pin && all?.get(item.data.pin.itemId);
  const whole = pin ? union(box, itemBounds(pin)) : box;
  // Large letters can stand out farther than the usual margin: size 80 widens the box by 80, size
  // 20 still by 36.
  const size = item.kind === 'text' ? (item.data.fmt?.size ?? 0) : 0;
  return widened(whole, Math.max(PAINTED_AROUND, size));
}

/** Paints a page's items for a view, from the lowest to the topmost. */
export function drawItems(
  paper: Paper & { canvas: { width: number; height: number } },
  items: readonly BoardItem[],
  view: Viewport,
  options: ItemDrawOptions = {},
): void {
  // Canvas pixels per board unit. At zoom 0.5 and `dpr` 2 it is 1, so a canvas 1600 wide shows
  // 1600 units.
  const scale = view.z * (options.dpr ?? 1);
  const shown = { x: view.x, y: view.y, w: paper.canvas.width / scale, h: paper.canvas.height / scale };
  // Made from the given items alone: a pin to something that is not among them finds nothing.
  const all = options.all ?? new Map(items.map((item) => [item.id, item]));
  paper.setTransform(scale, 0, 0, scale, -view.x * scale, -view.y * scale);
  // `paintedBounds` leaves outlines out, so the view is widened instead. Otherwise the outline of
  // a selected item just past the edge would vanish while part of it should still show.
  const inSight = widened(shown, outlineReach(view.z));
  for (const item of items.filter(({ deleted }) => !deleted).toSorted(byDepth)) {
    if (meets(paintedBounds(item, all), inSight)) paintItem(paper, item, view.z, { ...options, all });
  }
  // Leaves the plain transform behind, not the one that was set before the call.
  paper.setTransform(1, 0, 0, 1, 0, 0);
}

/** One item with all that belongs to it, on a paper that counts in board units. */
export function paintItem(paper: Paper, item: BoardItem, zoom: number, options: ItemDrawOptions): void {
  paper.save();
  // Set before anything is painted, so that what follows can multiply it: a highlighter's 0.35
  // comes on top of this.
  if (options.onlyWorkOf && item.createdBy !== options.onlyWorkOf) paper.globalAlpha = 0.15;
  // Turns the paper about the item's middle, so all that follows, pin and outline included, works
  // with the box as if it stood straight.
  if (item.rot) {
    const [x, y] = [item.x + item.w / 2, item.y + item.h / 2];
    paper.translate(x, y);
    paper.rotate((item.rot * Math.PI) / 180);
    paper.translate(-x, -y);
  }
  drawItem(paper, item, options, zoom * (options.dpr ?? 1));
  if (item.kind === 'note') drawNotePin(paper, item, options.all);
  if (options.selected?.has(item.id)) {
    // Takes the item's own box and not `itemBounds`, because the paper is already turned. At zoom
    // 2 the outline stands 3 units off and is 1.5 thick: 6 and 3 pixels on screen.
    const { x, y, w, h } = widened(item, OUTLINE_DISTANCE / zoom);
    paper.strokeStyle = BOARD_ACCENT;
    paper.lineWidth = OUTLINE_WIDTH / zoom;
    paper.beginPath();
    paper.roundRect(x, y, w, h, 12);
    paper.stroke();
  }
  paper.restore();
}

/** `scale`: pixels per board unit, which shadows have to know. */
export function drawItem(paper: Paper, item: BoardItem, options: ItemDrawOptions = {}, scale = 1): void {
  const { dark = false } = options;
  switch (item.kind) {
    case 'note':
      drawNote(paper, item, options, scale);
      break;
    case 'text':
      drawFittedText(paper, item, inkForTheme(item.data.colour, dark));
      break;
    case 'ink': {
      const { tool, colour, width, points } = item.data;
      // The points count from the item's corner, so its place is handed over as the shift.
      drawInk(paper, tool, colour, width, points, item.x, item.y, dark);
      break;
    }
    case 'shape':
      drawShape(paper, item, dark);
      break;
    case 'frame':
      // Frames need the zoom of the screen for a readable label, so the pixel density is divided
      // out again.
      drawFrame(paper, item, dark, scale / (options.dpr ?? 1));
      break;
    case 'image':
      drawImage(paper, item, options.images?.get(item.data.fileId));
      break;
    case 'file':
      drawFileCard(paper, item, scale);
      break;
    case 'report':
      drawReportCard(paper, item, scale);
      break;
    default:
  }
}

const MOST_VOTE_DOTS = 8;

function drawNote(
  paper: Paper,
  note: ItemOf<'note'>,
  { namesHidden, names }: ItemDrawOptions,
  scale: number,
): void {
  const { x, y, w, h, data } = note;
  castShadow(paper, 'rgba(36,27,51,.16)', 14, 5, scale);
  fillRounded(paper, note, 10, noteFill(data.colour));
  endShadow(paper);
  drawFittedText(paper, note, BOARD_INK);

  // Grows the footer with the note, but never shrinks it: a short side up to 240 gives 1, one of
  // 480 gives 2.
  const a = Math.max(1, Math.min(w, h) / 240);
  const inset = 18 * a;
  const footer = y + h - 24 * a;
  const author = namesHidden ? undefined : names?.get(note.createdBy);
  if (author) {
    const look = { weight: 600, size: 15 * a, colour: BOARD_MUTED, baseline: 'top' } as const;
    drawLabel(paper, author, x + inset, footer, { ...look, most: w - 2 * inset - 60 * a });
  }
  // Each entry holds a count, so there can be more votes than entries.
  const votes = Object.values(data.votes).reduce((sum, count) => sum + count, 0);
  if (votes === 0) return;
  paper.fillStyle = BOARD_ACCENT;
  paper.beginPath();
  // Dots run from right to left, 16 apart at factor 1. With 11 votes eight are painted, and `+3`
  // is written to the left of them.
  for (let k = 0; k < Math.min(votes, MOST_VOTE_DOTS); k += 1) {
    circle(paper, x + w - inset - 6 * a - 16 * a * k, footer + 9 * a, 6 * a);
  }
  paper.fill();
  if (votes <= MOST_VOTE_DOTS) return;
  const left = x + w - inset - MOST_VOTE_DOTS * 16 * a - 2;
  const look = { weight: 700, size: 14 * a, colour: BOARD_ACCENT, align: 'right' } as const;
  drawLabel(paper, `+${votes - MOST_VOTE_DOTS}`, left, footer + 9 * a, look);
}

function drawShape(paper: Paper, item: ItemOf<'shape'>, dark: boolean): void {
  const { x, y, w, h, data } = item;
  const isLine = data.shape === 'line' || data.shape === 'arrow';
  paper.lineWidth = data.width || 4;
  paper.lineCap = paper.lineJoin = 'round';
  paper.strokeStyle = inkForTheme(data.colour, dark);
  paper.beginPath();
  if (data.shape === 'ellipse') {
    // A canvas throws on a negative radius, hence the absolute sizes.
    paper.ellipse(x + w / 2, y + h / 2, Math.abs(w) / 2, Math.abs(h) / 2, 0, 0, Math.PI * 2);
  } else if (data.shape === 'rect') paper.roundRect(x, y, w, h, 8);
  else {
    shapeCorners(item).forEach((corner, index) => {
      if (index === 0) paper.moveTo(x + corner.x, y + corner.y);
      else paper.lineTo(x + corner.x, y + corner.y);
    });
    if (!isLine) paper.closePath();
  }
  // Filled before it is stroked, so that the line lies over the edge of the fill. A line has no
  // inside, and its fill is ignored.
  if (data.fill && !isLine) {
    paper.fillStyle = noteFill(data.fill);
    paper.fill();
  }
  paper.stroke();
  if (data.shape === 'arrow') drawArrowHead(paper, item);
  if (data.text.trim() === '') return;
  // A fill is the same in all themes and needs dark ink; without one the text lies on the page and
  // has to turn light with it.
  const ink = data.fill && !isLine ? BOARD_INK : inkForTheme('#111111', dark);
  if (isLine) drawLineText(paper, item, ink);
  else drawFittedText(paper, item, ink);
}

function drawArrowHead(paper: Paper, { x, y, w, h, data }: ItemOf<'shape'>): void {
  const angle = Math.atan2(h, w);
  const length = 12 + 2 * data.width;
  const wing = (turn: number) =>
    [x + w - length * Math.cos(angle + turn), y + h - length * Math.sin(angle + turn)] as const;
  paper.beginPath();
  paper.moveTo(...wing(-0.45));
  paper.lineTo(x + w, y + h);
  paper.lineTo(...wing(0.45));
  paper.stroke();
}

function drawLineText(paper: Paper, { x, y, w, h, data }: ItemOf<'shape'>, colour: string): void {
  const lines = wrapLines(paper, data.text, Math.abs(w) - 24);
  paper.fillStyle = colour;
  paper.font = fontOf(600, 20);
  paper.textAlign = 'center';
  paper.textBaseline = 'middle';
  paper.direction = directionOf(data.text);
  // Centres the block on the middle of the line: of three lines the first stands 26 above it.
  const top = y + h / 2 - ((lines.length - 1) * 26) / 2;
  lines.forEach((line, index) => paper.fillText(line, x + w / 2, top + index * 26));
}

/**
 * Weight and size have to match the font in `drawLineText`, or lines break at the wrong width. The
 * width is at least 1, since a short line minus its margin can be negative.
 */
export const wrapLines = (paper: Paper, text: string, width: number): string[] =>
  wrapText(textMeasurer(paper, { weight: 600, italic: false }), text, 20, Math.max(1, width));

/** In screen pixels. */
const READABLE_LABEL = 13;

function drawFrame(paper: Paper, frame: ItemOf<'frame'>, dark: boolean, zoom: number): void {
  const { x, y, w, h, data } = frame;
  const own = Math.max(24, Math.min(110, 0.045 * w));
  // Who sees the whole of a large page reads what its parts are for, as far as there is room for that.
  const width = textMeasurer(paper, { weight: 800, italic: false })(data.label, own) || own;
  // The largest size that fits the width and a fifth of the height. If a frame 1000 by 800 has a
  // label 300 wide at its own size of 45, there is room for 142.8; at zoom 0.1 it gets the
  // readable 130.
  const room = Math.min(((w - 48) / width) * own, 0.2 * h);
  const size = Math.round(Math.max(own, Math.min(READABLE_LABEL / zoom, room)));
  const palette = framePalette(dark);
  let colour = palette.ink;
  if (data.colour === 'chalk') {
    fillRounded(paper, frame, 24, chalkPalette.fill);
    paper.strokeStyle = chalkPalette.edge;
    paper.lineWidth = 14;
    paper.stroke();
    colour = chalkPalette.ink;
  } else {
    if (data.colour) {
      const alpha = paper.globalAlpha;
      // Multiplied, so that a frame made faint by `onlyWorkOf` stays faint; put back before
      // outline and label.
      paper.globalAlpha = alpha * palette.tint;
      fillRounded(paper, frame, 24, noteFill(data.colour));
      paper.globalAlpha = alpha;
    }
    paper.strokeStyle = palette.outline;
    paper.lineWidth = 2;
    paper.setLineDash([14, 10]);
    paper.beginPath();
    paper.roundRect(x, y, w, h, 24);
    paper.stroke();
    // `drawItem` may be called without the save and restore of `paintItem`, and later strokes
    // would be dashed.
    paper.setLineDash([]);
  }
  const look = { weight: 800, size, colour, most: w - 48, baseline: 'top' } as const;
  drawLabel(paper, data.label, x + 24, y + 0.8 * size, look);
}

function drawImage(paper: Paper, item: ItemOf<'image'>, bitmap: unknown): void {
  const { x, y, w, h } = item;
  if (bitmap) {
    // Only a restore takes a clip away again.
    paper.save();
    paper.beginPath();
    paper.roundRect(x, y, w, h, 10);
    paper.clip();
    paper.drawImage(bitmap as never, x, y, w, h);
    paper.restore();
    return;
  }
  fillRounded(paper, item, 10, '#efebf4');
  const look = { weight: 600, size: 20, colour: BOARD_MUTED, most: w - 32, align: 'center' } as const;
  drawLabel(paper, item.data.name, x + w / 2, y + h / 2, look);
}

function drawFileCard(paper: Paper, item: ItemOf<'file'>, scale: number): void {
  const { x, y, w, h, data } = item;
  drawCardBack(paper, item, scale);
  fillRounded(paper, { x: x + 20, y: y + h / 2 - 28, w: 48, h: 56 }, 8, '#e7def8');
  const most = w - 100;
  drawLabel(paper, data.name, x + 84, y + h / 2 - 10, { weight: 700, size: 22, colour: BOARD_INK, most });
  // Anything above zero shows at least 1 KB, so 300 bytes do not read as 0; a size of zero is left
  // out, and the separator with it.
  const size = data.size > 0 ? `${Math.max(1, Math.round(data.size / 1024))} KB` : '';
  const about = [data.kind, size].filter(Boolean).join(inEnglish(' · '));
  drawLabel(paper, about, x + 84, y + h / 2 + 16, { weight: 500, size: 16, colour: BOARD_MUTED, most });
}
