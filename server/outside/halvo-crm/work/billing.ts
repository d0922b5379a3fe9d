/** What clients owe, and invoices and quotes that are made from afar. Only those see it whose role there shows amounts. */

import { Hono } from 'hono';
import { now, nowInMs } from '#server/core/clock.ts';
import { newKey } from '#server/core/keys.ts';
import {
  type CrmInvoice,
  type CrmMoney,
  type CrmTotals,
  crmFollowUpRule,
  crmLinesRule,
  crmMoneyQuery,
  crmReminderRule,
  newCrmInvoiceRule,
  newCrmQuoteRule,
} from '#shared/rules/crm-work.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { nameOfClient } from '../clients.ts';
import { paper } from '../documents.ts';
import { type Kept, money, ofClient, pageOf, record, recordsOf } from '../records.ts';
import { type Caller, checked, needed, needMoney, refuse } from '../requests.ts';
import { once } from './once.ts';

/**
 * Days to pay where an invoice does not say, both when one is made and when its due day is worked
 * out later.
 */
const USUAL_DAYS = 30;
/**
 * Limits the list alone: the sums and the count take in all late invoices.
 */
const MOST_LISTED = 20;

export const billing = new Hono<Caller>();

billing.get('/money', (c) => {
  const { company } = needMoney(c);
  const { client } = checked(crmMoneyQuery, c.req.query());
  // `ofClient` is given no company, so `needed` first makes sure that the client belongs to this
  // one.
  const invoices = client
    ? ofClient('invoice', needed('client', client, company).id)
    : recordsOf('invoice', company);
  const currency = currencyOf(company);
  // Amounts in different currencies cannot be added up, so only invoices in the company's own
  // count. Those with nothing left to pay drop out too.
  const owing = invoices.filter((invoice) => invoice.currency === currency && owed(invoice) > 0);
  // The longest overdue come first, so they are the ones that stay when the list is cut.
  const late = owing
    .filter((invoice) => daysLate(invoice) > 0)
    .toSorted((one, other) => daysLate(other) - daysLate(one));
  const sum = (some: typeof owing) => some.reduce((all, invoice) => all + owed(invoice), 0);
  // `overdueCount` counts clients, not invoices: three late invoices of two clients give 2.
  return c.json({
    currency,
    outstandingMinor: sum(owing),
    overdueMinor: sum(late),
    overdueCount: new Set(late.map(({ clientId }) => clientId)).size,
    invoices: late.slice(0, MOST_LISTED).flatMap((invoice) => {
      const { id, number, totalMinor, clientId, reminders = [] } = invoice;
      const of = nameOfClient(clientId);
      // An invoice whose client has no name to show is left out of the list, though its amount
      // stays in the sums.
      if (!of) return [];
      const facts = { owingMinor: owed(invoice), dueOn: dueOn(invoice), daysLate: daysLate(invoice) };
      return [{ id, number, client: of, totalMinor, ...facts, reminders: reminders.length }];
    }),
  } satisfies CrmMoney);
});

billing.post('/totals', async (c) => {
  const { company } = needMoney(c);
  const { clientId, lines } = checked(crmLinesRule, await c.req.json());
  // Called for its refusal only; the totals do not depend on the client.
  needed('client', clientId, company);
  return c.json(totalsOf(company, lines));
});

