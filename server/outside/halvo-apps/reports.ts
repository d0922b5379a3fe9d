/**
 * The part of the other apps in which their customers report problems and read the answers: a page for each, at
 * /halvo-apps/quillmoor and /halvo-apps/halvobookkeeping.
 */
import { createHash, randomUUID } from 'node:crypto';
import { html } from 'hono/html';
import { now } from '#server/core/clock.ts';
import { all, get, insert, run, sql, update, write } from '#server/core/database.ts';
import { newKey } from '#server/core/keys.ts';
import { notFound } from '#server/core/refusal.ts';
import { readForm } from '#server/core/requests/bodies.ts';
import { isFromHere } from '#server/core/requests/callers.ts';
import { checked, openRoute } from '#server/core/routes.ts';
import { isSigned, signedHeaders } from '#server/core/signed.ts';
import {
  type ProblemReport,
  type ProblemReportReply,
  problemReportAnswerRule,
} from '#shared/rules/product-reports.ts';
import { reportAreas, reportProducts } from '#shared/vocabulary/products.ts';
import { card } from '../halvo-account/card.ts';

/** Both sides are this very process. */
export const standInSecret = newKey();

/**
 * The message's primary key is what makes a repeated answer harmless: `takeAnswerInPlace` ignores
 * an id that is there already. Deleting a report takes its messages along where foreign keys are
 * enforced.
 */
export const reportTables = {
  'what customers of the other apps reported': `
  create table standInReports (
    id text primary key,
    product text not null,
    customer text not null,                     -- their name
    ticketId text,                              -- as Halvo Varno knows it; null when it could not be sent
    note text,                                  -- why not
    at text not null
  ) strict, without rowid;
  create table standInReportMessages (
    id text primary key,
    reportId text not null references standInReports on delete cascade,
    who text not null,
    text text not null,
    at text not null
  ) strict, without rowid;`,
};

type Report = { id: string; customer: string; ticketId: string | null; note: string | null };
type Message = { reportId: string; who: string; text: string };

/**
 * Depends on the name alone, so it needs no column: the same name gives the same reference when a
 * report is sent, written on or answered.
 */
const refOf = (customer: string) => createHash('sha256').update(customer).digest('hex');

/**
 * Gives the product's name, or ends the request with the same “not found” for a caller from
 * elsewhere and for an unknown product. Searching the entries matches only the listed keys,
 * whereas indexing with a word such as “constructor” would find something inherited.
 */
function needProduct(request: Request, product: string): string {
  if (!isFromHere(request)) throw notFound();
  const name = Object.entries(reportProducts).find(([key]) => key === product)?.[1];
  if (!name) throw notFound();
  return name;
}

const pathOf = (product: string) => `/halvo-apps/${product}`;

export const reportRoutes = [
  openRoute('GET', '/halvo-apps/:product', (request, { product }) => {
    return show(reportPage(product, needProduct(request, product)));
  }),
  openRoute('POST', '/halvo-apps/:product', async (request, { product }) => {
    // Called only for its refusal, before the form is read or anything is stored.
    needProduct(request, product);
    const form = await readForm(request);
    const { origin } = new URL(request.url);
    const text = form.get('message') ?? '';
    const reportId = form.get('report');
    // The hidden field `report` tells the two forms of the page apart. Missing or empty, it means
    // a new report.
    if (reportId) await writeOn(origin, product, reportId, text);
    else await sendReport(origin, product, form, text);
    // With 303 the browser fetches the page by GET, so reloading it does not send the message
    // twice.
    return new Response(null, { status: 303, headers: { location: pathOf(product) } });
  }),
];

const show = (page: { toString: () => string }) =>
  new Response(String(page), {
    headers: { 'content-type': 'text/html; charset=utf-8', 'cache-control': 'no-store' },
  });

/**
 * Stores the report first, sends it, then notes the outcome, so that one that was refused still
 * shows on the page with the reason. The sending stays between the two writes, since it has to be
 * awaited.
 */
async function sendReport(
  origin: string,
  product: string,
  form: URLSearchParams,
  message: string,
): Promise<void> {
  const customer = form.get('customer')?.trim() || 'Robin Vale';
  // An area that is not in the list becomes 'other'.
  const report: ProblemReport = {
    kind: 'bug',
    area: reportAreas.find((area) => area === form.get('area')) ?? 'other',
    message,
    customer_ref: refOf(customer),
    customer_display: customer,
    app: { platform: 'web', version: '4.2', build: '420', os_version: 'Linux', locale: 'en-GB' },
    screen: 'Report a problem',
  };
  const id = randomUUID();
  write(() => {
    // The first message shares the id of its report, and the same id goes along when it is sent.
    insert('standInReports', { id, product, customer, at: now() });
    insert('standInReportMessages', { id, reportId: id, who: customer, text: message, at: now() });
  });
  const sent = await tellVarno(`${origin}/api/products/v1/${product}/reports`, id, report);
  write(() =>
    update('standInReports', { ticketId: sent.id ?? null, note: sent.note ?? null }, sql`id = ${id}`),
  );
}

