/*
 * Renders one client's CRM summary as a read-only column, from who they are down to a link to the
 * full record in the CRM. The whole view is computed from the `summary` and `moneyHidden` props:
 * nothing is loaded or stored here apart from the running text for the last activity. Lists that
 * are missing or empty leave out their section, heading included. Estimates are split in two, so
 * those still waiting for an answer stand near the top and the rest sit in a fold near the end.
 * Amounts can be null for one estimate or invoice, and the small components below then leave out
 * the figure but keep the row.
 */
import type { ReactNode } from 'react';
import type { ClientSummary } from '#shared/records/crm.ts';
import type { InvoiceState } from '#shared/vocabulary/crm.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { useAgoText } from '#web/foundation/ago.tsx';
import { atNoon, formatDate, formatMoney, relativeTime } from '#web/foundation/format.ts';
import text from '#web/foundation/look/text.module.css';
import { Badge, type Tone } from '#web/foundation/ui/badge.tsx';
import { translate, withCommas } from '#web/foundation/words.ts';
import { CrmLinkTo } from '../public/crm-link-to.tsx';
import style from './customer-facts.module.css';

/**
 * Typed as a Record over InvoiceState, so a state added to the vocabulary does not compile until
 * it has a label and a tone here. The labels are word keys, translated when a badge is rendered
 * and not when the module loads.
 */
const INVOICE_STATES: Record<InvoiceState, [Word, Tone]> = {
  paid: [wordKey('Paid'), 'good'],
  partial: [wordKey('Part paid'), 'warn'],
  awaiting: [wordKey('Awaiting payment'), 'sky'],
  overdue: [wordKey('Overdue'), 'bad'],
  void: [wordKey('Void'), 'sky'],
};

/** The CRM's days are the same day everywhere. */
const crmDayText = (day: string): string => formatDate(atNoon(day));

/** As many as the CRM tells of at most. */
const MOST_INVOICES = 5;

/**
 * The lists in the summary can be absent, so NonNullable comes off first and [number] then takes
 * the type of one entry.
 */
type Quote = NonNullable<ClientSummary['quotes']>[number];
type Invoice = NonNullable<ClientSummary['invoices']>[number];

/** What the CRM knows of a client. */
export function CustomerFacts({ summary, moneyHidden }: { summary: ClientSummary; moneyHidden: boolean }) {
  // `money` and `appointments` may be missing and are checked in the markup before use; `client`
  // is used as it is.
  const { client, money, appointments } = summary;
  // A missing list counts as an empty one, which lets the length checks below decide alone whether
  // a section is shown.
  const quotes = summary.quotes ?? [];
  // Waiting for an answer means sent and not yet invoiced. An estimate that was sent and then
  // invoiced is therefore an earlier one, and is labelled as invoiced there rather than by its
  // state.
  const isOpen = ({ state, invoiced }: Quote) => state === 'sent' && !invoiced;
  // The second filter is the exact opposite of the first, so an estimate lands in one list and not
  // in both, and each list keeps the order of the summary. With one sent, one sent and invoiced
  // and one in another state, `open` has 1 and `earlier` has 2.
  const [open, earlier] = [quotes.filter(isOpen), quotes.filter((quote) => !isOpen(quote))];
  // Jobs that are not open are dropped here and appear nowhere else in this view.
  const jobs = (summary.jobs ?? []).filter((job) => job.open);
  return (
    <>
      <WhoTheyAre client={client} />
      {money && <Money money={money} />}
      {moneyHidden && (
        <p className={text.muted}>
          {translate('Amounts are shown only to people whose Halvo CRM role lets them see them.')}
        </p>
      )}
      {open.length > 0 && (
        <Part title={open.length === 1 ? translate('Open estimate') : translate('Open estimates')}>
          {open.map((quote) => (
            <OpenQuote key={quote.id} quote={quote} />
          ))}
        </Part>
      )}
      {jobs.length > 0 && (
        <Part title={translate('Work in progress')}>
          {jobs.map(({ id, url, title, stage }) => (
            <li key={id}>
              <Out href={url}>{title}</Out> · <bdi>{stage}</bdi>
            </li>
          ))}
        </Part>
      )}
      {appointments && (appointments.last || appointments.next) && <Appointments {...appointments} />}
      {summary.invoices && summary.invoices.length > 0 && (
        <Invoices invoices={summary.invoices} payments={summary.payments ?? []} />
      )}
      {earlier.length > 0 && (
        <details className={style.fold}>
          <summary>
            {translate('Earlier estimates')} ({earlier.length})
          </summary>
          <ul className={style.list}>
            {earlier.map((quote) => (
              <li key={quote.id}>
                <Out href={quote.url}>{quote.number}</Out> <bdi>{quote.lines[0]}</bdi>
                <Total of={quote} /> · {quote.invoiced ? translate('invoiced') : quote.state}
              </li>
            ))}
          </ul>
        </details>
      )}
      <p>
        <Out href={client.url}>{translate('Everything in Halvo CRM')}</Out>
      </p>
    </>
  );
}

