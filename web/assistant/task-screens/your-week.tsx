/*
 * Shows the week's receipt and, below it, the chooser for the hourly rate. Two separate queries
 * feed the screen, and the chooser is drawn at once, without waiting for either. Receipt gets only
 * loaded data and splits it into time saved and money paid, which appear independently of each
 * other.
 */
import type { SibboReceipt } from '#shared/records/sibbo.ts';
import { dayRangeText, moneyText } from '#web/foundation/format.ts';
import text from '#web/foundation/look/text.module.css';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { useAgentPrefs, useSibboReceipt } from '../queries.ts';
import type { TaskProps } from './task.ts';
import { TaskFrame } from './task-frame.tsx';
import style from './task-screens.module.css';
import { TimeWorthChooser } from './time-worth.tsx';
import { minutesText, receiptLineText } from './week-words.ts';

/** What Sibbo did for the person in this week, and what that is worth. */
export function YourWeekScreen({ onBack }: TaskProps) {
  // Without a receipt the screen shows either the error or the skeleton rows. Once there is one it
  // stays on view, even if an error comes along with it.
  const { data: receipt, error } = useSibboReceipt();
  // For the rate the preferences come first, and the receipt fills in while theirs is missing or
  // null. For the currency the receipt comes first, so the chooser matches the amounts above it.
  const { data: prefs } = useAgentPrefs();
  return (
    <TaskFrame
      title={translate('Your week with Sibbo')}
      about={receipt && dayRangeText(receipt.week.from, receipt.week.to)}
      onBack={onBack}
    >
      {!receipt && <ErrorNotice error={error} />}
      {receipt ? <Receipt receipt={receipt} /> : !error && <SkeletonRows rows={3} />}
      <TimeWorthChooser
        current={prefs?.hourlyRateMinor ?? receipt?.hourlyRateMinor ?? null}
        currency={receipt?.currency ?? prefs?.currency ?? 'USD'}
      />
    </TaskFrame>
  );
}

/**
 * The payments part does not depend on the lines, so it can stand below the text that says nothing
 * was done yet.
 */
function Receipt({ receipt }: { receipt: SibboReceipt }) {
  // The total is minutesSaved as it came, not a sum of the rows. Each row is rounded by itself, so
  // two rows of 1.4 read "1 min" each while a total of 2.8 reads "3 min". The worth is shown only
  // when both it and the rate are known, and payments that are missing count as 0, which hides
  // their part.
  const { minutesSaved, worthMinor, hourlyRateMinor, currency, paidAfterRemindersMinor = 0 } = receipt;
  // Lines with a count of 0 are left out. If none remain, a sentence takes the place of the whole
  // table.
  const lines = receipt.lines.filter(({ count }) => count > 0);
  return (
    <>
      {lines.length === 0 && <p>{translate('Nothing yet this week. It adds up as you tap.')}</p>}
      {lines.length > 0 && (
        <div className={style.receipt}>
          <p>
            {translate('Sibbo saved you')}
            <b>{minutesText(minutesSaved)}</b>
            {worthMinor !== null && hourlyRateMinor !== null && (
              <span className={text.soft}>
                {translate('about {worth} of your time at {rate} an hour', {
                  worth: moneyText(worthMinor, currency),
                  rate: moneyText(hourlyRateMinor, currency),
                })}
              </span>
            )}
          </p>
          <table>
            <tbody>
              {lines.map(({ line, count, minutes }) => (
                <tr key={line}>
                  <td>{receiptLineText(line, count)}</td>
                  <td>{minutesText(minutes)}</td>
                </tr>
              ))}
              <tr>
                <th scope="row">{translate('Total')}</th>
                <td>{minutesText(minutesSaved)}</td>
              </tr>
            </tbody>
          </table>
        </div>
      )}
      {paidAfterRemindersMinor > 0 && (
        <section className={style.part}>
          <header>
            <h4>{translate('Money')}</h4>
            <Badge>{translate('from Halvo CRM')}</Badge>
          </header>
          <p>
            {translate("{amount} was paid after Sibbo's reminders.", {
              amount: moneyText(paidAfterRemindersMinor, currency),
            })}
          </p>
        </section>
      )}
    </>
  );
}
