/*
 * Lets a person check how a sheet was read before it becomes a card. A guess at the columns starts
 * the choice; the choice gives a layout, layout and sheet give a table, and the table gives the
 * numbers that both the preview and `put` use. The choices are state, while everything after them
 * is derived at each render, so no step has to be refreshed by hand. Title, day and visibility
 * belong to the caller and come in as `fields`.
 */
import { type ReactNode, useMemo, useState } from 'react';
import { REPORT_STATUS_LABELS } from '#shared/boards/paint/paint-report.ts';
import {
  detectLayout,
  extractTable,
  headingChoices,
  type ReportSheet,
  readSheetReport,
  rememberedLayout,
} from '#shared/boards/reading/report-table.ts';
import { normalizeLabel } from '#shared/boards/reports.ts';
import type { ReportData, ReportLayout, ReportStatus } from '#shared/records/boards.ts';
import { maxReportColumns, maxReportRows } from '#shared/vocabulary/boards.ts';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { Select } from '#web/foundation/ui/fields.tsx';
import { translate } from '#web/foundation/words.ts';
import { type CardFields, CardFieldset } from './card-fields.tsx';
import { type Choice, ColumnChoices } from './column-choices.tsx';
import { Foot } from './first-steps.tsx';
import style from './numbers.module.css';
import { RawGrid } from './raw-grid.tsx';
import { newCard, type ReportCard, withOldLines } from './report-cards.ts';
import { ReportPreview } from './report-preview.tsx';
import { Tolerance } from './tolerance.tsx';

type Props = {
  /**
   * Null while a new card is made. With a card, its saved layout, tolerance and income lines are
   * where the choices start.
   */
  card: ReportCard | null;
  fields: CardFields;
  onFields: (fields: CardFields) => void;
  isBusy: boolean;
  file: File;
  sheets: readonly ReportSheet[];
  /**
   * An index into `sheets`, read once when the step opens.
   */
  firstSheet: number;
  personId: string | null;
  onBack: () => void;
  /**
   * For a new card this gets the numbers alone, and the caller adds the fields. For an existing
   * card it also gets title, day, visibility and the longer history.
   */
  onPut: (numbers: Partial<ReportData>) => void;
};

/**
 * Without a label there is no layout and so no table: the step shows its hints, and the button
 * stays disabled until a column with line names is picked.
 */
const NOTHING_FOUND: Choice = {
  headerRow: 0,
  label: null,
  plan: null,
  actual: null,
  extra: [],
  isColoured: false,
};

/**
 * The card's saved layout goes first, if `extractTable` can use it on this grid. Its heading row
 * is then replaced by the one found in this grid: a layout saved with row 2 whose headings now
 * turn up in row 4 goes on with 4. Otherwise the layout is detected afresh. Colours start switched
 * on when both a plan and an actual column are known.
 */
function guess(sheet: ReportSheet | undefined, card: ReportCard | null): Choice {
  const grid = sheet?.grid ?? [];
  const remembered = card?.data.layout;
  const known = remembered && extractTable(grid, remembered);
  const layout = known ? { ...remembered, headerRow: known.headerRow } : detectLayout(grid);
  return layout ? { ...layout, isColoured: layout.plan !== null && layout.actual !== null } : NOTHING_FOUND;
}

