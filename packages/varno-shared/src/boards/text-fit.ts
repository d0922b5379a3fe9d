/** Text on a board is as large as fits its box. This finds the size, the lines and where they stand. */
import type { BoardItem, TextFormat } from '../records/boards.ts';
import { type TextAlign, textAligns, textSizes } from '../vocabulary/boards.ts';
import { type Measure, type TextPaper, textMeasurer } from './text-widths.ts';

/** All in board units; `ratio` is the height of a line per unit of font size. */
export type TextLayout = {
  x: number;
  y: number;
  w: number;
  h: number;
  ratio: number;
  /** Bounds of the size, unless somebody chose a fixed one. */
  min: number;
  max: number;
  fixed: number | null;
  weight: number;
  italic: boolean;
  underline: boolean;
  align: TextAlign;
  valign: 'top' | 'middle';
  /** Lines that do not fit whole are left out. */
  clip: boolean;
};

export type TextFit = {
  size: number;
  lineHeight: number;
  lines: string[];
  /** How many of them are drawn. */
  shown: number;
  /** Of the first line. */
  top: number;
  /** Not all of the lines have room. */
  overflow: boolean;
};

/** Widths are sums of rounded numbers. */
const SLACK = 0.01;

export function itemFormat({ data }: BoardItem): TextFormat {
  return ('fmt' in data && data.fmt) || {};
}

/** Where an item's text stands; null for items without one. */
export function textLayoutBox(item: BoardItem): TextLayout | null {
  const [w, h] = [Math.abs(item.w), Math.abs(item.h)];
  const left = Math.min(item.x, item.x + item.w);
  const top = Math.min(item.y, item.y + item.h);
  const fmt = itemFormat(item);
  const side = Math.min(w, h);
  const area = (x: number, y: number, width: number, height: number) => ({
    x,
    y,
    w: Math.max(1, width),
    h: Math.max(1, height),
    fixed: fmt.size ?? null,
    italic: fmt.i === true,
    underline: fmt.u === true,
  });
  const weight = (usual: number) => (fmt.b ? 800 : usual);
  if (item.kind === 'note') {
    const k = Math.max(1, side / 240);
    return {
      // Below it stand the author and the votes.
      ...area(left + 18 * k, top + 18 * k, w - 36 * k, h - 62 * k),
      ratio: 1.22,
      min: Math.max(12, 0.06 * side),
      max: 0.3 * side,
      weight: weight(500),
      align: fmt.align ?? 'left',
      valign: 'top',
      clip: true,
    };
  }
  if (item.kind === 'text') {
    return {
      ...area(left, top, w, h),
      ratio: 1.25,
      min: 16,
      max: 400,
      weight: weight(600),
      align: fmt.align ?? 'left',
      valign: 'top',
      clip: false,
    };
  }
  const inner = item.kind === 'shape' && insideShape(item.data.shape, w, h);
  if (!inner) return null;
  const { width, height, middle } = inner;
  return {
    ...area(left + (w - width) / 2, top + middle - height / 2, width, height),
    ratio: 1.3,
    min: 12,
    max: 0.3 * side,
    weight: weight(600),
    align: fmt.align ?? 'center',
    valign: 'middle',
    clip: true,
  };
}

/** The room for text in a shape, and how far down its middle is. */
function insideShape(shape: string, w: number, h: number) {
  const centred = (width: number, height: number, middle = h / 2) => ({ width, height, middle });
  if (shape === 'rect') return centred(Math.max(1, w - 24), Math.max(1, h - 24));
  if (shape === 'ellipse') return centred(0.7 * w, 0.7 * h);
  if (shape === 'diamond') return centred(0.5 * w, 0.5 * h);
  return shape === 'triangle' ? centred(0.5 * w, 0.45 * h, 0.62 * h) : null;
}

/** What stays together on a line. Chinese and Japanese have no spaces: a line may end after each character. */
type Word = { text: string; isSpaced: boolean };

const UNSPACED =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}ー]\p{P}*|[^\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}ー]+/gu;

function wordsOf(paragraph: string): Word[] {
  return paragraph
    .split(/\s+/)
    .filter(Boolean)
    .flatMap((run) => (run.match(UNSPACED) ?? []).map((text, index) => ({ text, isSpaced: index === 0 })));
}

const graphemes = new Intl.Segmenter(undefined, { granularity: 'grapheme' });

export function wrapText(measure: Measure, text: string, size: number, width: number): string[] {
  const widths = new Map<string, number>();
  const widthOf = (word: string) => {
    const known = widths.get(word) ?? measure(word, size);
    widths.set(word, known);
    return known;
  };
  const space = widthOf(' ');
  return text.split(/\r?\n/).flatMap((paragraph) => {
    const lines: string[] = [];
    let line = '';
    let used = 0;
    for (const { text: word, isSpaced } of wordsOf(paragraph)) {
      const gap = isSpaced ? space : 0;
      const own = widthOf(word);
      if (line && used + gap + own <= width + SLACK) {
        line += (isSpaced ? ' ' : '') + word;
        used += gap + own;
        continue;
      }
      if (line) lines.push(line);
      if (own <= width + SLACK) [line, used] = [word, own];
      else {
        const pieces = cutWord(measure, word, size, width);
        line = pieces.pop() ?? '';
        lines.push(...pieces);
        used = measure(line, size);
      }
    }
    return [...lines, line];
  });
}

