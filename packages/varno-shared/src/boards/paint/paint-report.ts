/** Cards with numbers. Their own texts stay English, as in the pictures that people export. */
import type { BoardItem, ItemOf, ReportData } from '../../records/boards.ts';
import type { ReportFormat } from '../../vocabulary/boards.ts';
import { inEnglish, type Word, wordKey } from '../../words.ts';
import { isLockedReport } from '../items.ts';
import { changedReportRows, type RowStatus, reportRowStatus } from '../reports.ts';
import { BOARD_ACCENT, BOARD_INK, BOARD_MUTED, NOTE_FILLS } from './colours.ts';
import { drawLabel, textWidth } from './paint-text.ts';
import { castShadow, endShadow, fillRounded, type Paper } from './paper.ts';

/** On cards they stay English; what stands around them is translated. */
export const REPORT_STATUS_LABELS: Record<RowStatus, Word> = {
  over: wordKey('Over'),
  under: wordKey('Under'),
  on: wordKey('On plan'),
  ahead: wordKey('Ahead'),
  behind: wordKey('Behind'),
};

const bad = { paper: '#f9dfe6', ink: '#8a1f42' };
const good = { paper: '#daefe1', ink: '#1e5b3a' };
const STATUS_COLOURS: Record<RowStatus, { paper: string; ink: string }> = {
  over: bad,
  behind: bad,
  under: good,
  ahead: good,
  on: { paper: '#efebf4', ink: '#3d3449' },
};

/**
 * Heights in the card's own units, before its scale: HEAD holds the title, the chips and the
 * headings, ROW each line, and FOOT stays empty below the last one.
 */
const HEAD = 98;
const ROW = 34;
const FOOT = 14;

/** Of a new card, in board units. */
export const REPORT_CARD_WIDTH = 480;
const [LOWEST_CARD, HIGHEST_CARD] = [200, 2400];
/**
 * Three lines give 98 + 102 + 14 = 214. One line would give 146 and is raised to 200; from 68
 * lines on the height stays at 2400.
 */
export const reportCardHeight = (lines: number): number =>
  Math.min(HIGHEST_CARD, Math.max(LOWEST_CARD, HEAD + ROW * lines + FOOT));

const RULE = '#e2d9c8';

/** The paper of cards with numbers and of files. */
export function drawCardBack(paper: Paper, item: BoardItem, scale: number): void {
  // The shadow is on for the fill alone. Were it still on at the stroke, the border would cast one
  // too.
  castShadow(paper, 'rgba(36,27,51,.12)', 20, 8, scale);
  fillRounded(paper, item, 16, '#ffffff');
  endShadow(paper);
  paper.strokeStyle = RULE;
  paper.lineWidth = 2;
  // Strokes the path that `fillRounded` left behind, so nothing may begin another path in between.
  paper.stroke();
}

const grouped = (value: number, digits: number) =>
  value.toLocaleString('en-US', { maximumFractionDigits: digits });

/**
 * Texts pass unchanged whatever the format, and null or undefined becomes an empty text. 1234.5
 * gives "$1,235" as money and "1,234.5" as a plain number; 12.5 as percent gives "12.5%", so
 * shares must arrive already multiplied by 100.
 */
export function formatCell(value: string | number | null | undefined, format: ReportFormat): string {
  if (typeof value !== 'number') return value ?? '';
  if (format === 'money') return `$${grouped(value, 0)}`;
  return format === 'percent' ? `${grouped(value, 1)}%` : grouped(value, 2);
}

type Layout = {
  columns: { x: number; w: number }[];
  statusWidth: number;
  /** The card is drawn in units of its own, this much larger. */
  scale: number;
  width: number;
  rows: number;
};

/**
 * Measured by `reportCardLayout` and drawn by `drawNumbers`; both must get the same texts, or the
 * chips would not fit the width kept for them.
 */
const chipsOf = ({ source, asOf }: ReportData) => [
  source.kind === 'upload' ? inEnglish('From a file') : inEnglish('Typed'),
  `As of ${asOf}`,
];

/**
 * Measures the texts to find the card's natural width, then takes the smaller of the two ratios of
 * box to content as scale. Width that is left over goes to the columns by their share: with
 * columns of 116 and 86, a status of 92 and w = 480 at scale 1, the natural width is 334 and 146
 * is spare, so they become about 199.8 and 148.2 and end at 368, where the status begins.
 */
