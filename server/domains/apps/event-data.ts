/** What apps are told of messages, tickets and requests, as they are at that moment. */
import { get, sql } from '#server/core/database.ts';
import { settings } from '#server/core/settings.ts';
import { decidedRequest } from '#server/domains/approvals/public/decided.ts';
import { fileInfos } from '#server/domains/files/public/records.ts';
import { chosenPeople } from '#server/domains/mail/public/access.ts';
import type { MessageExtras } from '#shared/records/chat.ts';
import type { TicketHappening } from '#shared/records/ticket-events.ts';

/**
 * How a person appears in what apps receive.
 */
type Named = { membershipId: string; name: string; email: string };

/**
 * Null in, null out: comparing with null matches no row. The same happens for a membership that is
 * gone, so callers can pass an optional id as it is.
 */
const personOf = (membershipId: string | null): Named | null =>
  get<Named>(
    sql`select memberships.id as membershipId, displayName as name, email
        from memberships join users on users.id = userId where memberships.id = ${membershipId}`,
  ) ?? null;

/** Nothing, once the message is deleted. */
export function messageData(messageId: string): object | undefined {
  // Read when the event is sent, so an edited text goes out as it is by then.
  const message = get<{
    id: string;
    threadId: string | null;
    kind: string;
    at: string;
    text: string;
    authorId: string | null;
    conversationId: string;
    title: string;
    fileIds: string;
    extras: string;
  }>(
    sql`select messages.id, parentId as threadId, messages.kind, at, text, authorId, conversationId, name as title, fileIds,
          extras
        from messages join conversations on conversations.id = conversationId
        where messages.id = ${messageId} and deletedAt is null`,
  );
  if (!message) return undefined;
  // `words` keeps what goes out unchanged: id, threadId, kind, at and text. The other columns are
  // ids or JSON that are turned into something readable first.
  const { authorId, conversationId, title, fileIds, extras, ...words } = message;
  // `app` is told as null when a person wrote the message, while `email` is left out altogether
  // unless there is one.
  const { app = null, email } = JSON.parse(extras) as MessageExtras;
  // `fileIds` is a JSON list in a text column. Of each file found, only id, name and size are
  // passed on.
  const files = fileInfos(JSON.parse(fileIds) as string[]);
  return {
    message: {
      ...words,
      conversation: { id: conversationId, title },
      author: personOf(authorId),
      app,
      ...(email && { email }),
      files: [...files.values()].map(({ id, name, size }) => ({ id, name, size })),
    },
  };
}

/** Nothing of a ticket whose mailbox is open only to chosen people, whoever they are. */
export function ticketData(
  ticketId: string,
  { kind, detail }: TicketHappening,
  actorId: string | null,
): object | undefined {
  // The left joins keep a ticket that has no category or no mailbox; with plain joins its events
  // would be dropped without a word. Unlike a message, a deleted ticket is still read, since apps
  // also hear that it was deleted or restored.
  const ticket = get<{
    id: string;
    number: number;
    subject: string;
    status: string;
    priority: string;
    category: string | null;
    assigneeId: string | null;
    customerName: string | null;
    customerEmail: string | null;
    clientId: string | null;
    clientName: string | null;
    mailboxId: string | null;
    mailbox: string | null;
    createdAt: string;
    lastMessageAt: string;
    deletedAt: string | null;
  }>(
    sql`select tickets.id, number, subject, tickets.status, priority, categories.name as category, assigneeId, customerName,
          customerEmail, clientId, clientName, mailboxId, address as mailbox, tickets.createdAt, lastMessageAt, deletedAt
        from tickets left join categories on categories.id = categoryId left join mailboxes on mailboxes.id = mailboxId
        where tickets.id = ${ticketId}`,
  );
  // Asked at sending time, so closing a mailbox to others also stops events that were already
  // waiting for their next try.
  if (!ticket || chosenPeople(ticket.mailboxId)) return undefined;
  // `mailboxId` was needed only for the check above and is taken out here so that it does not end
  // up in `facts`. `deletedAt` goes out as a plain yes or no.
  const {
    assigneeId,
    customerName,
    customerEmail,
    clientId,
    clientName,
    mailboxId: _,
    deletedAt,
    ...facts
  } = ticket;
  // The customer hangs on the address: with a name but no email, `customer` is null. `change` is
  // flat, with the fields of `detail` next to `kind`. The ticket shows its state at sending, while
  // `change` tells what happened at the time, so after two quick changes the first event can
  // already carry the later status.
  return {
    ticket: {
      ...facts,
      assignee: personOf(assigneeId),
      customer: customerEmail === null ? null : { name: customerName, email: customerEmail },
      client: clientId === null ? null : { id: clientId, name: clientName },
      deleted: deletedAt !== null,
      url: `${settings.url}/app/tickets/${ticketId}`,
    },
    change: { kind, ...detail },
    by: personOf(actorId),
  };
}

/**
 * Gives undefined when `decidedRequest` finds nothing, and then nothing is sent.
 */
export function approvalData(approvalId: string): object | undefined {
  const request = decidedRequest(approvalId);
  if (!request) return undefined;
  // The two ids are replaced by people with name and email; the other facts go out as they come.
  const { requesterId, decidedById, ...facts } = request;
  return { approval: { ...facts, requester: personOf(requesterId), decidedBy: personOf(decidedById) } };
}