/** Pieces as long as fit, of one character at least. */
function cutWord(measure: Measure, word: string, size: number, width: number): string[] {
  const letters = Array.from(graphemes.segment(word), ({ segment }) => segment);
  const pieces: string[] = [];
  while (letters.length > 0) {
    let fits = 1;
    let tooMany = letters.length + 1;
    while (tooMany - fits > 1) {
      const middle = Math.floor((fits + tooMany) / 2);
      if (measure(letters.slice(0, middle).join(''), size) <= width + SLACK) fits = middle;
      else tooMany = middle;
    }
    pieces.push(letters.splice(0, fits).join(''));
  }
  return pieces;
}

/** Whether no word has to be cut. */
export const wordsFit = (measure: Measure, text: string, size: number, width: number): boolean =>
  wordsOf(text).every((word) => measure(word.text, size) <= width + SLACK);

export function fitText(measure: Measure, text: string, layout: TextLayout): TextFit {
  const isBlank = text.trim() === '';
  const size = layout.fixed ?? largestSize(measure, isBlank ? 'Ag' : text, layout);
  const lineHeight = size * layout.ratio;
  const lines = isBlank ? [''] : wrapText(measure, text, size, layout.w);
  const roomFor = Math.max(1, Math.floor((layout.h + SLACK) / lineHeight));
  const shown = layout.clip ? Math.min(lines.length, roomFor) : lines.length;
  const spare = layout.valign === 'middle' ? (layout.h - shown * lineHeight) / 2 : 0;
  return {
    size,
    lineHeight,
    lines,
    shown,
    top: layout.y + spare,
    overflow: lines.length * lineHeight > layout.h + SLACK,
  };
}

function largestSize(measure: Measure, text: string, { w, h, ratio, min, max }: TextLayout): number {
  const fits = (size: number) =>
    wordsFit(measure, text, size, w) && wrapText(measure, text, size, w).length * size * ratio <= h + SLACK;
  const inHalves = (size: number) => Math.max(min, Math.floor(size * 2) / 2);
  const top = Math.min(max, h / ratio);
  if (top < min || !fits(min)) return min;
  if (fits(top)) return inHalves(top);
  let [most, tooMuch] = [min, top];
  for (let round = 0; round < 14; round += 1) {
    const middle = (most + tooMuch) / 2;
    if (fits(middle)) most = middle;
    else tooMuch = middle;
  }
  return inHalves(most);
}

/** The box that a text of its own needs at a size. */
export function textBoxSize(
  paper: TextPaper,
  item: BoardItem,
  text: string,
  size: number,
  widthLimit: number,
): { w: number; h: number } {
  const layout = textLayoutBox(item);
  const measure = textMeasurer(paper, layout ?? { weight: 600, italic: false });
  const lines = text.trim() === '' ? [''] : wrapText(measure, text, size, Math.max(2 * size, widthLimit));
  const widest = Math.max(...['Ag', ...lines].map((line) => measure(line, size)));
  const grown = (size + 0.25) / size;
  const height = lines.length * (size + 0.25) * (layout?.ratio ?? 1.25);
  return { w: Math.ceil(widest * grown * 10) / 10 + 0.1, h: Math.ceil(height * 10) / 10 };
}

/** How large an item's text is drawn. */
export function textSizeOf(paper: TextPaper, item: BoardItem, text: string): number {
  const layout = textLayoutBox(item);
  if (typeof itemFormat(item).size === 'number') return itemFormat(item).size ?? 32;
  return layout ? fitText(textMeasurer(paper, layout), text, layout).size : 32;
}

export const nearestTextSize = (size: number): (typeof textSizes)[number] =>
  textSizes.reduce((best, next) => (Math.abs(next - size) <= Math.abs(best - size) ? next : best));

/** Null when nothing is left that is not as usual. */
export function mergeFormat(
  fmt: TextFormat | null | undefined,
  change: { [Member in keyof TextFormat]?: unknown },
): TextFormat | null {
  const merged: { [Member in keyof TextFormat]?: unknown } = { ...fmt, ...change };
  const align = textAligns.find((one) => one === merged.align);
  const kept: TextFormat = {
    ...(merged.b === true && { b: true }),
    ...(merged.i === true && { i: true }),
    ...(merged.u === true && { u: true }),
    ...(align && { align }),
    ...(typeof merged.size === 'number' && { size: merged.size }),
  };
  return Object.keys(kept).length > 0 ? kept : null;
}