export function reportCardLayout(
  paper: Paper,
  { w, h }: { w: number; h: number },
  report: ReportData,
): Layout {
  const statusWidth = report.status ? 92 : 0;
  // Columns after the sixth get no place here, and `drawNumbers` goes by these places, so they are
  // not drawn.
  const widths = report.columns.slice(0, 6).map(({ name, format }, index) => {
    // Weights and sizes must match those in `drawNumbers`; lines with a total are bolder and so
    // wider.
    const cells = report.rows.map(({ cells, total }) =>
      textWidth(paper, formatCell(cells[index], format), total ? 800 : 600, 16),
    );
    // Limits for the text alone; the 16 of padding comes on top, so a column of names is 96 to 436
    // wide before it gets any spare width.
    const [least, most] = index === 0 ? [80, 420] : [56, 260];
    const widest = Math.max(textWidth(paper, name, 700, 14), ...cells);
    return Math.min(most, Math.max(least, widest)) + 16;
  });
  // 28 is the 20 of padding in a chip and the gap of 8 after it, as `drawNumbers` draws them.
  const chips = chipsOf(report).reduce((sum, chip) => sum + textWidth(paper, chip, 700, 14) + 28, 0);
  const table = widths.reduce((sum, width) => sum + width, 0);
  const natural = Math.max(260, chips + 40, 40 + statusWidth + table);
  // The lower limit wins over fitting: below 0.35 the card shows fewer lines instead of smaller
  // ones. With h = 200 and 20 lines, 200 / 792 is raised to 0.35, which leaves room for 13 lines.
  const scale = Math.max(0.35, Math.min(w / natural, h / (HEAD + ROW * report.rows.length + FOOT)));
  const spare = Math.max(0, w / scale - natural);
  let x = 20;
  const columns = widths.map((width) => {
    const column = { x, w: width + (spare * width) / table };
    x += column.w;
    return column;
  });
  // A card that has room for all of its lines may be a hair lower than they are, by rounding alone.
  const room = Math.max(0, Math.floor((h / scale - HEAD - FOOT) / ROW + 0.001));
  return { columns, statusWidth, scale, width: w / scale, rows: Math.min(room, report.rows.length) };
}

const rowMiddle = (row: number) => HEAD + ROW * row + ROW / 2;

/**
 * The back comes before the clip, which would cut off the shadow outside the card. The clip, the
 * move to the card's corner and the scale set in `drawNumbers` all end with the `restore`.
 */
export function drawReportCard(paper: Paper, item: ItemOf<'report'>, scale: number): void {
  drawCardBack(paper, item, scale);
  const { data } = item;
  paper.save();
  paper.beginPath();
  paper.roundRect(item.x, item.y, item.w, item.h, 16);
  paper.clip();
  paper.translate(item.x, item.y);
  if ('locked' in data) drawLocked(paper, item.w, data.title);
  else drawNumbers(paper, data, reportCardLayout(paper, item, data));
  paper.restore();
}

/**
 * Draws in board units from the card's corner; unlike cards with numbers, a locked one does not
 * grow its text with its box.
 */
function drawLocked(paper: Paper, width: number, title: string): void {
  drawLabel(paper, title, 54, 36, { weight: 800, size: 24, colour: BOARD_INK, most: width - 80 });
  paper.fillStyle = BOARD_INK;
  paper.fillRect(20, 31, 20, 15);
  paper.strokeStyle = BOARD_INK;
  paper.lineWidth = 2.5;
  paper.beginPath();
  // Angles run clockwise on a canvas, so from π to 0 this is the upper half of the circle,
  // standing on the filled body.
  paper.arc(30, 31, 6, Math.PI, 0);
  paper.stroke();
  const only = inEnglish('Locked: only the hosts can see this card.');
  drawLabel(paper, only, 20, 80, { weight: 600, size: 16, colour: BOARD_MUTED });
}