/**
 * Other than a new report, a message is kept only once it has been accepted. Needs the ticket id
 * from the first sending, because the address is built with it.
 */
async function writeOn(origin: string, product: string, reportId: string, text: string): Promise<void> {
  const report = get<Report>(sql`select * from standInReports where id = ${reportId}`);
  if (!report?.ticketId) throw notFound();
  const id = randomUUID();
  const reply: ProblemReportReply = { customer_ref: refOf(report.customer), body: text };
  const address = `${origin}/api/products/v1/${product}/reports/${report.ticketId}/messages`;
  const { note = null } = await tellVarno(address, id, reply);
  write(() => {
    // Also runs after a success: the null then clears the note of an earlier failure.
    update('standInReports', { note }, sql`id = ${reportId}`);
    if (!note) insert('standInReportMessages', { id, reportId, who: report.customer, text, at: now() });
  });
}

/**
 * Gives `id` or `note`, never both. An accepted message without an id in the answer gives an empty
 * object, which callers read as no note.
 */
async function tellVarno(address: string, id: string, said: object): Promise<{ id?: string; note?: string }> {
  // Made into text once, because the signature is over exactly what is sent.
  const body = JSON.stringify(said);
  const answer = await fetch(address, {
    method: 'POST',
    headers: signedHeaders(standInSecret, id, body),
    body,
  });
  const told = (await answer.json()) as { id?: string; error?: { message: string } };
  return answer.ok
    ? { ...(told.id && { id: told.id }) }
    : { note: told.error?.message ?? 'It did not arrive.' };
}

/** The team has answered. It may tell so more than once. Answers the status. */
export async function takeAnswerInPlace(request: Request): Promise<number> {
  // Read as plain text, since the signature is checked against the characters as they came.
  // Parsing waits until that has passed.
  const body = await request.text();
  if (!isSigned(standInSecret, request, body)) return 401;
  const answer = checked(problemReportAnswerRule, JSON.parse(body));
  const report = get<Report>(sql`select * from standInReports where ticketId = ${answer.report_id}`);
  // Knowing the ticket is not enough: the reference must also belong to the customer who made the
  // report.
  if (!report || refOf(report.customer) !== answer.customer_ref) return 404;
  // The values go in by position, so their order has to follow the columns of the table: id,
  // reportId, who, text, at. An answer told again changes nothing and still gets 200.
  write(() =>
    run(
      sql`insert or ignore into standInReportMessages
          values (${answer.message_id}, ${report.id}, ${answer.from}, ${answer.body}, ${answer.at})`,
    ),
  );
  return 200;
}

/**
 * Newest report first, but the messages within each from oldest to newest. The messages of all
 * products are read and then picked out by report. `html` escapes the names and texts put into it,
 * so what people typed shows as text.
 */
function reportPage(product: string, name: string) {
  const reports = all<Report>(sql`select * from standInReports where product = ${product} order by at desc`);
  const messages = all<Message>(sql`select * from standInReportMessages order by at`);
  return card(
    name,
    'Report a problem',
    html`<p>This page stands in for ${name} on your own computer.</p>
      <form method="post" action="${pathOf(product)}">
        <label>Your name <input name="customer" value="Robin Vale" /></label>
        <label>
          It is about
          <select name="area">
            ${reportAreas.map((area) => html`<option>${area}</option>`)}
          </select>
        </label>
        <label>What went wrong? <input name="message" required /></label>
        <button class="go">Send</button>
      </form>
      ${reports.map(
        ({ id, note }) =>
          html`<section aria-label="Report">
            ${messages
              .filter(({ reportId }) => reportId === id)
              .map(({ who, text }) => html`<p><b>${who}</b>: ${text}</p>`)}
            ${note ? html`<p role="alert">${note}</p>` : ''}
            <form method="post" action="${pathOf(product)}">
              <input type="hidden" name="report" value="${id}" />
              <label>Write back <input name="message" required /></label>
              <button class="go">Write back</button>
            </form>
          </section>`,
      )}`,
  );
}
