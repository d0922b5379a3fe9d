/*
 * Draws the top left corner of a sheet as a table with a button on each row. The chosen row
 * belongs to the parent: a press sends its index up, and headerRow comes back to mark it.
 */
import type { ReportSheet } from '#shared/boards/reading/report-table.ts';
import { translate } from '#web/foundation/words.ts';
import style from './numbers.module.css';

const SHOWN = { rows: 16, columns: 8 };

/**
 * Rows count from 0 here, while the buttons show one more.
 */
type RawGridProps = { grid: ReportSheet['grid']; headerRow: number; onHeaderRow: (row: number) => void };

/** The beginning of the file. A press on a row's number makes it the headings. */
export function RawGrid({ grid, headerRow, onHeaderRow }: RawGridProps) {
  // Cut from the top, so an index here is also the index in the whole grid.
  const rows = grid.slice(0, SHOWN.rows);
  // Rows of 3 and 11 cells give 8 columns. The 1 keeps an empty grid from yielding minus infinity.
  const columns = Math.min(SHOWN.columns, Math.max(1, ...rows.map(({ length }) => length)));
  const places = Array.from({ length: columns }, (_, column) => column);
  return (
    <div className={style.scroller}>
      <table className={style.raw}>
        <tbody>
          {rows.map((cells, row) => (
            // oxlint-disable-next-line react/no-array-index-key -- rows of a file have nothing else of their own
            <tr key={row} data-headings={row === headerRow || undefined}>
              <th scope="row">
                <button
                  type="button"
                  title={translate('Use this row as the headings')}
                  aria-pressed={row === headerRow}
                  onClick={() => onHeaderRow(row)}
                >
                  {row + 1}
                </button>
              </th>
              {places.map((column) => (
                <td key={column} dir="auto" title={String(cells[column] ?? '')}>
                  {cells[column]}
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}