function drawNumbers(paper: Paper, report: ReportData, layout: Layout): void {
  const { width, columns } = layout;
  // From here on all lengths are in the card's own units, as the layout counts them.
  paper.scale(layout.scale, layout.scale);
  drawLabel(paper, report.title, 20, 32, { weight: 800, size: 24, colour: BOARD_INK, most: width - 40 });
  let x = 20;
  for (const chip of chipsOf(report)) {
    const chipWidth = textWidth(paper, chip, 700, 14) + 20;
    fillRounded(paper, { x, y: 52, w: chipWidth, h: 22 }, 11, NOTE_FILLS.purple);
    drawLabel(paper, chip, x + 10, 64, { weight: 700, size: 14, colour: '#45278a' });
    x += chipWidth + 8;
  }
  columns.forEach((column, index) => {
    const heading = report.columns[index]?.name ?? '';
    drawInColumn(paper, heading, index, column, 92, { weight: 700, size: 14, colour: BOARD_MUTED });
  });
  const changed = changedReportRows(report);
  report.rows.slice(0, layout.rows).forEach((row, number) => {
    const y = rowMiddle(number);
    if (row.total) {
      paper.fillStyle = RULE;
      paper.fillRect(20, y - ROW / 2, width - 40, 1.5);
    }
    // Undefined for a line without earlier cells to compare; none of its cells is then marked.
    const before = changed.get(row.key);
    columns.forEach((column, index) => {
      const format = report.columns[index]?.format ?? 'text';
      const value = row.cells[index] ?? null;
      const earlier = before?.[index] ?? null;
      // Missing cells count as null on both sides, so a shorter line is no change. The first
      // column, with the names, is never marked.
      const isChanged = index > 0 && before !== undefined && earlier !== value;
      if (isChanged) {
        fillRounded(paper, { x: column.x + 4, y: y - 15, w: column.w - 4, h: 30 }, 6, NOTE_FILLS.yellow);
        const was = { weight: 500, size: 11, colour: BOARD_MUTED };
        drawInColumn(paper, `was ${formatCell(earlier, format)}`, index, column, y + 9, was);
      }
      const look = { weight: row.total ? 800 : 600, size: 16, colour: BOARD_INK };
      // A changed value moves up by 4 to make room for the earlier one below it, both within the
      // patch of 30.
      drawInColumn(paper, formatCell(value, format), index, column, isChanged ? y - 4 : y, look);
    });
    const status = reportRowStatus(row, report.status);
    if (status) drawStatus(paper, status, width - 20 - layout.statusWidth + 8, y, layout.statusWidth - 8);
  });
}

/** The first column holds names and begins at its left edge; numbers end at their right one. */
function drawInColumn(
  paper: Paper,
  text: string,
  index: number,
  { x, w }: { x: number; w: number },
  y: number,
  look: { weight: number; size: number; colour: string },
): void {
  const isFirst = index === 0;
  drawLabel(paper, text, isFirst ? x : x + w - 8, y, {
    ...look,
    most: w - 8,
    align: isFirst ? 'left' : 'right',
  });
}

function drawStatus(paper: Paper, status: RowStatus, x: number, y: number, w: number): void {
  const { paper: fill, ink } = STATUS_COLOURS[status];
  fillRounded(paper, { x, y: y - 12, w, h: 24 }, 12, fill);
  const label = REPORT_STATUS_LABELS[status];
  drawLabel(paper, label, x + w / 2, y, { weight: 700, size: 13, colour: ink, align: 'center' });
}

/** The dashed line from a note to the line of numbers that it is about. */
export function drawNotePin(
  paper: Paper,
  note: ItemOf<'note'>,
  all: ReadonlyMap<string, BoardItem> | undefined,
): void {
  const { pin } = note.data;
  const report = pin && all?.get(pin.itemId);
  if (!report || report.deleted || report.kind !== 'report' || isLockedReport(report)) return;
  const data = report.data as ReportData;
  // Found by key and not by position, so the pin follows its line when lines move.
  const row = data.rows.findIndex(({ key }) => key === pin.rowKey);
  if (row < 0) return;
  const { scale } = reportCardLayout(paper, report, data);
  // The centres decide: the line leaves the note and meets the card on the sides that face each
  // other.
  const isLeft = note.x + note.w / 2 < report.x + report.w / 2;
  paper.strokeStyle = BOARD_ACCENT;
  paper.lineWidth = 2.5;
  paper.setLineDash([8, 6]);
  paper.beginPath();
  paper.moveTo(isLeft ? note.x + note.w : note.x, note.y + note.h / 2);
  paper.lineTo(isLeft ? report.x : report.x + report.w, report.y + scale * rowMiddle(row));
  paper.stroke();
  // There is no `save` around this, so without the reset later strokes would be dashed too.
  paper.setLineDash([]);
}
