/*
 * Sums up what clients owe in three figures and lists the late invoices below, each with its
 * number, days late and reminders. Rows are drawn in the order given, so the “oldest first” in the
 * heading relies on the data being sorted already.
 */
import { moneyText } from '#web/foundation/format.ts';
import text from '#web/foundation/look/text.module.css';
import { translate } from '#web/foundation/words.ts';
import type { CardProps } from './card-props.ts';
import { Figures, LockLine, LookupFrame, LookupRow, LookupRows } from './frame.tsx';
import style from './lookups.module.css';

/** What clients owe, and who of them is late. */
export function MoneyOwedCard({ card: { data } }: CardProps<'crm.money'>) {
  const { currency, outstandingMinor, overdueMinor, overdueCount: late, invoices } = data;
  // One currency holds for the whole answer, so totals and single invoices are worded alike.
  const amount = (minor: number) => moneyText(minor, currency);
  // data-bad is undefined at zero because React leaves such an attribute out, while false would be
  // written as the text “false” and still count as present.
  return (
    <LookupFrame title={translate('Money owed')} tag={translate('from Halvo CRM')}>
      <Figures>
        <li>{translate('{amount} outstanding', { amount: amount(outstandingMinor) })}</li>
        <li data-bad={overdueMinor !== 0 || undefined}>
          {translate('{amount} overdue', { amount: amount(overdueMinor) })}
        </li>
        <li>{late === 1 ? translate('1 client late') : translate('{n} clients late', { n: late })}</li>
      </Figures>
      {invoices.length > 0 && (
        <h4>
          {translate('Overdue')} <span className={text.muted}>{translate('oldest first')}</span>
        </h4>
      )}
      <LookupRows rows={invoices} none={translate('Nobody is late. Nice.')}>
        {({ id, number, client, owingMinor, daysLate: n, reminders }) => (
          <LookupRow
            key={id}
            title={client.name}
            detail={[
              number,
              n === 1 ? translate('1 day late') : translate('{n} days late', { n }),
              reminders > 0 && remindersText(reminders),
            ]}
          >
            <span className={style.amount}>{amount(owingMinor)}</span>
          </LookupRow>
        )}
      </LookupRows>
      <LockLine>{translate("You see this because you're allowed to see money. Others don't.")}</LockLine>
    </LookupFrame>
  );
}

/**
 * Called only above zero; with no reminders the row passes false, which LookupRow drops from its
 * line.
 */
const remindersText = (n: number): string =>
  n === 1 ? translate('1 reminder sent') : translate('{n} reminders sent', { n });
