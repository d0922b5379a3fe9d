/**
 * Customers of the maker's other apps report problems there. Their reports reach Halvo Support as tickets, and its answers go back
 * to the app. `#shared/rules/product-reports.ts` tells what the two send each other.
 */
import { get, insert, sql, write } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { outgoingKind, sendOut, untilItArrives } from '#server/core/outgoing.ts';
import { notFound, Refusal } from '#server/core/refusal.ts';
import { MAX_JSON_BYTES, parseJson, readText } from '#server/core/requests/bodies.ts';
import { checked, openRoute } from '#server/core/routes.ts';
import { settings } from '#server/core/settings.ts';
import { isSigned, signedHeaders } from '#server/core/signed.ts';
import { firstNameOf, memberName } from '#server/domains/people/public/members.ts';
import {
  openProductTicket,
  productAnswer,
  productCustomerWrote,
} from '#server/domains/tickets/public/product-tickets.ts';
import { looseClientKey } from '#shared/rules/form.ts';
import {
  type ProblemReport,
  type ProblemReportAnswer,
  problemReportReplyRule,
  problemReportRule,
} from '#shared/rules/product-reports.ts';
import { type ReportProduct, reportProducts } from '#shared/vocabulary/products.ts';
import { postToProduct, secretOf } from './products.ts';

/**
 * Asks for own keys only, so that a path segment such as "constructor" is not taken for a product.
 */
const isProduct = (name: string): name is ReportProduct => Object.hasOwn(reportProducts, name);

/**
 * What a signed request said. The body is parsed but still unknown: each route has to hold it to
 * its own rule.
 */
type Told = { product: ReportProduct; deliveryId: string; body: unknown };

/** Only the app itself knows the secret. */
async function toldBy(product: string, request: Request): Promise<Told> {
  // The signature is checked against the text as it came. Parsing it first and writing it out
  // again could change the bytes.
  const text = await readText(request, MAX_JSON_BYTES);
  const secret = isProduct(product) ? secretOf(product) : '';
  // An app that is not connected has an empty secret, so that is turned away before any signature
  // is compared. An unknown product gets the same 401, and asking isProduct again also narrows the
  // type for the return below.
  if (!isProduct(product) || !secret || !isSigned(secret, request, text)) {
    throw new Refusal(401, 'not_signed', 'This did not come from one of our apps.');
  }
  const deliveryId = checked(looseClientKey, request.headers.get('x-halvo-delivery') ?? '');
  return { product, deliveryId, body: parseJson(text) };
}

/**
 * Only the columns that are read here; the queries select more.
 */
type ReportRow = { ticketId: string; product: ReportProduct; customerRef: string };

/** Part of a write. The same report is one, also when the answer to a first attempt was lost. */
function takeReport({ product, deliveryId }: Told, report: ProblemReport): { id: string } {
  // The key is the pair of product and deliveryId, so two apps may use the same id. Looking here
  // and inserting below belong in one write, or two copies arriving together could both find
  // nothing.
  const earlier = get<ReportRow>(
    sql`select * from productReports where product = ${product} and deliveryId = ${deliveryId}`,
  );
  // Comes before the look at the support organization, so a repeat still gets its id when new
  // reports are refused.
  if (earlier) return { id: earlier.ticketId };
  const organizationId = settings.supportOrganization;
  if (!get(sql`select 1 from organizations where id = ${organizationId} and deletedAt is null`)) {
    throw new Refusal(503, 'no_support', 'Nobody takes reports here at the moment.');
  }
  const { kind, area, screen = null, app, customer_ref: customerRef } = report;
  // A name of blanks alone is trimmed to an empty string, which || turns into null; ?? would keep
  // it.
  const id = openProductTicket({
    organizationId,
    product,
    customerName: report.customer_display?.trim() || null,
    subject: report.subject,
    text: report.message,
    info: {
      kind,
      area,
      screen,
      app: {
        platform: app.platform,
        version: app.version,
        build: app.build,
        deviceModel: app.device_model ?? '',
        osVersion: app.os_version,
        locale: app.locale,
      },
      contactEmail: report.contact_email ?? null,
      contactEmailVerified: report.contact_email_verified ?? false,
      screenshot: 'none',
    },
  });
  // Comes after the ticket, because ticketId refers to its row.
  insert('productReports', { ticketId: id, product, customerRef, deliveryId });
  return { id };
}

