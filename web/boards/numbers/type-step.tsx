/*
 * Lets somebody type a report as a grid of names and numbers and choose how its lines are
 * coloured. The table belongs to the caller: an edit builds a new `TypedTable`, through the
 * helpers in typed-table.ts or by spreading the old one, hands it to `onTable`, and shows up with
 * the next render. The cells stay plain text here and are parsed only to mark those that cannot be
 * read as a number. The one thing kept locally is a ref to the table body, which moves the focus
 * between lines.
 */
import { Plus, X } from 'lucide-react';
import { type KeyboardEvent, type ReactNode, useRef } from 'react';
import { parseNumber } from '#shared/boards/reading/parse-number.ts';
import { maxReportColumns, maxReportRows, type ReportFormat } from '#shared/vocabulary/boards.ts';
import { type Word, wordKey } from '#shared/words.ts';
import controls from '#web/foundation/look/controls.module.css';
import text from '#web/foundation/look/text.module.css';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { Select } from '#web/foundation/ui/fields.tsx';
import { translate } from '#web/foundation/words.ts';
import { type CardFields, CardFieldset } from './card-fields.tsx';
import { Foot } from './first-steps.tsx';
import style from './numbers.module.css';
import type { ReportCard } from './report-cards.ts';
import { Tolerance } from './tolerance.tsx';
import {
  addColumn,
  addLine,
  removeLastColumn,
  removeLine,
  type TypedTable,
  withCell,
} from './typed-table.ts';

/**
 * `satisfies` checks that each key is a real format while the list may stay partial. The `text`
 * format is not offered, and the first column, which holds the names, has no format choice at all.
 */
const REPORT_FORMAT_LABELS = {
  money: wordKey('Money'),
  number: wordKey('Number'),
  percent: wordKey('Percent'),
} satisfies Partial<Record<ReportFormat, Word>>;

type Props = {
  /**
   * Null for a report that is not on the board yet. It only decides the wording of the two buttons
   * at the foot.
   */
  card: ReportCard | null;
  fields: CardFields;
  onFields: (fields: CardFields) => void;
  /**
   * Must be the latest table handed to `onTable`, because each edit starts from this value and
   * would otherwise undo the one before.
   */
  table: TypedTable;
  onTable: (table: TypedTable) => void;
  /** Why there are lines already. */
  begunEarlier: ReactNode;
  onLeave: () => void;
  onSave: () => void;
};

/**
 * Lines are keyed by their own `key`, so removing one leaves the inputs of the others in place;
 * columns go by index. A cell that cannot be parsed is marked invalid but keeps its text and does
 * not disable saving. Removing a column and colouring are offered only from three columns on,
 * since a comparison needs two number columns beside the names.
 */