billing.post('/invoices', async (c) => {
  const { company } = needMoney(c);
  const { clientId, lines, dueDays, send } = checked(newCrmInvoiceRule, await c.req.json());
  const client = needed('client', clientId, company);
  // Checked before anything is made, so a refusal leaves no invoice behind.
  if (send && client.emails.length === 0) throw refuse(422, 'This client has no email address.');
  return once(c, ({ make }) => {
    // Drafts and invoices share one row of numbers. The number is taken right before `make`, with
    // no waiting in between, so that no other request can take the same one meanwhile.
    const sold = soldOf(company, lines, nextNumber(company, 'INV-', ['invoice', 'invoiceDraft']));
    // Made on 2026-12-01 without `dueDays`, it is due on 2026-12-31. A `dueDays` of 0 is kept, and
    // means today.
    const due = new Date(nowInMs() + (dueDays ?? USUAL_DAYS) * DAY_MS).toISOString().slice(0, 10);
    // Only an invoice that is sent gets a state and a due day; a draft holds just what is sold.
    const id = send
      ? make('invoice', { ...sold, state: 'awaiting', paidMinor: 0, dueOn: due }, client.id)
      : make('invoiceDraft', sold, client.id);
    return { id, url: pageOf('invoice', { id, clientId: client.id }), number: sold.number, emailed: send };
  });
});

billing.post('/quotes', async (c) => {
  const { company } = needMoney(c);
  const { clientId, lines, validDays } = checked(newCrmQuoteRule, await c.req.json());
  const client = needed('client', clientId, company);
  return once(c, ({ make }) => {
    const sold = soldOf(company, lines, nextNumber(company, 'Q-', ['quote']));
    // Null means that the quote does not run out.
    const validUntil =
      validDays === null ? null : new Date(nowInMs() + validDays * DAY_MS).toISOString().slice(0, 10);
    const unsent = { ticketId: null, mailboxId: null, to: client.emails[0] ?? null, answer: null };
    const about = { state: 'draft' as const, invoiced: false, validUntil, key: newKey(), ...unsent };
    const id = make('quote', { ...sold, ...about }, client.id);
    return { id, url: pageOf('quote', { id, clientId: client.id }), number: sold.number, emailed: false };
  });
});

billing.post('/invoices/paid', async (c) => {
  const { company } = needMoney(c);
  const { invoices } = checked(crmFollowUpRule, await c.req.json());
  const currency = currencyOf(company);
  // An invoice that is gone or has no client adds nothing, and the others still count.
  const amounts = invoices.flatMap(({ id, since }) => {
    const invoice = record('invoice', id, company);
    if (!invoice?.clientId) return [];
    // Payments know only their day, so the moment is cut down to its day. With `since` at 15:00
    // UTC on 2026-12-03, a payment of that day counts, even one from the morning, and one of
    // 2026-12-02 does not.
    const day = new Date(since).toISOString().slice(0, 10);
    return ofClient('payment', invoice.clientId)
      .filter((payment) => payment.invoiceNumber === invoice.number && payment.currency === currency)
      .filter(({ receivedOn, voided }) => !voided && receivedOn >= day)
      .map(({ amountMinor }) => amountMinor);
  });
  return c.json({ currency, amountMinor: amounts.reduce((all, one) => all + one, 0) });
});

billing.get('/invoices/:id', (c) => {
  // The role is checked first, as `needMoney` runs before `needed` is called. Staff are refused
  // alike whether or not the invoice exists.
  const invoice = needed('invoice', c.req.param('id'), needMoney(c).company);
  const { id, number, currency, clientId } = invoice;
  const client = nameOfClient(clientId);
  if (!client) throw refuse(404, 'That client is not in Halvo CRM any more.', 'gone');
  const file = { fileName: `Invoice ${number}.pdf` };
  return c.json({ id, number, client, owingMinor: owed(invoice), currency, file } satisfies CrmInvoice);
});

billing.get('/invoices/:id/file', async (c) => {
  const { number, clientId, lines, totalMinor, currency } = needed(
    'invoice',
    c.req.param('id'),
    needMoney(c).company,
  );
  // A client without a name leaves an empty line on the paper instead of a refusal.
  const about = [nameOfClient(clientId)?.name ?? '', ...lines, money(totalMinor, currency)];
  return new Response(Buffer.from(await paper(`Invoice ${number}`, about)));
});

