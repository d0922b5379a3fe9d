/**
 * Finds the table in a report that another program exported. Columns are known by their headings, so that next month's
 * file lines up wherever they stand in it.
 */
import type { ReportData, ReportLayout, ReportRow, ReportStatus } from '../../records/boards.ts';
import { maxReportColumns, maxReportRows, type ReportFormat } from '../../vocabulary/boards.ts';
import { normalizeLabel, uniqueRowKeys } from '../reports.ts';
import { hasDecimalComma, parseNumber } from './parse-number.ts';

type ReportCell = string | number | null;
export type ReportGrid = readonly (readonly (ReportCell | undefined)[])[];
export type ReportSheet = {
  /** Empty for a text file. */
  name: string;
  grid: ReportGrid;
  /** So many rows further down were not read: a card has no room for them. */
  more: number;
  /** Its numbers have dots between the thousands. */
  dotsGroup: boolean;
};

export type SheetTable = {
  columns: ReportData['columns'];
  rows: ReportRow[];
  /** So many lines more than a card holds. */
  truncated: number;
  headerRow: number;
};

const PLAN_HEADING = /budget|plan|target|forecast/i;
const ACTUAL_HEADING = /actual|spent|amount|this month|this period|total/i;
/** "Total", and words for it elsewhere, such as "Totale". Not "Totally". */
const TOTAL_LINE = /^total\p{L}?(?!\p{L})|net profit|net income/iu;
const INCOME_LINE = /income|sales|revenue|turnover/i;
const COUNT_HEADING = /qty|quantity|count|units|hours|number|#|days|jobs/i;
const PERCENT_HEADING = /%|percent|rate|margin/i;

/** How far below its headings a table may begin. */
const ROWS_TO_NUMBERS = 8;
const MOST_EXTRA = 3;
const MOST_HEADING = 40;
const MOST_NAME = 500;
/** Of a line's key, with room for the number of one that is there several times. */
const MOST_KEY = 190;
const MOST_HEADER_ROW = 1000;

const isBlankCell = (cell: unknown): boolean =>
  cell === null || cell === undefined || (typeof cell === 'string' && cell.trim() === '');
/** Nothing for blank cells. */
const kindOf = (cell: unknown): 'numbers' | 'texts' | undefined => {
  if (typeof cell === 'number') return 'numbers';
  if (isBlankCell(cell)) return undefined;
  return parseNumber(cell) === null ? 'texts' : 'numbers';
};
const isNumberCell = (cell: unknown): boolean => kindOf(cell) === 'numbers';
const isTextCell = (cell: unknown): boolean => kindOf(cell) === 'texts';
const cellText = (cell: unknown): string => (isBlankCell(cell) ? '' : String(cell).trim());

/** What a workbook holds in a cell. */
export function normaliseSheetCell(value: unknown): ReportCell {
  if (value === null || value === undefined) return null;
  if (typeof value === 'number') return Number.isFinite(value) ? value : null;
  if (typeof value === 'string') return value.trim() === '' ? null : value;
  if (value instanceof Date) {
    return Number.isNaN(value.getTime()) ? null : value.toISOString().slice(0, 10);
  }
  return typeof value === 'boolean' ? String(value) : null;
}

export const writesThousandsWithDots = (grid: ReportGrid): boolean =>
  grid.some((row) => row.some(hasDecimalComma));

export const isTotalLine = (label: string): boolean => TOTAL_LINE.test(label.trim());

/** The column of a heading, or -1. A card remembers no more than the beginning of a long one. */
export function findColumn(row: ReportGrid[number], heading: string | null): number {
  if (heading === null) return -1;
  const wanted = normalizeLabel(heading);
  const isIt = (cell: string) => normalizeLabel(cell) === wanted;
  const found = row.findIndex((cell) => !isBlankCell(cell) && isIt(cellText(cell)));
  if (found >= 0 || heading.length < MOST_HEADING) return found;
  return row.findIndex((cell) => !isBlankCell(cell) && isIt(cellText(cell).slice(0, MOST_HEADING)));
}