export function TypeStep({ card, fields, onFields, table, onTable, begunEarlier, onLeave, onSave }: Props) {
  const body = useRef<HTMLTableSectionElement>(null);
  const { columns, rows } = table;
  // Replaces one column's name or format and leaves the cells alone, so switching from money to
  // percent does not convert any number.
  const changeColumn = (index: number, change: Partial<TypedTable['columns'][number]>) =>
    onTable({
      ...table,
      columns: columns.map((column, place) => (place === index ? { ...column, ...change } : column)),
    });
  /** Down the column, as in a spreadsheet; below the last line a new one begins. */
  const goDown = (event: KeyboardEvent<HTMLInputElement>, row: number, column: number) => {
    // While an input method is composing, Enter confirms the characters and must not leave the
    // cell.
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
    // Inside a form, Enter would otherwise submit it.
    event.preventDefault();
    // At the row limit `addLine` returns the table unchanged; the lookup below then finds no row
    // and the focus stays where it is.
    if (row === rows.length - 1) onTable(addLine(table));
    // A new line has no element until React has rendered it, hence the wait for a frame. From
    // index 2, the last of three lines, the focus goes to `rows[3]`. Each cell holds exactly one
    // input and the remove button is none, so the position among the inputs equals the column
    // index.
    requestAnimationFrame(() => body.current?.rows[row + 1]?.querySelectorAll('input')[column]?.focus());
  };
  return (
    <>
      <p>{translate('One line per row. Leave a number empty if there is none.')}</p>
      {begunEarlier}
      <CardFieldset fields={fields} onFields={onFields} />
      <div className={style.scroller}>
        <table className={style.typed}>
          <thead>
            <tr>
              {columns.map((column, index) => (
                // oxlint-disable-next-line react/no-array-index-key -- columns have nothing else of their own
                <th key={index} scope="col">
                  <input
                    aria-label={translate('Column name')}
                    maxLength={40}
                    value={column.name}
                    onChange={({ target }) => changeColumn(index, { name: target.value })}
                  />
                  {index > 0 && (
                    <select
                      aria-label={translate('Format')}
                      value={column.format}
                      onChange={({ target }) => changeColumn(index, { format: target.value as ReportFormat })}
                    >
                      {Object.entries(REPORT_FORMAT_LABELS).map(([format, label]) => (
                        <option key={format} value={format}>
                          {translate(label)}
                        </option>
                      ))}
                    </select>
                  )}
                </th>
              ))}
              <th scope="col">
                <span className={text.hidden}>{translate('Remove line')}</span>
              </th>
            </tr>
          </thead>
          <tbody ref={body}>
            {rows.map(({ key, cells }, row) => (
              <tr key={key}>
                {cells.map((cell, column) => (
                  // oxlint-disable-next-line react/no-array-index-key -- as above
                  <td key={column}>
                    <input
                      aria-label={translate('{column}, line {n}', {
                        column: columns[column]?.name ?? '',
                        n: row + 1,
                      })}
                      inputMode={column === 0 ? 'text' : 'decimal'}
                      maxLength={500}
                      autoComplete="off"
                      dir="auto"
                      aria-invalid={
                        (column > 0 && cell.trim() !== '' && parseNumber(cell) === null) || undefined
                      }
                      value={cell}
                      onChange={({ target }) => onTable(withCell(table, key, column, target.value))}
                      onKeyDown={(event) => goDown(event, row, column)}
                    />
                  </td>
                ))}
                <td>
                  <IconButton
                    size="sm"
                    label={translate('Remove line')}
                    icon={<X />}
                    disabled={rows.length === 1}
                    onClick={() => onTable(removeLine(table, key))}
                  />
                </td>
              </tr>
            ))}
          </tbody>
        </table>
      </div>
      <div className={style.buttons}>
        <Button
          variant="secondary"
          size="sm"
          icon={<Plus />}
          disabled={rows.length >= maxReportRows}
          onClick={() => onTable(addLine(table))}
        >
          {translate('Add a line')}
        </Button>
        <Button
          variant="secondary"
          size="sm"
          icon={<Plus />}
          disabled={columns.length >= maxReportColumns}
          onClick={() => onTable(addColumn(table))}
        >
          {translate('Add a column')}
        </Button>
        {columns.length > 2 && (
          <Button variant="secondary" size="sm" onClick={() => onTable(removeLastColumn(table))}>
            {translate('Remove the last column')}
          </Button>
        )}
      </div>
      {columns.length > 2 && <Colouring table={table} onTable={onTable} />}
      <Foot>
        <Button onClick={onSave}>
          {card ? translate('Save the numbers') : translate('Put it on the board')}
        </Button>
        <Button variant="secondary" onClick={onLeave}>
          {card ? translate('About this card') : translate('Back')}
        </Button>
      </Foot>
    </>
  );
}

/**
 * Unticking the box changes only `isColoured`, so the chosen columns and the tolerance are back
 * when it is ticked again.
 */
function Colouring({ table, onTable }: Pick<Props, 'table' | 'onTable'>) {
  // The index is taken before the name column is cut off, so `value` stays a position in
  // `table.columns`: three columns give 1 and 2, not 0 and 1.
  const numbers = table.columns.map(({ name }, value) => ({ name, value })).slice(1);
  // An option's value comes back from the DOM as text, so it is turned into a number before it is
  // stored as a column index. A column without a name is listed by its place, counted from one:
  // index 1 reads "Column 2".
  const choice = (label: string, value: number, onChoose: (column: number) => void) => (
    <Select label={label} value={value} onChange={({ target }) => onChoose(Number(target.value))}>
      {numbers.map((column) => (
        <option key={column.value} value={column.value}>
          {column.name || translate('Column {n}', { n: column.value + 1 })}
        </option>
      ))}
    </Select>
  );
  return (
    <>
      <label className={controls.choice}>
        <input
          type="checkbox"
          checked={table.isColoured}
          onChange={({ target }) => onTable({ ...table, isColoured: target.checked })}
        />
        {translate('Colour the lines by plan and actual')}
      </label>
      {table.isColoured && (
        <div className={style.fields}>
          {choice(translate('Plan'), table.plan, (plan) => onTable({ ...table, plan }))}
          {choice(translate('Actual'), table.actual, (actual) => onTable({ ...table, actual }))}
          <Tolerance
            label={translate('On track within')}
            value={table.tolerancePct}
            onChange={(tolerancePct) => onTable({ ...table, tolerancePct })}
          />
        </div>
      )}
    </>
  );
}
