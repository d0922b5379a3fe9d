/** What the stand-in tells of a client, as far as the role of whoever asks lets them see it. */

import { fromNow, now } from '#server/core/clock.ts';
import { localSite } from '#server/core/local-sites.ts';
import type { CrmRecord, CrmSummary } from '#shared/rules/crm-exchange.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { roleAt } from '../halvo-apps/index.ts';
import { type Kept, money, ofClient, pageOf, record, recordsOf } from './records.ts';

const A_YEAR = 365 * DAY_MS;
const MOST_LISTED = 5;

/** Staff there work with clients, and see no amounts. */
export const seesMoney = (company: string, userId: string): boolean =>
  ['owner', 'admin'].includes(roleAt('halvocrm', company, userId) ?? '');

export const clientPage = (key: string): string => `${localSite('crm')}/halvo-crm/quotes/${key}`;

export const clientRecord = (client: Kept<'client'>): CrmRecord => ({
  kind: 'client',
  id: client.id,
  title: client.name,
  subtitle: client.kind === 'business' ? 'Business client' : 'Client',
  url: pageOf('client', client),
  emails: client.emails,
});

export function nameOfClient(clientId: string | null): { id: string; name: string } | null {
  const client = clientId === null ? undefined : record('client', clientId);
  return client ? { id: client.id, name: client.name } : null;
}

/** Invoices, quotes and jobs as cards. */
export function soldRecord(
  kind: 'invoice' | 'quote',
  sold: Kept<'invoice'> | Kept<'quote'>,
  withMoney: boolean,
): CrmRecord {
  const client = sold.clientId ? record('client', sold.clientId) : undefined;
  // Each company has its own word for a quote: with `Estimate`, number Q-321 gets the title
  // `Estimate Q-321`.
  const word = kind === 'invoice' ? 'Invoice' : (record('company', sold.company)?.quoteWord ?? 'Quote');
  // Without `withMoney` the amount is `false`, and the filter below drops it together with a
  // missing client name. What is left may read `Café Linden · sent`.
  const facts = [client?.name, withMoney && money(sold.totalMinor, sold.currency), sold.state];
  return {
    kind,
    id: sold.id,
    title: `${word} ${sold.number}`,
    subtitle: facts.filter(Boolean).join(' · '),
    url: pageOf(kind, sold),
    ...('key' in sold && { clientLink: clientPage(sold.key) }),
  };
}

const sum = (sold: readonly { totalMinor: number }[]) => sold.reduce((all, one) => all + one.totalMinor, 0);

/** Of the invoices that count. */
const billed = (clientId: string) => ofClient('invoice', clientId).filter(({ state }) => state !== 'void');
/**
 * Days as `YYYY-MM-DD` sort as text in the order of time, so comparing strings is enough. An
 * invoice from exactly 365 days ago no longer counts.
 */
const lastYear = <One extends { issuedOn: string }>(invoices: readonly One[]) =>
  invoices.filter(({ issuedOn }) => issuedOn > fromNow(-A_YEAR).slice(0, 10));

/** The tenth of the clients to whom most was billed within a year. */
export function topClients(company: string): string[] {
  const clients = recordsOf('client', company)
    .map(({ id }) => ({ id, amount: sum(lastYear(billed(id))) }))
    .filter(({ amount }) => amount > 0)
    .toSorted((one, other) => other.amount - one.amount);
  // The tenth is of all clients, not just those with an amount, and is rounded up: 12 clients give
  // 2 places. If only one of them was billed within the year, the list has one.
  return clients.slice(0, Math.ceil(recordsOf('client', company).length / 10)).map(({ id }) => id);
}