/**
 * The bdi keeps a title or number written in the other direction from reordering the separators
 * and amounts beside it.
 */
const Out = ({ href, children }: { href: string; children: ReactNode }) => (
  <CrmLinkTo href={href} className={text.link}>
    <bdi>{children}</bdi>
  </CrmLinkTo>
);

/**
 * The children go straight into a ul, so callers have to pass li elements.
 */
const Part = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className={style.part}>
    <h3>{title}</h3>
    <ul className={style.list}>{children}</ul>
  </section>
);

/** Nothing where the reader may not see it. */
const Total = ({ of: { totalMinor, currency } }: { of: Quote | Invoice }) =>
  totalMinor !== null && `, ${formatMoney(totalMinor, currency)}`;

/**
 * A client without somebody looking after them loses that whole phrase, separator included.
 */
function WhoTheyAre({
  client: { kind, since, lastActivityAt, lookedAfterBy: name },
}: Pick<ClientSummary, 'client'>) {
  // The hook is called on each render, before any markup is chosen, as React requires of hooks.
  const when = useAgoText(lastActivityAt, relativeTime);
  // Any kind other than 'business' reads as plain "Client".
  const who = kind === 'business' ? translate('Business client') : translate('Client');
  return (
    <p>
      {who} {translate('since {date}', { date: crmDayText(since) })}
      {' · '}
      {translate('last activity in Halvo CRM {when}', { when })}
      {name && ` · ${translate('looked after by {name}', { name })}`}
    </p>
  );
}

/**
 * The table depends on the number of invoices, not on the sums: with invoiceCount 0 a sentence
 * takes its place. The note on other currencies stands outside that choice, so it can also follow
 * "Nothing billed yet."
 */
function Money({ money }: { money: NonNullable<ClientSummary['money']> }) {
  // Owing and overdue are separate figures, both in minor units of `currency`. With owingMinor
  // 10000 and overdueMinor 2500 the cell shows the full 10000, then the 2500 in brackets, and
  // takes the overdue style. With both at 0 it says "Nothing" without a style.
  const { invoiceCount, owingMinor, overdueMinor, currency, otherCurrencies } = money;
  // Binds the one currency of these totals, so the figures in this block cannot be formatted in
  // different ones.
  const amount = (minor: number) => formatMoney(minor, currency);
  return (
    <>
      {invoiceCount > 0 ? (
        <dl className={style.money}>
          <div>
            <dt>{translate('Billed in all')}</dt>
            <dd>{amount(money.billedMinor)}</dd>
          </div>
          <div>
            <dt>{translate('Last 12 months')}</dt>
            <dd>{amount(money.billedLast12MonthsMinor)}</dd>
          </div>
          <div>
            <dt>{translate('Owing')}</dt>
            <dd className={overdueMinor > 0 ? style.overdue : undefined}>
              {owingMinor === 0 ? translate('Nothing') : amount(owingMinor)}
              {overdueMinor > 0 && translate(' ({amount} overdue)', { amount: amount(overdueMinor) })}
            </dd>
          </div>
        </dl>
      ) : (
        <p>{translate('Nothing billed yet.')}</p>
      )}
      {otherCurrencies && (
        <p className={text.muted}>
          {translate('Some invoices are in another currency and are not in these totals.')}
        </p>
      )}
    </>
  );
}