/** The columns' headings in a row, as people can choose them. */
export function headingChoices(grid: ReportGrid, row: number): string[] {
  const headings = (grid[row] ?? []).filter(isTextCell).map(cellText);
  return [...Map.groupBy(headings, normalizeLabel).values()].flatMap(([first]) => first ?? []);
}

type Counts = { numbers: number; texts: number };

function countCells(counts: Counts[], row: ReportGrid[number], by: 1 | -1): void {
  row.forEach((cell, column) => {
    const count = (counts[column] ??= { numbers: 0, texts: 0 });
    const kind = kindOf(cell);
    if (kind) count[kind] += by;
  });
}

/** Guesses where the headings are, and which column is what. */
export function detectLayout(grid: ReportGrid): ReportLayout | null {
  // Of what is below the row that is looked at.
  const below: Counts[] = [];
  for (const row of grid) countCells(below, row, 1);
  for (const [headerRow, row] of grid.entries()) {
    countCells(below, row, -1);
    const begins = () =>
      grid.slice(headerRow + 1, headerRow + 1 + ROWS_TO_NUMBERS).some((next) => next.some(isNumberCell));
    const layout = row.filter(isTextCell).length >= 2 && begins() ? layoutBelow(row, below) : null;
    if (layout) return { ...layout, headerRow };
  }
  return null;
}

function layoutBelow(
  row: ReportGrid[number],
  below: readonly Counts[],
): Omit<ReportLayout, 'headerRow'> | null {
  const named = [...row.keys()].filter((column) => isTextCell(row[column]));
  const countsOf = (column: number) => below[column] ?? { numbers: 0, texts: 0 };
  const label = named.find((column) => countsOf(column).texts > countsOf(column).numbers);
  const numbers = named.filter((column) => {
    const { numbers, texts } = countsOf(column);
    return column !== label && numbers > 0 && numbers >= texts;
  });
  if (label === undefined || numbers.length === 0) return null;
  const heading = (column: number) => cellText(row[column]);
  const plan = numbers.find((column) => PLAN_HEADING.test(heading(column)));
  const found = numbers.find((column) => column !== plan && ACTUAL_HEADING.test(heading(column)));
  const actual = plan === undefined ? (found ?? numbers[0]) : found;
  return {
    sheet: null,
    label: heading(label),
    plan: plan === undefined ? null : heading(plan),
    actual: actual === undefined ? null : heading(actual),
    extra: numbers
      .filter((column) => column !== plan && column !== actual)
      .slice(0, MOST_EXTRA)
      .map(heading),
  };
}

/** The lines of the table, if all headings of the layout are there. */
export function extractTable(grid: ReportGrid, layout: ReportLayout, dotsGroup = false): SheetTable | null {
  const headings = [layout.label, layout.plan, layout.actual, ...layout.extra]
    .filter((heading) => heading !== null)
    .slice(0, maxReportColumns);
  const holdsAll = (row: ReportGrid[number] | undefined) =>
    row !== undefined && headings.every((heading) => findColumn(row, heading) >= 0);
  const headerRow = holdsAll(grid[layout.headerRow]) ? layout.headerRow : grid.findIndex(holdsAll);
  const heads = grid[headerRow];
  if (!heads) return null;
  const body = grid.slice(headerRow + 1);
  const [names = 0, ...places] = headings.map((heading) => findColumn(heads, heading));
  const columns = places.map((place, index) => {
    const heading = headings[index + 1] ?? '';
    const cells = body.map((row) => row[place]);
    const format = detectFormat(heading, cells);
    const read = (cell: unknown) => parseNumber(cell, dotsGroup);
    // Workbooks keep 12.5 % as 0.125.
    const isShare = format === 'percent' && keepsShares(cells);
    return {
      name: heading.slice(0, MOST_HEADING),
      format,
      valueIn: (row: ReportGrid[number]) => (isShare ? asPercent(read(row[place])) : read(row[place])),
    };
  });
  const rows: ReportRow[] = [];
  let lines = 0;
  for (const row of body) {
    const label = cellText(row[names]);
    const numbers = label ? columns.map(({ valueIn }) => valueIn(row)) : [];
    if (numbers.every((number) => number === null)) continue;
    lines += 1;
    if (rows.length < maxReportRows) rows.push(asReportRow(label, numbers));
  }
  return {
    columns: [
      { name: headings[0]?.slice(0, MOST_HEADING) ?? '', format: 'text' },
      ...columns.map(({ name, format }) => ({ name, format })),
    ],
    rows: uniqueRowKeys(rows),
    truncated: lines - rows.length,
    headerRow,
  };
}