/**
 * The job carries two ids and no text. What the answer says, who wrote it and for which customer
 * are looked up when it is sent.
 */
const answers = outgoingKind<{ ticketId: string; messageId: string }>('product-answer', {
  retryAfter: untilItArrives,
  send: async ({ id, data: { ticketId, messageId } }) => {
    const report = get<ReportRow>(sql`select * from productReports where ticketId = ${ticketId}`);
    const answer = productAnswer(messageId);
    // The report or the message may be gone by then, and nothing is posted.
    if (!report || !answer) return undefined;
    const { product, customerRef } = report;
    const writer = get<{ name: string | null }>(sql`select ${memberName(sql`${answer.authorId}`)} as name`);
    // Kept as one string, because the signature is made over exactly the text that is posted.
    const body = JSON.stringify({
      version: 1,
      report_id: ticketId,
      customer_ref: customerRef,
      message_id: messageId,
      from: firstNameOf(writer?.name ?? '').slice(0, 80),
      body: answer.text,
      at: answer.at,
    } satisfies ProblemReportAnswer);
    return postToProduct(product, signedHeaders(secretOf(product), id, body), body);
  },
});

export const domain: Domain = {
  name: 'product-reports',
  after: ['tickets'],
  notExported: ['productReports'],
  tables: {
    'reports from other apps': `
    create table productReports (
      ticketId text primary key references tickets (id) on delete cascade,
      product text not null,
      customerRef text not null,                -- by which the app knows its customer
      deliveryId text not null,                 -- a report that comes twice is one
      unique (product, deliveryId)
    ) strict, without rowid;`,
  },
  // Is given tickets of other kinds too: without a row in productReports it does nothing. The join
  // is there for the organizationId, which only the ticket holds. All answers to one app share a
  // receiver, such as "product quillmoor".
  answeredInProduct: (ticketId, messageId) => {
    const report = get<ReportRow & { organizationId: string }>(
      sql`select productReports.*, organizationId from productReports join tickets on tickets.id = ticketId
          where ticketId = ${ticketId}`,
    );
    if (!report) return;
    const { organizationId, product } = report;
    sendOut(answers, { organizationId, receiverId: `product ${product}`, data: { ticketId, messageId } });
  },
  routes: [
    openRoute('POST', '/api/products/v1/:product/reports', async (request, { product }) => {
      // Signature and shape are settled before the write begins, since reading the body has to be
      // awaited and the function given to write is synchronous.
      const told = await toldBy(product, request);
      const report = checked(problemReportRule, told.body);
      return write(() => takeReport(told, report));
    }),
    openRoute('POST', '/api/products/v1/:product/reports/:id/messages', async (request, { product, id }) => {
      const told = await toldBy(product, request);
      const { customer_ref: customerRef, body } = checked(problemReportReplyRule, told.body);
      // Ticket, product and customer must all fit. An app that names another app's ticket, or the
      // wrong customer, gets the same 404 as for a ticket that is gone.
      return write(() => {
        const report = get(
          sql`select 1 from productReports
              where ticketId = ${id} and product = ${told.product} and customerRef = ${customerRef}`,
        );
        if (!report) throw notFound('This report is not here any more.');
        const isKnown = get(
          sql`select 1 from ticketMessages where ticketId = ${id} and clientKey = ${told.deliveryId}`,
        );
        // A repeat adds no second message, but is answered like the first, so the app can stop
        // trying.
        if (!isKnown) productCustomerWrote(id, body, told.deliveryId);
        return {};
      });
    }),
  ],
};
