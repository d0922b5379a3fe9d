/** What cards with numbers say about their lines, and what they keep of earlier ones. */
import type { BoardItem, ReportData, ReportRow, ReportSnapshot, ReportStatus } from '../records/boards.ts';
import { maxReportJson, maxReportSnapshots, type ReportVisibility } from '../vocabulary/boards.ts';
import { kindFromName } from '../vocabulary/files.ts';

export const normalizeLabel = (value: string | number | boolean | Date | null | undefined): string =>
  String(value ?? '')
    .trim()
    .replace(/\s+/g, ' ')
    .toLowerCase();

/** Gives each line a key of its own: the second "Rent" becomes "Rent #2". */
export function uniqueRowKeys<Row extends { key: string }>(rows: readonly Row[]): Row[] {
  const seen = new Map<string, number>();
  return rows.map((row) => {
    const count = (seen.get(row.key) ?? 0) + 1;
    seen.set(row.key, count);
    return count === 1 ? row : { ...row, key: `${row.key} #${count}` };
  });
}

export type RowStatus = 'on' | 'over' | 'under' | 'ahead' | 'behind';

/** How a line stands against its plan. */
export function reportRowStatus(row: ReportRow, status: ReportStatus | null): RowStatus | null {
  if (!status || row.total) return null;
  const plan = row.cells[status.plan];
  const actual = row.cells[status.actual];
  if (typeof plan !== 'number' || typeof actual !== 'number') return null;
  const difference = actual - plan;
  if (Math.abs(difference) <= (Math.abs(plan) * status.tolerancePct) / 100) return 'on';
  if (status.income.includes(row.key)) return difference > 0 ? 'ahead' : 'behind';
  return difference > 0 ? 'over' : 'under';
}

/** The cells that changed lines had before, by the lines' keys. */
export function changedReportRows({ rows, history }: ReportData): Map<string, ReportRow['cells']> {
  const earlier = new Map(history[0]?.rows.map(({ key, cells }) => [key, cells]));
  const changed = new Map<string, ReportRow['cells']>();
  for (const { key, cells } of rows) {
    const before = earlier.get(key);
    if (before && cells.some((cell, index) => cell !== (before[index] ?? null))) changed.set(key, before);
  }
  return changed;
}

/** With the lines that a card had, before others take their place. */
export const keepSheetSnapshots = (
  history: readonly ReportSnapshot[],
  { asOf, rows }: Pick<ReportData, 'asOf' | 'rows'>,
  at: string,
  by: string | null,
): ReportSnapshot[] => [{ asOf, at, by, rows }, ...history].slice(0, maxReportSnapshots);

/** A card can hold only so much: its oldest numbers make room for the new ones. Copies that somebody kept stay. */
export function withinReportLimit(report: ReportData): ReportData {
  const history = [...report.history];
  let left = maxReportJson - JSON.stringify(report).length;
  while (left < 0 && history.length > 0) left += JSON.stringify(history.pop()).length + 1;
  return history.length < report.history.length ? { ...report, history } : report;
}

/** A PDF lies on the board as a card without lines. */
export function pdfOf({ kind, data }: BoardItem): { fileId: string; name: string } | null {
  if (kind !== 'report' || 'locked' in data) return null;
  const { rows, fileId, fileName } = data;
  const isPdf = rows.length === 0 && fileName !== null && kindFromName(fileName) === 'pdf';
  return fileId && isPdf ? { fileId, name: fileName } : null;
}

/** What the board says stands for cards that say nothing themselves. */
export const visibilityOf = (
  { visibility }: Partial<Pick<ReportData, 'visibility'>>,
  ofBoard: ReportVisibility,
): ReportVisibility => visibility ?? ofBoard;

/** Whether a PDF of the board shows numbers that are not for everyone. */
export function hasConfidentialReports(
  items: Iterable<BoardItem>,
  reportsVisibility: ReportVisibility,
): boolean {
  for (const item of items) {
    if (item.kind !== 'report' || item.deleted) continue;
    if ('locked' in item.data || visibilityOf(item.data, reportsVisibility) !== 'everyone') return true;
  }
  return false;
}