billing.post('/invoices/:id/reminders', async (c) => {
  const { id, clientId, reminders = [] } = needed('invoice', c.req.param('id'), needMoney(c).company);
  const { at } = checked(crmReminderRule, await c.req.json());
  return once(c, ({ change }) => {
    // The change holds the whole list, so the earlier reminders have to be in it.
    change('invoice', id, { reminders: [...reminders, at] });
    return { id, url: pageOf('invoice', { id, clientId }) };
  });
});

/**
 * A void or paid invoice owes nothing, whatever `paidMinor` says. Otherwise 120,000 with 50,000
 * paid leaves 70,000.
 */
const owed = ({ state, totalMinor, paidMinor }: Kept<'invoice'>): number =>
  state === 'void' || state === 'paid' ? 0 : totalMinor - paidMinor;

const dueOn = ({ dueOn: due, issuedOn }: Kept<'invoice'>): string =>
  due ?? new Date(Date.parse(issuedOn) + USUAL_DAYS * DAY_MS).toISOString().slice(0, 10);

/**
 * Whole days since the due day began in UTC. Due on 2026-12-31, it is 0 days late at noon that day
 * and 1 day late from midnight on. Before that the number is negative and becomes 0.
 */
function daysLate(invoice: Kept<'invoice'>): number {
  const days = Math.floor((nowInMs() - Date.parse(dueOn(invoice))) / DAY_MS);
  // Somebody there may have said so before its day.
  return Math.max(invoice.state === 'overdue' ? 1 : 0, days);
}

const currencyOf = (company: string): string => record('company', company)?.currency ?? 'GBP';

type Lines = readonly { description: string; quantity: number; unitPriceMinor: number; taxed: boolean }[];
const TAX = { label: 'VAT 20%', percent: 20 };

function totalsOf(company: string, lines: Lines): CrmTotals {
  // The quantity is first made a whole number of thousandths, which keeps most of the arithmetic
  // in whole numbers. 1.5 at 1999 is 1500 × 1999 / 1000 = 2998.5, rounded to 2999.
  const amountOf = ({ quantity, unitPriceMinor }: Lines[number]) =>
    Math.round((Math.round(quantity * 1000) * unitPriceMinor) / 1000);
  const sum = (some: Lines) => some.reduce((all, line) => all + amountOf(line), 0);
  const subtotalMinor = sum(lines);
  // Tax is rounded once, on the sum of the taxed lines, and not line by line. A taxed sum of 2999
  // gives 599.8, so 600, and a total of 3599.
  const taxMinor = Math.round((sum(lines.filter(({ taxed }) => taxed)) * TAX.percent) / 100);
  return {
    currency: currencyOf(company),
    subtotalMinor,
    taxes: taxMinor === 0 ? [] : [{ label: TAX.label, amountMinor: taxMinor }],
    totalMinor: subtotalMinor + taxMinor,
  };
}

/**
 * Turns lines into what invoices and quotes keep: the descriptions and one total, without the
 * single prices. Lines may be negative, as long as the total is not; zero is allowed.
 */
function soldOf(company: string, lines: Lines, number: string) {
  const { totalMinor, currency } = totalsOf(company, lines);
  if (totalMinor < 0) throw refuse(422, 'It cannot come to less than nothing.');
  const texts = lines.map(({ description }) => description);
  return { number, lines: texts, totalMinor, currency, issuedOn: now().slice(0, 10) };
}

/**
 * One more than the highest number in use, so gaps are not filled: INV-3 and INV-12 give INV-13. A
 * number that cannot be read counts as 0, and a company without any starts at 1.
 */
function nextNumber(
  company: string,
  prefix: string,
  kinds: readonly ('invoice' | 'invoiceDraft' | 'quote')[],
) {
  const used = kinds.flatMap((kind) => recordsOf(kind, company).map(({ number }) => number));
  const numbers = used.map((number) => Number(number.replace(prefix, '')) || 0);
  return `${prefix}${Math.max(0, ...numbers) + 1}`;
}