/**
 * A null total leaves out the amount together with its comma, while a total of 0 is still shown
 * because the check is against null. Of the lines just the first is given, and the validity is
 * added when there is a date for it.
 */
function OpenQuote({ quote }: { quote: Quote }) {
  const { url, number, lines, totalMinor, currency, issuedOn, validUntil } = quote;
  return (
    <li>
      <Out href={url}>{number}</Out> <bdi>{lines[0]}</bdi>
      {totalMinor !== null && (
        <>
          {translate(', ')}
          <b>{formatMoney(totalMinor, currency)}</b>
        </>
      )}
      {' · '}
      {translate('sent {date}, no answer yet', { date: crmDayText(issuedOn) })}
      {validUntil && translate(', valid until {date}', { date: crmDayText(validUntil) })}
    </li>
  );
}

/**
 * Either side may be empty, and the caller renders this only when at least one is set, so the
 * paragraph is not left blank. `at` goes to formatDate as it is, without the noon step that the
 * plain CRM days get.
 */
function Appointments({ last, next }: NonNullable<ClientSummary['appointments']>) {
  // Goes inside the brackets after the title, so a missed visit called Check-up ends in
  // "(Check-up, did not come)." The empty string is needed because the sentence has a place for
  // the note in either case.
  const note = last?.status === 'no_show' ? translate(', did not come') : '';
  return (
    <p>
      {last &&
        translate('Last came in {date} ({title}{note}).', {
          date: formatDate(last.at),
          title: last.title,
          note,
        })}{' '}
      {next && translate('Next: {date} ({title}).', { date: formatDate(next.at), title: next.title })}
    </p>
  );
}

/**
 * `payments` is a plain list here because the caller turns a missing one into an empty one. They
 * are shown inside the invoices' fold, below the list.
 */
type InvoicesProps = { invoices: readonly Invoice[]; payments: NonNullable<ClientSummary['payments']> };

/**
 * Starts folded. Invoices come in the order of the summary, without sorting.
 */
function Invoices({ invoices, payments }: InvoicesProps) {
  // A full list may have been cut off, so at MOST_INVOICES the heading says "newest 5" instead of
  // a number that could pass for the total; 3 invoices simply give (3). The 5 is written out in
  // the translated text, so a change to the constant needs a change to that text too.
  const { length: count } = invoices;
  return (
    <details className={style.fold}>
      <summary>
        {translate('Invoices')} ({count === MOST_INVOICES ? translate('newest 5') : count})
      </summary>
      <ul className={style.list}>
        {invoices.map((invoice) => {
          // The whole invoice is kept beside its parts because Total takes the record and decides
          // itself whether there is an amount to show.
          const { id, url, number, lines, issuedOn, state } = invoice;
          // Cannot miss for a state of the vocabulary, since the table has an entry for each of
          // them.
          const [label, tone] = INVOICE_STATES[state];
          return (
            <li key={id}>
              <Out href={url}>{number}</Out> <bdi>{withCommas(lines)}</bdi>
              <Total of={invoice} /> · {crmDayText(issuedOn)} <Badge tone={tone}>{translate(label)}</Badge>
            </li>
          );
        })}
      </ul>
      {payments.length > 0 && (
        <>
          <h3>{translate('Payments')}</h3>
          <ul className={style.list}>
            {payments.map(({ receivedOn, amountMinor, currency, invoiceNumber: number, voided }) => (
              <li key={`${receivedOn} ${number} ${amountMinor}`}>
                {crmDayText(receivedOn)}: {formatMoney(amountMinor, currency)}
                {number && ` ${translate('on {number}', { number })}`}
                {voided && translate(' (voided)')}
              </li>
            ))}
          </ul>
        </>
      )}
    </details>
  );
}