/** The file, what was found in it, and the card that it becomes. Every choice takes effect at once. */
export function CheckStep({
  card,
  fields,
  onFields,
  isBusy,
  file,
  sheets,
  firstSheet,
  personId,
  ...props
}: Props) {
  const [sheetNumber, setSheetNumber] = useState(firstSheet);
  const sheet = sheets[sheetNumber];
  // The guess is made once, when the step opens. Opening another sheet has to guess again itself,
  // as `openSheet` does.
  const [choice, setChoice] = useState(() => guess(sheet, card));
  // A card without a status starts at 5.
  const [tolerancePct, setTolerance] = useState(card?.data.status?.tolerancePct ?? 5);
  /** Null: as they are found by their names. */
  const [income, setIncome] = useState<readonly string[] | null>(card?.data.status?.income ?? null);
  const [isRemembered, setRemembered] = useState(true);

  const { headerRow, label, plan, actual, extra, isColoured } = choice;
  // The parts of the choice are listed one by one because `choice` is a new object after each
  // change. Switching the colours thus leaves the layout as it is, and the sheet is not read
  // again. The sheet goes along where there are several, so that its name becomes part of the
  // layout. The result is false while no label is chosen.
  const layout = useMemo(
    () =>
      label !== null &&
      chosenLayout({ headerRow, label, plan, actual, extra }, sheets.length > 1 ? sheet : undefined),
    [headerRow, label, plan, actual, extra, sheet, sheets.length],
  );
  // Reading the sheet is the heavy part, so it is repeated for another sheet or layout, but not
  // for each key typed into the title or the tolerance.
  const table = useMemo(
    () => (sheet && layout ? readSheetReport(sheet.grid, layout, sheet.dotsGroup) : null),
    [sheet, layout],
  );
  // Two counts are added: lines cut off while the table was read, and those that the sheet itself
  // reports as more. With 40 and 10, the hint speaks of 50 lines left out.
  const truncated = (table?.truncated ?? 0) + (sheet?.more ?? 0);
  const keys = new Set(table?.rows.map(({ key }) => key));
  // Null means a card without colours. The person's own list of income lines wins over the one
  // found by name, and keys that are not in this table are dropped: with a list of "sales" and
  // "rent" and a table that has just "rent", "rent" alone is sent.
  const status: ReportStatus | null =
    isColoured && table?.status
      ? {
          ...table.status,
          tolerancePct,
          income: (income ?? table.status.income).filter((key) => keys.has(key)),
        }
      : null;
  // Null until there is a table, which also keeps `put` from sending anything. A layout that is
  // not to be remembered is stored as null, and UpdateStep then says that the next file will be
  // checked.
  const numbers = table && {
    columns: table.columns,
    rows: table.rows,
    status,
    layout: isRemembered ? rememberedLayout(table.layout) : null,
  };
  // This builds on the choice of the current render, so everything that changes in one event must
  // go into one call; a second call in the same event would undo the first.
  const change = (next: Partial<Choice>) => setChoice({ ...choice, ...next });
  // The guess takes `sheets[number]`, since `sheet` is still the old one until the next render. A
  // new card forgets its income lines, so that those found in the new sheet count; an existing
  // card keeps its own.
  const openSheet = (number: number) => {
    setSheetNumber(number);
    setChoice(guess(sheets[number], card));
    if (!card) setIncome(null);
  };
  /** Guesses what the columns of another row are. */
  const changeHeaderRow = (row: number) => {
    // Detection gets the grid from the clicked row on, so a result of 0 means that this very row
    // reads as headings. For a click on index 3 with a result of 0, the found columns are taken
    // and 3 is stored. A result of 2 would mean index 5, which nobody chose, so the row moves to 3
    // and the columns stay as they were.
    const found = detectLayout(sheet?.grid.slice(row) ?? []);
    const isThere = found?.headerRow === 0;
    change(
      isThere
        ? { ...found, headerRow: row, isColoured: found.plan !== null && found.actual !== null }
        : { headerRow: row },
    );
  };
  // An emptied title falls back to the one that the card has. The lines that are about to be
  // replaced go into the history in the same change.
  const put = () => {
    if (!numbers) return;
    const { title, asOf, visibility } = fields;
    if (!card) props.onPut(numbers);
    else {
      const about = { title: title || card.data.title, asOf, visibility };
      props.onPut({ ...numbers, ...about, history: withOldLines(card, personId) });
    }
  };
  // The start is the list that the chips show now, so the first tap turns the found lines into the
  // person's own list. With "sales" found, a tap on "fees" gives both, and a further tap on
  // "sales" leaves "fees".
  const toggleIncome = (key: string) => {
    const now = status?.income ?? [];
    setIncome(now.includes(key) ? now.filter((one) => one !== key) : [...now, key]);
  };

  // The count beside the file name includes lines that were left out, so it tells the size of the
  // file and not of the card. Total lines get no income chip. While the card is being sent, Back
  // is missing.
  return (
    <>
      <p>
        <span className={style.hint}>{translate('Step 2 of 2')}</span> <b dir="auto">{file.name}</b>
        {table && ` · ${linesText(table.rows.length + truncated)}`}
      </p>
      <div className={style.check}>
        <div className={style.found}>
          <Section
            name={translate('Your file')}
            title={translate('Your file, as it came out of your program')}
          >
            {sheets.length > 1 && (
              <Select
                label={translate('Sheet')}
                value={sheetNumber}
                onChange={({ target }) => openSheet(Number(target.value))}
              >
                {sheets.map(({ name }, number) => (
                  // oxlint-disable-next-line react/no-array-index-key -- two sheets may have the same name
                  <option key={number} value={number}>
                    {name || number + 1}
                  </option>
                ))}
              </Select>
            )}
            <RawGrid grid={sheet?.grid ?? []} headerRow={headerRow} onHeaderRow={changeHeaderRow} />
            <p className={style.hint}>
              {table
                ? translate('We found the heading row (row {n}).', { n: headerRow + 1 })
                : translate('Click a row number to say which row has the headings.')}
            </p>
          </Section>
          <Section name={translate('What we found')} title={translate('What we found')}>
            <ColumnChoices
              choices={headingChoices(sheet?.grid ?? [], headerRow)}
              choice={choice}
              onChoice={change}
            />
            <h4>{translate('Colours')}</h4>
            {plan !== null && actual !== null ? (
              <>
                <label className={controls.choice}>
                  <input
                    type="checkbox"
                    checked={isColoured}
                    onChange={({ target }) => change({ isColoured: target.checked })}
                  />
                  {translate('Colour the lines')}
                </label>
                <Legend tolerancePct={tolerancePct} onTolerance={setTolerance} />
                {status && table && (
                  <>
                    <p className={style.hint}>
                      {translate(
                        'Income lines count the other way: more than the plan is good, not over. Tap the lines that are income.',
                      )}
                    </p>
                    <div className={style.chips}>
                      {table.rows
                        .filter(({ total }) => !total)
                        .map(({ key, cells }) => (
                          <button
                            key={key}
                            type="button"
                            dir="auto"
                            aria-pressed={status.income.includes(key)}
                            onClick={() => toggleIncome(key)}
                          >
                            {cells[0]}
                          </button>
                        ))}
                    </div>
                  </>
                )}
              </>
            ) : (
              <p className={style.hint}>
                {translate('Pick a plan column and a column for what happened to colour the lines.')}
              </p>
            )}
            <label className={controls.choice}>
              <input
                type="checkbox"
                checked={isRemembered}
                onChange={({ target }) => setRemembered(target.checked)}
              />
              <span>
                {translate('Remember this layout.')}
                <small>
                  {translate(
                    'Next time, drop the new file on the card and it updates. Notes stay pinned to their lines.',
                  )}
                </small>
              </span>
            </label>
          </Section>
        </div>
        <Section name={translate('On the board')} title={translate('How it will look on the board')}>
          <CardFieldset fields={fields} onFields={onFields} />
          {numbers ? (
            <ReportPreview data={{ ...newCard(fields), ...numbers }} />
          ) : (
            <p className={style.nothing}>
              {translate('Pick the column with the line names and the preview appears here.')}
            </p>
          )}
          {table && truncated > 0 && (
            <p className={style.hint}>
              {translate('The first {n} lines are used; {m} more were left out.', {
                n: maxReportRows,
                m: truncated,
              })}
            </p>
          )}
          {table?.rows.length === 0 && (
            <p className={style.hint}>
              {translate('No lines with numbers were found. Pick another heading row or column.')}
            </p>
          )}
        </Section>
      </div>
      <Foot onBack={isBusy ? undefined : props.onBack}>
        <Button busy={isBusy} disabled={!table || table.rows.length === 0} onClick={put}>
          {card ? translate('Update the card') : translate('Put it on the board')}
        </Button>
        <span className={style.hint}>
          {translate('Something wrong? Pick a different column and the preview changes straight away.')}
        </span>
      </Foot>
    </>
  );
}