export function summaryOf(client: Kept<'client'>, userId: string): CrmSummary {
  const { id, company, kind, since, lastActivityAt, lookedAfterBy } = client;
  const withMoney = seesMoney(company, userId);
  // Names the fields that go out one by one, so a field added to invoices or quotes stays inside
  // until it is listed here. The amount becomes null for those who may not see it.
  const shown = ({
    totalMinor,
    lines,
    number,
    currency,
    issuedOn,
    ...sold
  }: Kept<'invoice'> | Kept<'quote'>) => ({
    id: sold.id,
    number,
    lines,
    currency,
    issuedOn,
    totalMinor: withMoney ? totalMinor : null,
  });
  // `toSorted` works on a copy, so the list that is passed in keeps its order.
  const newest = <One extends { issuedOn: string }>(sold: readonly One[]) =>
    sold.toSorted((one, other) => other.issuedOn.localeCompare(one.issuedOn)).slice(0, MOST_LISTED);
  const invoices = ofClient('invoice', id);
  const payments = ofClient('payment', id).toSorted((one, other) =>
    other.receivedOn.localeCompare(one.receivedOn),
  );
  // Earliest first, which `last` and `next` rely on: `findLast` then gives the most recent one
  // that has begun, and `find` the nearest one ahead. Cancelled ones count for neither.
  const appointments = ofClient('appointment', id)
    .filter(({ status }) => status !== 'cancelled')
    .toSorted((one, other) => one.at.localeCompare(other.at));
  const last = appointments.findLast(({ at }) => at <= now());
  const next = appointments.find(({ at }) => at > now());
  // `moneyHidden` tells the reader that null amounts are withheld and not missing.
  return {
    moneyHidden: !withMoney,
    summary: {
      tier: { level: topClients(company).includes(id) ? 'top' : 'usual' },
      client: { kind, since, lastActivityAt, lookedAfterBy, url: pageOf('client', client) },
      money: withMoney ? moneyOf(id) : null,
      quotes: newest(ofClient('quote', id).filter(({ state }) => state !== 'draft')).map((quote) => ({
        ...shown(quote),
        url: pageOf('quote', quote),
        state: quote.state,
        invoiced: quote.invoiced,
        validUntil: quote.validUntil,
      })),
      jobs: ofClient('job', id).map((job) => ({
        id: job.id,
        url: pageOf('job', job),
        title: job.title,
        stage: job.stage,
        open: job.open,
      })),
      appointments: {
        last: last ? { at: last.at, title: last.title, status: last.status } : null,
        next: next ? { at: next.at, title: next.title } : null,
      },
      invoices: newest(invoices).map((invoice) => ({
        ...shown(invoice),
        url: pageOf('invoice', invoice),
        state: invoice.state,
      })),
      payments: withMoney
        ? payments
            .slice(0, MOST_LISTED)
            .map(({ receivedOn, amountMinor, currency, invoiceNumber, voided }) => ({
              receivedOn,
              amountMinor,
              currency,
              invoiceNumber,
              voided,
            }))
        : null,
    },
  };
}

function moneyOf(clientId: string) {
  const all = billed(clientId);
  // Amounts in different currencies cannot be added, so the sums keep to that of the newest
  // invoice that is not void. With no invoices it is GBP and the sums are 0.
  const currency =
    all.toSorted((one, other) => other.issuedOn.localeCompare(one.issuedOn))[0]?.currency ?? 'GBP';
  const counted = all.filter((invoice) => invoice.currency === currency);
  // What is still to be paid, less what was paid in part. An overdue invoice of 146000 and a
  // partial one of 62000 with 30000 paid give 178000 for `open()`, and 146000 for
  // `open('overdue')`.
  const open = (state?: string) =>
    counted
      .filter((invoice) => invoice.state !== 'paid' && (!state || invoice.state === state))
      .reduce((owed, { totalMinor, paidMinor }) => owed + totalMinor - paidMinor, 0);
  // `invoiceCount` covers every currency while the sums cover one; `otherCurrencies` says when the
  // two differ.
  return {
    invoiceCount: all.length,
    billedMinor: sum(counted),
    billedLast12MonthsMinor: sum(lastYear(counted)),
    owingMinor: open(),
    overdueMinor: open('overdue'),
    currency,
    otherCurrencies: counted.length < all.length,
  };
}
