/** Numbers that somebody types line by line. */
import { parseNumber } from '#shared/boards/reading/parse-number.ts';
import { asReportRow, writesThousandsWithDots } from '#shared/boards/reading/report-table.ts';
import { uniqueRowKeys } from '#shared/boards/reports.ts';
import type { ReportData, ReportStatus } from '#shared/records/boards.ts';
import { maxReportColumns, maxReportRows } from '#shared/vocabulary/boards.ts';
import { formatNumber } from '#web/foundation/format.ts';
import { translate, unmarked } from '#web/foundation/words.ts';

/**
 * Cells stay text until the report is made, so a half-typed number is not lost. Each line has as
 * many cells as there are columns, with the name at index 0; the functions below change both
 * together.
 */
export type TypedTable = {
  columns: ReportData['columns'];
  /** `key` stays with a line while others come and go. */
  rows: { key: number; cells: string[] }[];
  isColoured: boolean;
  /**
   * `plan` and `actual` are indexes into `columns`; 0 is the name column and gives no status.
   */
  plan: number;
  actual: number;
  tolerancePct: number;
};

const LONGEST_NAME = 40;
const FIRST_LINES = 3;

/** With all its digits, and so that it is read again as it was: three digits after a dot may be thousands. */
function plainNumber(number: number): string {
  // oxlint-disable-next-line no-restricted-properties -- it stands in a field
  const text = number.toLocaleString('en-US', { useGrouping: false, maximumFractionDigits: 20 });
  // Read with dots as thousands, "1.234" would come back as 1234, so it is written "1.2340"
  // instead.
  return parseNumber(text, true) === number ? text : `${text}0`;
}

/** Whether `12.000` is twelve thousand: where people write so, or another number here has a decimal comma. */
const hasDotsInThousands = ({ rows }: TypedTable): boolean =>
  writesThousandsWithDots(rows.map(({ cells }) => cells.slice(1))) || formatNumber(12_000).includes('.');

const plainText = (cell: string | number | null | undefined): string =>
  typeof cell === 'number' ? plainNumber(cell) : (cell ?? '');

/**
 * Goes through the columns rather than the stored cells, so a short row is filled up with empty
 * text. A card without rows gets the empty starting lines, just like a new table. A card without a
 * status opens uncoloured, but with columns 1 and 2 and a tolerance of 5 ready to use.
 */
export function tableToType(card: ReportData | null): TypedTable {
  const columns: ReportData['columns'] = card?.columns ?? [
    { name: translate('Line|report'), format: 'text' },
    { name: translate('Plan'), format: 'money' },
    { name: translate('Actual'), format: 'money' },
  ];
  const lines = card?.rows.map(({ cells }) => columns.map((_, index) => plainText(cells[index])));
  const empty = Array.from({ length: FIRST_LINES }, () => columns.map(() => ''));
  return {
    columns,
    rows: (lines?.length ? lines : empty).map((cells, key) => ({ key, cells })),
    isColoured: card ? card.status !== null : true,
    plan: card?.status?.plan ?? 1,
    actual: card?.status?.actual ?? 2,
    tolerancePct: card?.status?.tolerancePct ?? 5,
  };
}

export const addLine = (table: TypedTable): TypedTable => {
  if (table.rows.length >= maxReportRows) return table;
  // One above the highest key in use: 0 and 2 give 3. The -1 makes an empty table start at 0.
  const key = Math.max(-1, ...table.rows.map((row) => row.key)) + 1;
  return { ...table, rows: [...table.rows, { key, cells: table.columns.map(() => '') }] };
};

/**
 * The last remaining line stays, so there is always one to type into.
 */
export const removeLine = (table: TypedTable, key: number): TypedTable =>
  table.rows.length > 1 ? { ...table, rows: table.rows.filter((row) => row.key !== key) } : table;

export function addColumn({ columns, rows, ...table }: TypedTable): TypedTable {
  if (columns.length >= maxReportColumns) return { ...table, columns, rows };
  const name = translate('Column {n}', { n: columns.length + 1 });
  return {
    ...table,
    columns: [...columns, { name, format: 'money' }],
    rows: rows.map(({ key, cells }) => ({ key, cells: [...cells, ''] })),
  };
}

/** Lines are coloured by the columns that are left. */
export function removeLastColumn({ columns, rows, plan, actual, ...table }: TypedTable): TypedTable {
  // Index of the column that goes. With four columns it is 3: a `plan` of 3 falls back to 1, an
  // `actual` of 3 to 2. With three columns `actual` can only fall back to 1; if that is also the
  // plan, `statusOf` returns null.
  const last = columns.length - 1;
  return {
    ...table,
    columns: columns.slice(0, last),
    rows: rows.map(({ key, cells }) => ({ key, cells: cells.slice(0, last) })),
    plan: plan >= last ? 1 : plan,
    actual: actual >= last ? Math.min(2, columns.length - 2) : actual,
  };
}

/**
 * An unknown key changes nothing, whereas `with` throws a RangeError for a column outside the
 * line.
 */
export function withCell(table: TypedTable, key: number, column: number, text: string): TypedTable {
  const rows = table.rows.map((row) =>
    row.key === key ? { key, cells: row.cells.with(column, text) } : row,
  );
  return { ...table, rows };
}

/** What the card gets; null while no line has a name. */
export function typedReport(
  table: TypedTable,
  income: readonly string[] = [],
): Pick<ReportData, 'columns' | 'rows' | 'status'> | null {
  // Decided once for the whole table, so that the same spelling means the same number in each
  // line.
  const dotsGroup = hasDotsInThousands(table);
  // A line with a blank name is dropped together with its numbers.
  const named = table.rows.flatMap(({ cells: [name = '', ...numbers] }) =>
    name.trim() === ''
      ? []
      : [
          asReportRow(
            name.trim(),
            numbers.map((text) => parseNumber(text, dotsGroup)),
          ),
        ],
  );
  if (named.length === 0) return null;
  // Keys are settled before the status is built, because `statusOf` matches `income` against them.
  const rows = uniqueRowKeys(named.slice(0, maxReportRows));
  const columns = table.columns.map(({ name, format }, index) => {
    const usual =
      index === 0 ? translate('Line|report') : unmarked(translate('Column {n}', { n: index + 1 }));
    return { name: (name.trim() || usual).slice(0, LONGEST_NAME), format };
  });
  return { columns, rows, status: statusOf(table, rows, income) };
}

function statusOf(
  { isColoured, plan, actual, tolerancePct, columns }: TypedTable,
  rows: ReportData['rows'],
  income: readonly string[],
): ReportStatus | null {
  const isNumber = (column: number) => column >= 1 && column < columns.length;
  // Any of these leaves the report without a status: colouring off, one column compared with
  // itself, or an index that is not a number column.
  if (!isColoured || plan === actual || !isNumber(plan) || !isNumber(actual)) return null;
  const keys = new Set(rows.map(({ key }) => key));
  // Keys of lines that are gone are dropped from `income`.
  return { plan, actual, tolerancePct, income: income.filter((key) => keys.has(key)) };
}
