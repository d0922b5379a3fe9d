/** A page of a board as a picture that people take away: always light, and with nothing that only the screen shows. */
import type { Board, BoardItem, BoardPageInfo, BoardPerson } from '../../records/boards.ts';
import { inEnglish } from '../../words.ts';
import { itemsBounds, widened } from '../item-geometry.ts';
import { paperPalette } from '../paint/colours.ts';
import { drawItems } from '../paint/paint-item.ts';
import { drawLabel, textWidth } from '../paint/paint-text.ts';
import type { Paper } from '../paint/paper.ts';

/** Pixels of the longer side, before what stands around the page. */
const EXPORT_MAX_SIDE = 4000;
/** Board units around what lies on the page. */
const EXPORT_MARGIN = 80;
/** Pixels of a board unit. */
const LARGEST_SCALE = 2;
const EMPTY_PAGE = { x: 0, y: 0, w: 1600, h: 1000 };

const BAND = { fill: '#e7def8', ink: '#45278a' };
const FOOTER = { fill: '#ffffff', ink: '#5e566b' };

export type PageDrawing = {
  title: string;
  namesHidden: boolean;
  /** From 1, and how many there are. */
  number: number;
  total: number;
  items: readonly BoardItem[];
  /** Of those who wrote the notes, by their ids. */
  names: ReadonlyMap<string, string>;
  /** Whose website is named beside the page; nothing where none is. */
  website?: string | undefined;
  /** As it stands below the page then. */
  today?: string;
};

/** The assistant's notes name nobody. */
export const boardPeopleNames = (
  people: readonly Pick<BoardPerson, 'id' | 'name' | 'kind'>[],
): Map<string, string> =>
  new Map(people.filter(({ kind }) => kind !== 'sibbo').map(({ id, name }) => [id, name]));

/** What the pages of a board have in common, and which of them this is. A page that is not there counts as the first. */
export const aboutPage = (
  { title, namesHidden }: Pick<Board, 'title' | 'namesHidden'>,
  pages: readonly BoardPageInfo[],
  pageId: string,
): Pick<PageDrawing, 'title' | 'namesHidden' | 'number' | 'total'> => ({
  title,
  namesHidden,
  number:
    Math.max(
      0,
      pages.findIndex(({ id }) => id === pageId),
    ) + 1,
  total: pages.length,
});

type Picture = { width: number; height: number; paint: (paper: CanvasPaper) => void };
type CanvasPaper = Paper & { canvas: { width: number; height: number } };

/** How large the picture is, and what paints it. */
export function pagePicture(page: PageDrawing): Picture {
  const bounds = itemsBounds(page.items);
  const box = bounds ? widened(bounds, EXPORT_MARGIN) : EMPTY_PAGE;
  const scale = Math.min(LARGEST_SCALE, EXPORT_MAX_SIDE / Math.max(box.w, box.h));
  const around = page.website ? Math.max(1, scale) : 0;
  const [band, footer] = [Math.round(36 * around), Math.round(44 * around)];
  const width = Math.ceil(box.w * scale) + 2 * band;
  const height = Math.ceil(box.h * scale) + footer;
  const paint = (paper: CanvasPaper) => {
    paper.fillStyle = paperPalette(false).paper;
    paper.fillRect(0, 0, width, height);
    const { items, names, namesHidden } = page;
    drawItems(paper, items, { x: box.x - band / scale, y: box.y, z: scale }, { names, namesHidden });
    if (band === 0) return;
    drawBands(paper, { band, width, height }, `${inEnglish('Made with Lumra')} · ${page.website}`);
    drawFooter(paper, { band, footer, width, height }, page);
  };
  return { width, height, paint };
}

type Size = { band: number; width: number; height: number };

/** At both sides, so that no part of the picture stands without them. */
function drawBands(paper: Paper, { band, width, height }: Size, text: string): void {
  paper.fillStyle = BAND.fill;
  paper.fillRect(0, 0, band, height);
  paper.fillRect(width - band, 0, band, height);
  const look = { weight: 700, size: Math.round(0.42 * band), colour: BAND.ink, align: 'center' } as const;
  const step = textWidth(paper, text, look.weight, look.size) + 2 * band;
  const write = (x: number, y: number, turn: number) => {
    paper.save();
    paper.translate(x, y);
    paper.rotate(turn);
    drawLabel(paper, text, 0, 0, look);
    paper.restore();
  };
  for (let at = step / 2; at - step / 2 < height; at += step) {
    write(band / 2, height - at, -Math.PI / 2);
    write(width - band / 2, at, Math.PI / 2);
  }
}

function drawFooter(
  paper: Paper,
  { band, footer, width, height }: Size & { footer: number },
  { title, today = '', number, total }: PageDrawing,
): void {
  paper.fillStyle = FOOTER.fill;
  paper.fillRect(band, height - footer, width - 2 * band, footer);
  const look = { weight: 600, size: Math.round(0.38 * footer), colour: FOOTER.ink, most: width / 3 - band };
  const middle = height - footer / 2;
  drawLabel(paper, title, band + 16, middle, look);
  drawLabel(paper, today, width / 2, middle, { ...look, align: 'center' });
  const place = `Page ${number} of ${total}`;
  drawLabel(paper, place, width - band - 16, middle, { ...look, align: 'right' });
}

/** What a file of the board is called, without its ending. */
export const exportFileStem = (title: string): string => {
  const stem = title.replace(/[^\p{L}\p{N}_-]+/gu, '-').slice(0, 60);
  return /[\p{L}\p{N}]/u.test(stem) ? stem.toWellFormed() : 'board';
};
