/** What cards with numbers say about their lines. */
import type { ReportData, ReportRow, ReportStatus } from '../records/boards.ts';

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
