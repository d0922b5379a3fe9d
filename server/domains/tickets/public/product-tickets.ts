/** The tickets of customers who write in one of the maker's other apps. Everything here is part of a write. */
import { get, sql } from '#server/core/database.ts';
import type { ProductTicketInfo } from '#shared/records/tickets.ts';
import type { ReportProduct } from '#shared/vocabulary/products.ts';
import { subjectOf, tellTeam, wroteJustNow } from '../messages/customer-news.ts';
import { customerWrote } from '../messages/customer-wrote.ts';
import { addMessage } from '../messages/messages.ts';
import { shareNewTicket } from '../sorting/sharing.ts';
import { openTicket } from '../ticket/open-ticket.ts';

type Report = {
  organizationId: string;
  product: ReportProduct;
  customerName: string | null;
  subject: string | undefined;
  text: string;
  info: ProductTicketInfo;
};

/** Answers the ticket's id. */
export function openProductTicket({ subject, text, info, ...ticket }: Report): string {
  const { product, customerName: name } = ticket;
  const ticketId = openTicket(
    { ...ticket, subject: subject?.trim() || subjectOf(text), productTicket: info },
    { from: 'product', product },
  );
  addMessage(ticketId, { kind: 'in', via: 'app', from: { name, email: null }, text });
  // Whoever gets it is told of the report, once.
  shareNewTicket(ticketId, { silent: true });
  tellTeam(ticketId, 'product_report');
  return ticketId;
}

export function productCustomerWrote(ticketId: string, text: string, clientKey: string): void {
  const ticket = get<{ name: string | null }>(
    sql`select customerName as name from tickets where id = ${ticketId}`,
  );
  const silent = wroteJustNow(ticketId);
  const from = { name: ticket?.name ?? null, email: null };
  customerWrote(ticketId, { kind: 'in', via: 'app', from, text, clientKey }, { how: 'product' });
  tellTeam(ticketId, 'product_message', silent);
}

type Answer = { text: string; at: string; authorId: string | null };

/** What the team has answered; nothing where it was erased. */
export const productAnswer = (ticketMessageId: string): Answer | undefined =>
  get(sql`select text, at, authorId from ticketMessages where id = ${ticketMessageId}`);
