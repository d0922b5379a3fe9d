/*
 * Turns the team's counts into two tables: one by the box where suggestions were shown, one by the
 * kind of suggestion. Places and kinds with nothing shown are dropped, and without a single shown
 * place a short note replaces both tables. Counts become finished text here, so `Table` just lays
 * out strings. Shares are taken of the times shown: 3 of 8 gives 37.5, rounded to "3 (38%)".
 */
import { QUICK_REPLY_PLACE_LABELS, QUICK_REPLY_SOURCES } from '#shared/vocabulary/quick-replies.ts';
import { formatNumber } from '#web/foundation/format.ts';
import text from '#web/foundation/look/text.module.css';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { useQuickReplyReport } from '../public/queries.ts';
import style from './settings.module.css';

/** "3 (38%)" */
export const withShare = (count: number, shown: number): string =>
  `${formatNumber(count)} (${shown === 0 ? '–' : `${Math.round((100 * count) / shown)}%`})`;

/** What the whole team did with quick replies. */
export function QuickReplyReport() {
  const { data: report, error } = useQuickReplyReport();
  // Covers loading and failure alike. A report that is already there stays on screen even if a
  // later refresh fails.
  if (!report) return <ErrorNotice error={error} />;
  const { days, people, places, kinds } = report;
  // Fits places and kinds alike, as both carry `shown`. Rows that pass it have a count above zero,
  // so the dash of `withShare` does not come up in these tables.
  const isShown = ({ shown }: { shown: number }) => shown > 0;
  // The places decide whether either table appears. "Changed" joins two counts: 2 light changes
  // and 1 rewritten give 3. "Sent as is" and "Changed" are plain counts, while "Used" and "Picked"
  // carry a share of their own row's `shown`.
  return (
    <div className={style.report}>
      <h3>{translate('The last {days} days', { days })}</h3>
      {!places.some(isShown) && <p className={text.muted}>{translate('No quick replies shown yet.')}</p>}
      {places.some(isShown) && (
        <>
          <p className={text.muted}>
            {translate(
              '{people} saw quick replies. Totals for the whole team: nobody’s own use is shown, and never what anyone wrote.',
              {
                people: people === 1 ? translate('1 person') : translate('{count} people', { count: people }),
              },
            )}
          </p>
          <Table
            columns={[translate('Box'), translate('Shown'), translate('Used'), translate('Closed')]}
            rows={places
              .filter(isShown)
              .map(({ place, shown, used, dismissed }) => [
                translate(QUICK_REPLY_PLACE_LABELS[place]),
                formatNumber(shown),
                withShare(used, shown),
                formatNumber(dismissed),
              ])}
          />
          <Table
            columns={[
              translate('Suggestion'),
              translate('Shown'),
              translate('Picked'),
              translate('Sent as is'),
              translate('Changed'),
            ]}
            rows={kinds
              .filter(isShown)
              .map(({ kind, shown, taken, asIs, light, rewritten }) => [
                translate(QUICK_REPLY_SOURCES[kind]),
                formatNumber(shown),
                withShare(taken, shown),
                formatNumber(asIs),
                formatNumber(light + rewritten),
              ])}
          />
        </>
      )}
    </div>
  );
}

/**
 * Each row holds its name first, then one cell for each further column. Names and column titles
 * serve as React keys and must be unique within a table. As the name is split off, cell 0 belongs
 * to `columns[1]`, hence the `place + 1` below. The first title also labels the scrolling group.
 */
type TableProps = { columns: readonly string[]; rows: readonly (readonly string[])[] };

/** Its first column names the rows. */
const Table = ({ columns, rows }: TableProps) => (
  // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- on narrow screens it scrolls, by keyboard too
  <div className={style.table} tabIndex={0} role="group" aria-label={columns[0]}>
    <table>
      <thead>
        <tr>
          {columns.map((column) => (
            <th key={column} scope="col">
              {column}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {rows.map(([name, ...cells]) => (
          <tr key={name}>
            <th scope="row">{name}</th>
            {cells.map((cell, place) => (
              <td key={columns[place + 1]}>{cell}</td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  </div>
);