/** The key stays the same in every update, so that notes stay on their lines. */
export const asReportRow = (label: string, numbers: readonly (number | null)[]): ReportRow => ({
  key: normalizeLabel(label).slice(0, MOST_KEY),
  cells: [label.slice(0, MOST_NAME), ...numbers],
  ...(isTotalLine(label) && { total: true }),
});

const keepsShares = (cells: readonly unknown[]): boolean =>
  cells.some((cell) => typeof cell === 'number') &&
  cells.every((cell) => !isNumberCell(cell) || (typeof cell === 'number' && Math.abs(cell) <= 1));

/** Without the digits that calculating with fractions adds. */
const asPercent = (share: number | null): number | null =>
  share === null ? null : Number((share * 100).toPrecision(12));

export function detectFormat(heading: string, cells: readonly unknown[]): Exclude<ReportFormat, 'text'> {
  if (PERCENT_HEADING.test(heading)) return 'percent';
  const filled = cells.filter((cell) => !isBlankCell(cell));
  const isPercent = filled.every((cell) => typeof cell === 'string' && cell.trim().endsWith('%'));
  if (filled.length > 0 && isPercent) return 'percent';
  return COUNT_HEADING.test(heading) ? 'number' : 'money';
}

/** Where the plan and what happened stand in a line's cells. */
export function planActualColumns({ plan, actual }: Pick<ReportLayout, 'plan' | 'actual'>): {
  plan: number | null;
  actual: number | null;
} {
  const planned = plan === null ? null : 1;
  return { plan: planned, actual: actual === null ? null : (planned ?? 0) + 1 };
}

/** How lines are coloured, with those found in which more is better. */
export function planActualRule(layout: ReportLayout, rows: readonly ReportRow[]): ReportStatus | null {
  const { plan, actual } = planActualColumns(layout);
  if (plan === null || actual === null) return null;
  const income = rows.filter(({ total, cells }) => !total && INCOME_LINE.test(String(cells[0] ?? '')));
  return { plan, actual, tolerancePct: 5, income: income.map(({ key }) => key) };
}

export function readSheetReport(
  grid: ReportGrid,
  layout: ReportLayout,
  dotsGroup = false,
): (SheetTable & { layout: ReportLayout; status: ReportStatus | null }) | null {
  const table = extractTable(grid, layout, dotsGroup);
  if (!table) return null;
  const found = { ...layout, headerRow: table.headerRow };
  return { ...table, layout: found, status: planActualRule(found, table.rows) };
}

/** As much of a layout as a card keeps. The beginnings of long headings are enough to find them again. */
export const rememberedLayout = ({ label, plan, actual, extra, ...layout }: ReportLayout): ReportLayout => {
  const short = (heading: string) => heading.slice(0, MOST_HEADING);
  return {
    headerRow: Math.min(layout.headerRow, MOST_HEADER_ROW),
    sheet: layout.sheet,
    label: short(label),
    plan: plan && short(plan),
    actual: actual && short(actual),
    extra: extra.map(short),
  };
};