const linesText = (n: number) => (n === 1 ? translate('1 line') : translate('{n} lines', { n }));

/** `sheet` where there are several. No column stands in it twice. */
function chosenLayout(
  { label, plan, actual, extra, headerRow }: Omit<ReportLayout, 'sheet'>,
  sheet: ReportSheet | undefined,
): ReportLayout {
  // Headings are compared in normalized form, so an extra column that differs from a chosen one
  // just in ways that normalizing removes is dropped too. The chosen columns use up places first:
  // with label, plan and actual set, the extra ones get `maxReportColumns` minus 3.
  const chosen = [label, plan, actual].filter((heading) => heading !== null);
  const taken = new Set(chosen.map(normalizeLabel));
  const others = extra.filter((heading) => !taken.has(normalizeLabel(heading)));
  return {
    headerRow,
    sheet: sheet?.name ?? null,
    label,
    plan,
    actual,
    extra: others.slice(0, maxReportColumns - chosen.length),
  };
}

/**
 * `name` is what screen readers call the region, while `title` is the visible heading and may be
 * longer.
 */
function Section({ name, title, children }: { name: string; title: string; children: ReactNode }) {
  return (
    <section aria-label={name} className={style.section}>
      <h3>{title}</h3>
      {children}
    </section>
  );
}

/**
 * Over is marked as bad and under as good, which is how lines that are not income are read. The
 * tolerance is edited right in the entry that it defines.
 */
function Legend({
  tolerancePct,
  onTolerance,
}: {
  tolerancePct: number;
  onTolerance: (value: number) => void;
}) {
  return (
    <ul className={style.legend}>
      <li>
        <span className={classes(style.status, style.bad)}>{translate(REPORT_STATUS_LABELS.over)}</span>
        {translate('more than the plan')}
      </li>
      <li>
        <span className={classes(style.status, style.good)}>{translate(REPORT_STATUS_LABELS.under)}</span>
        {translate('less than the plan')}
      </li>
      <li>
        <span className={style.status}>{translate(REPORT_STATUS_LABELS.on)}</span>
        <Tolerance label={translate('within')} value={tolerancePct} onChange={onTolerance} />
      </li>
    </ul>
  );
}
