/** Invoices and quotes on their way to clients, and what clients answer. */
import { fromAreas } from '#server/core/areas.ts';
import { now } from '#server/core/clock.ts';
import { sql, write } from '#server/core/database.ts';
import { notFound } from '#server/core/refusal.ts';
import { unseal } from '#server/core/secrets.ts';
import type { CrmPreparedEmail, CrmQuoteAnswer } from '#shared/rules/crm-exchange.ts';
import { CRM_SENT_CATEGORIES, type QUOTE_ANSWERS } from '#shared/vocabulary/crm.ts';
import { clientPage } from './clients.ts';
import { paper } from './documents.ts';
import {
  changeRecord,
  type Kept,
  keep,
  keepContent,
  money,
  pageOf,
  record,
  recordsOf,
  recordsWhere,
} from './records.ts';

/** Asks Halvo Varno where the company has connected it, which is this very server. */
async function askVarno(
  company: string,
  method: string,
  path: string,
  body?: object,
): Promise<Response | undefined> {
  // `varno` is the address at which the company is connected, and the base of the request below. A
  // key without it does not count as a connection.
  const key = recordsOf('key', company).find(({ varno }) => varno !== null);
  // The path has to match exactly, so a route with a parameter in its path is not found this way.
  const route = fromAreas('routes')
    .flatMap(([, routes]) => routes)
    .find((one) => one.method === method && one.path === path);
  // No connection and no such route look the same to callers. Both read the result with
  // `answer?.ok`, and so treat it like a failed request.
  if (!key || !route) return undefined;
  const headers = { authorization: `Bearer ${unseal(key.sealed)}`, 'content-type': 'application/json' };
  const request = new Request(new URL(path, key.varno ?? ''), {
    method,
    headers,
    ...(body && { body: JSON.stringify(body) }),
  });
  // The route's own function is called, so nothing goes over the network.
  return route.answer(request, {});
}

/** Makes an e-mail with the invoice or the quote ready for Halvo Varno to send. Answers its id. */
export async function prepareEmail(
  kind: 'invoice' | 'quote',
  id: string,
  sender: { userId: string; name: string },
): Promise<string> {
  const sold: Kept<'invoice'> | Kept<'quote'> | undefined = record(kind, id);
  const client = sold?.clientId ? record('client', sold.clientId) : undefined;
  // An invoice or quote without a client has nobody to go to, so it is refused just like one that
  // does not exist.
  if (!sold || !client) throw notFound();
  const { company, number, lines, totalMinor, currency } = sold;
  const word = kind === 'invoice' ? 'Invoice' : (record('company', company)?.quoteWord ?? 'Quote');
  const answer = await askVarno(company, 'GET', '/api/crm/inboxes');
  // Any failure to get the inboxes counts as having none, and the e-mail is still prepared.
  const { inboxes = [] } = answer?.ok ? ((await answer.json()) as { inboxes?: { id: string }[] }) : {};
  const total = money(totalMinor, currency);
  // Made up front, because the PDF and the record of the e-mail are kept under the same id.
  const emailId = crypto.randomUUID();
  const fileName = `${word} ${number}.pdf`;
  // `to` holds one address at most, and is empty if the client has none. Only a record with a
  // `key` gets the two buttons, since their links are built from it. The subject reads like
  // "Invoice INV-7: New boiler".
  const email: CrmPreparedEmail = {
    id: emailId,
    kind,
    recordId: sold.id,
    number,
    mailboxId: inboxes[0]?.id ?? crypto.randomUUID(),
    to: client.emails.slice(0, 1),
    subject: `${word} ${number}: ${lines[0] ?? ''}`,
    text: `Hello ${client.name},\n\nhere is our ${word.toLowerCase()} ${number} over ${total}.`,
    category: CRM_SENT_CATEGORIES[kind],
    client: { id: client.id, name: client.name },
    sender,
    file: { fileName },
    url: pageOf(kind, sold),
    ...('key' in sold && {
      buttons: [
        { label: 'Accept', url: `${clientPage(sold.key)}?answer=accepted` },
        { label: 'Ask for changes', url: `${clientPage(sold.key)}?answer=changes` },
      ],
    }),
  };
  // The PDF comes first: if making it fails, no e-mail is recorded that lacks its file.
  await keepContent(emailId, await paper(`${word} ${number}`, [client.name, ...lines, total]));
  write(() => keep('email', { email, outcome: null }, { id: emailId, company, clientId: client.id }));
  return emailId;
}

/**
 * Finds the quote by the key that is in the client's links. Undefined if no quote has it.
 */
export const quoteWithKey = (key: string): Kept<'quote'> | undefined =>
  recordsWhere('quote', sql`content ->> 'key' = ${key}`)[0];

/**
 * A null `name` is replaced by the client's own when Halvo Varno is told.
 */
type Answer = { kind: (typeof QUOTE_ANSWERS)[number]; name: string | null; note: string | null };

/** The client has answered. Answers whether Halvo Varno knows it now. */
export async function answerQuote(quote: Kept<'quote'>, { kind, name, note }: Answer): Promise<boolean> {
  const { id, company, clientId, number, ticketId, mailboxId, to, totalMinor, currency } = quote;
  // A paid deposit counts as acceptance. A wish for changes leaves the quote at `sent`, so it is
  // still open.
  const state = {
    accepted: 'accepted',
    deposit_paid: 'accepted',
    declined: 'declined',
    changes: 'sent',
  } as const;
  // Kept before Halvo Varno is asked, with `isTold` false, so that the client's answer is not lost
  // if telling fails or throws.
  write(() => changeRecord('quote', id, { state: state[kind], answer: { kind, note, isTold: false } }));
  const client = clientId ? record('client', clientId) : undefined;
  // The address on the quote goes before the client's first one, as the quote may have been sent
  // elsewhere.
  const told: CrmQuoteAnswer = {
    id: crypto.randomUUID(),
    kind,
    quote: {
      id,
      number,
      word: record('company', company)?.quoteWord ?? 'Quote',
      url: pageOf('quote', quote),
    },
    client: client ? { id: client.id, name: client.name } : null,
    ticketId,
    mailboxId,
    to: to ?? client?.emails[0] ?? null,
    name: name ?? client?.name ?? null,
    note,
    amountMinor: totalMinor,
    currency,
    at: now(),
  };
  const answer = await askVarno(company, 'POST', '/api/crm/quote-answers', told);
  const outcome = answer?.ok ? ((await answer.json()) as { ok?: boolean }) : {};
  // A good status is not enough: the body has to say `ok: true` as well. Without a connection
  // `outcome` is empty, and this is false.
  const isTold = outcome.ok === true;
  // `answer` is written again as a whole, with kind and note, and not just its `isTold`.
  if (isTold) write(() => changeRecord('quote', id, { answer: { kind, note, isTold } }));
  return isTold;
}
