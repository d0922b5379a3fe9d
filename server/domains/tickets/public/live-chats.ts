/** The tickets of chats on an organization's website. Everything here is part of a write. */
import { now } from '#server/core/clock.ts';
import { anyOf, get, sql, update } from '#server/core/database.ts';
import { notify } from '#server/core/notify.ts';
import type { ChatHandOver, Ticket } from '#shared/records/tickets.ts';
import { subjectOf, tellTeam, wroteJustNow } from '../messages/customer-news.ts';
import { customerWrote } from '../messages/customer-wrote.ts';
import { addMessage, type NewAttachment } from '../messages/messages.ts';
import { shareNewTicket } from '../sorting/sharing.ts';
import { changeTicket, tellOfTicket } from '../ticket/changes.ts';
import { openTicket } from '../ticket/open-ticket.ts';

/** A visitor whose page has told nothing for so long has left. Open pages tell it more often. */
export const VISITOR_ONLINE_MS = 60_000;

/** Their pages have told so just now. Nobody's page is told: it happens all the time. */
export function visitorsAreHere(ticketIds: readonly string[]): void {
  update('tickets', { visitorSeenAt: now() }, sql`id in ${anyOf(ticketIds)}`);
}

type VisitorMessage = {
  text: string;
  clientKey?: string | undefined;
  attachments?: readonly NewAttachment[];
};

type FirstWords = VisitorMessage & {
  organizationId: string;
  name: string | null;
  email: string | null;
  answers: Ticket['answers'];
};

export function openLiveChat({ organizationId, name, email, answers, ...message }: FirstWords): {
  ticketId: string;
  messageId: string;
} {
  const ticketId = openTicket(
    {
      organizationId,
      subject: subjectOf(message.text),
      liveChat: true,
      customerName: name,
      customerEmail: email,
      answers,
      visitorSeenAt: now(),
    },
    { from: 'live_chat' },
  );
  const from = { name, email };
  const messageId = addMessage(ticketId, { kind: 'in', via: 'chat', from, ...message });
  // Whoever gets it is told of the visitor, once.
  shareNewTicket(ticketId, { silent: true });
  tellTeam(ticketId, 'live_chat');
  return { ticketId, messageId };
}

/** Answers the message's id. */
export function visitorWrote(ticketId: string, message: VisitorMessage): string {
  const ticket = get<{ name: string | null; email: string | null }>(
    sql`select customerName as name, customerEmail as email from tickets where id = ${ticketId}`,
  );
  const silent = wroteJustNow(ticketId);
  const messageId = customerWrote(
    ticketId,
    { kind: 'in', via: 'chat', from: ticket ?? { name: null, email: null }, ...message },
    { how: 'live_chat' },
  );
  tellTeam(ticketId, 'live_chat', silent);
  return messageId;
}

/** What a visitor told when asked. The same question again takes the place of the earlier answer. */
export function noteAnswer(ticketId: string, answer: Ticket['answers'][number]): void {
  const ticket = get<{ answers: string }>(sql`select answers from tickets where id = ${ticketId}`);
  const others = (JSON.parse(ticket?.answers ?? '[]') as Ticket['answers']).filter(
    ({ id }) => id !== answer.id,
  );
  update(
    'tickets',
    { answers: JSON.stringify([...others, answer]), changedAt: now() },
    sql`id = ${ticketId}`,
  );
  tellOfTicket(ticketId);
}

/** The name and the address are claims: nobody has checked them. */
export const nameVisitor = (ticketId: string, { name, email }: { name?: string; email?: string }): void =>
  changeTicket(ticketId, { customerName: name, customerEmail: email });

/** A person has to go on with the chat. `watchers`: who is told. */
export function handToTeam(
  ticketId: string,
  reason: ChatHandOver['reason'],
  watchers: readonly string[],
): void {
  const ticket = get<{ organizationId: string; leadAt: string | null }>(
    sql`select organizationId, leadAt from tickets where id = ${ticketId}`,
  );
  if (!ticket || ticket.leadAt) return;
  changeTicket(ticketId, { hotLead: true, leadReason: reason, leadAt: now() });
  notify({ organizationId: ticket.organizationId, ticketId, to: { hot_lead: watchers } });
}

/** What Halvo Qimo says to the visitor. Answers the message's id. */
export const sayInChat = (ticketId: string, text: string): string =>
  addMessage(ticketId, { kind: 'out', via: 'chat', text, byQimo: true });

/** Something that the ticket's page shows of the chat is other than before, such as a photo that can be looked at now. */
export const tellOfChat = (ticketId: string): void => tellOfTicket(ticketId);

type EarlierWords = { byCustomer: boolean; text: string; at: string };

/**
 * What the customer and the help assistant wrote to each other before the chat began. The team reads it; the visitor's page does
 * not show it again.
 */
export function addEarlierWords(ticketId: string, words: readonly EarlierWords[]): void {
  const customer = get<{ name: string | null; email: string | null }>(
    sql`select customerName as name, customerEmail as email from tickets where id = ${ticketId}`,
  );
  for (const { byCustomer, text, at } of words) {
    const said = { via: 'app', text, at } as const;
    addMessage(
      ticketId,
      byCustomer ? { kind: 'in', from: customer, ...said } : { kind: 'out', byQimo: true, ...said },
    );
  }
}
