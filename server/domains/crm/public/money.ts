/** What clients owe, and invoices and quotes. The CRM refuses whoever may not see amounts there. */
import { get, sql, update, write } from '#server/core/database.ts';
import { Refusal } from '#server/core/refusal.ts';
import {
  type CrmDone,
  type CrmFollowUp,
  type CrmInvoice,
  type CrmMoney,
  type CrmTotals,
  crmDoneRule,
  crmInvoiceRule,
  crmMoneyRule,
  crmPaidRule,
  crmTotalsRule,
  type NewCrmInvoice,
  type NewCrmQuote,
} from '#shared/rules/crm-work.ts';
import { fetchFromCrm } from './ask.ts';
import { type Asking, askCrmFor, byPerson } from './for-person.ts';
import { needLink } from './link.ts';

/** `clientId`: of one client alone. */
export async function owedMoney(person: Asking, clientId: string | null): Promise<CrmMoney> {
  const money = await askCrmFor(person, 'GET', 'money', {
    query: clientId === null ? {} : { client: clientId },
    answer: crmMoneyRule,
  });
  noteCurrency(person, money.currency);
  return money;
}

export async function totalsFor(
  person: Asking,
  { clientId, lines }: Pick<NewCrmInvoice, 'clientId' | 'lines'>,
  { insists = false } = {},
): Promise<CrmTotals> {
  const totals = await askCrmFor(person, 'POST', 'totals', {
    body: { clientId, lines },
    answer: crmTotalsRule,
    insists,
  });
  noteCurrency(person, totals.currency);
  return totals;
}

/** `onceAs`: the same with every attempt, so that nobody is billed twice. */
export const makeInvoice = (person: Asking, invoice: NewCrmInvoice, onceAs: string): Promise<CrmDone> =>
  askCrmFor(person, 'POST', 'invoices', { body: invoice, onceAs, answer: crmDoneRule, insists: true });

export const makeQuote = (person: Asking, quote: NewCrmQuote, onceAs: string): Promise<CrmDone> =>
  askCrmFor(person, 'POST', 'quotes', { body: quote, onceAs, answer: crmDoneRule, insists: true });

export const invoiceWithId = (person: Asking, id: string): Promise<CrmInvoice> =>
  askCrmFor(person, 'GET', `invoices/${id}`, { answer: crmInvoiceRule });

/** As a PDF. */
export const invoiceFile = (person: Asking, id: string): Promise<Uint8Array> =>
  fetchFromCrm(needLink(person.organizationId), `invoices/${id}/file`, byPerson(person));

export const noteReminder = (person: Asking, id: string, at: string, onceAs: string): Promise<CrmDone> =>
  askCrmFor(person, 'POST', `invoices/${id}/reminders`, {
    body: { at },
    onceAs,
    answer: crmDoneRule,
    insists: true,
  });

/** What was paid of each invoice since then, in all. Null where the person may not see it, or nobody answers. */
export async function paidSince(
  person: Asking,
  invoices: CrmFollowUp,
): Promise<{ amountMinor: number; currency: string } | null> {
  if (invoices.length === 0) return null;
  try {
    const paid = await askCrmFor(person, 'POST', 'invoices/paid', {
      body: { invoices },
      answer: crmPaidRule,
    });
    noteCurrency(person, paid.currency);
    return paid;
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    return null;
  }
}

/** As the CRM told it last. */
export const currencyOf = (organizationId: string): string | null =>
  get<{ currency: string | null }>(
    sql`select currency from crmLinks where organizationId = ${organizationId}`,
  )?.currency ?? null;

function noteCurrency({ organizationId }: Asking, currency: string): void {
  if (currencyOf(organizationId) === currency) return;
  write(() => update('crmLinks', { currency }, sql`organizationId = ${organizationId}`));
}
