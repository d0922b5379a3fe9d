/**
 * Answers to customers. E-mails wait first, so that they can be undone or go at a chosen time; chats and the maker's
 * other apps get theirs at once.
 */
import type { Member } from '#server/core/accounts.ts';
import { fromAreas } from '#server/core/areas.ts';
import { fromNow, now } from '#server/core/clock.ts';
import { get, sql } from '#server/core/database.ts';
import { Refusal } from '#server/core/refusal.ts';
import { needFiles } from '#server/domains/files/public/access.ts';
import { fileInfos } from '#server/domains/files/public/records.ts';
import { signatureFor } from '#server/domains/mail/public/signatures.ts';
import { settingsOf } from '#server/domains/settings/public/vavado-settings.ts';
import type { Reply } from '#shared/rules/tickets.ts';
import { MAX_EMAIL_FILES_BYTES } from '#shared/vocabulary/files.ts';
import type { TicketStatus } from '#shared/vocabulary/tickets.ts';
import { attachmentsFrom } from '../messages/attachments.ts';
import { addMessage, seenRow } from '../messages/messages.ts';
import { sendingTime } from '../public/sending-time.ts';
import { finishDraft } from './drafts.ts';
import { holdReply } from './holds.ts';
import { replyAddresses } from './reply-addresses.ts';
import { replyHasGone } from './reply-effects.ts';

/**
 * One row of the query in `needAnswerable`: the ticket's own columns and, from its mailbox, only
 * the time of removal.
 */
type AnsweredTicket = {
  id: string;
  organizationId: string;
  status: TicketStatus;
  internal: number;
  deletedAt: string | null;
  mailboxId: string | null;
  mailboxRemovedAt: string | null;
  customerName: string | null;
  customerEmail: string | null;
  liveChat: number;
  product: string | null;
};

/**
 * `kind` and `insteadOf` play no part from here on. The fields below do not come from the shared
 * rule but from callers on the server.
 */
type NewReply = Omit<Reply, 'kind' | 'insteadOf'> & {
  /** The saved draft that it was. */
  draftId?: string;
  /** Where the ticket stands has nothing to do with it. */
  keepsStatus?: boolean;
  /**
   * Only `holdEmail` reads these, and it hands them to the hold unchanged.
   */
  bcc?: readonly string[];
};

/** Part of a write. What a person sends comes through `sendOnce`. */
export function sendReply(member: Member, ticketId: string, reply: NewReply): void {
  const { fileIds = [] } = reply;
  // The ticket is looked at before the files, and both before anything is stored.
  const ticket = needAnswerable(ticketId);
  needFiles(member, fileIds);
  // A live chat or a product needs no mailbox, so this choice comes before the checks that only
  // e-mail has.
  if (ticket.liveChat || ticket.product) answerAtOnce(member, ticket, reply);
  else holdEmail(member, ticket, reply);
}

/** Refuses where there is no customer to write to. */
export function needAnswerable(ticketId: string): AnsweredTicket {
  // The left join keeps a ticket without a mailbox, so `holdEmail` can refuse it in its own words
  // and a chat can still be answered.
  const ticket = get<AnsweredTicket>(
    sql`select tickets.*, removedAt as mailboxRemovedAt
        from tickets left join mailboxes on mailboxes.id = mailboxId where tickets.id = ${ticketId}`,
  );
  // A ticket that does not exist and one that was deleted get the same words.
  if (!ticket || ticket.deletedAt) throw refused('This ticket was deleted. Restore it to answer.');
  if (ticket.internal) throw refused('An internal ticket has no customer to answer.');
  if (ticket.status === 'spam') {
    throw refused('This ticket is marked as spam, so there is no one to reply to.');
  }
  // Every other status passes, so a ticket that waits or is done can be answered too. The mailbox
  // is not judged here.
  return ticket;
}

function answerAtOnce({ membershipId }: Member, ticket: AnsweredTicket, reply: NewReply): void {
  const { text, then = 'waiting', fileIds = [], clientKey, draftId, newestMessageId } = reply;
  // Refused before `addMessage`, so that no message is kept whose files the app could not show.
  if (ticket.product && fileIds.length > 0) throw refused('This app takes no files.', 'fileIds');
  // One moment serves both the message and the change of status. `replyHasGone` compares it with
  // the time at which somebody last chose a status.
  const at = now();
  const messageId = addMessage(ticket.id, {
    kind: 'out',
    via: ticket.product ? 'app' : 'chat',
    at,
    text,
    authorId: membershipId,
    clientKey,
    attachments: attachmentsFrom(fileIds),
  });
  // Comes after `addMessage`, because the listeners get the id of the stored message.
  if (ticket.product) for (const [, tell] of fromAreas('answeredInProduct')) tell(ticket.id, messageId);
  // `seenRow` marks how far the writer had read. If the customer wrote after that, `replyHasGone`
  // leaves the status alone, so an unread message is not put away.
  const seen = { seenRow: seenRow(ticket.id, newestMessageId), keepsStatus: 0 };
  replyHasGone(ticket.id, { authorId: membershipId, then, at, ...seen });
  if (draftId) finishDraft(draftId, 'sent', { actorId: membershipId });
}

function holdEmail(member: Member, ticket: AnsweredTicket, reply: NewReply): void {
  const { text, then = 'waiting', fileIds = [], sendAt, draftId, clientKey, keepsStatus } = reply;
  const { id: ticketId, organizationId, mailboxId } = ticket;
  // Either no mailbox was ever set or it was removed since. Both end here, before a hold is made
  // that could not be sent.
  if (!mailboxId || ticket.mailboxRemovedAt) {
    throw refused('The mailbox of this ticket is not connected any more, so nothing can be sent from it.');
  }
  // The sum starts at 0, so a reply without files passes. A total of exactly the limit passes as
  // well, as only more than that is refused.
  const size = [...fileInfos(fileIds).values()].reduce((sum, file) => sum + file.size, 0);
  if (size > MAX_EMAIL_FILES_BYTES) {
    throw refused('Files on one email can be up to 200 MB together. Remove some to send.', 'fileIds');
  }
  const { replyHoldSeconds } = settingsOf(organizationId);
  // The hold gets the words of the signature, as text and as HTML, and not just whose it is.
  const signature = signatureFor(mailboxId, member.membershipId);
  // Without `sendAt` the e-mail is due after the organization's undo time: 10 seconds become 10 *
  // 1000 = 10,000 ms from now. With it, `sendingTime` has the say, and `scheduled` tells the two
  // kinds apart later.
  holdReply({
    ticketId,
    organizationId,
    ...recipientsOf(ticket, reply),
    text,
    signature: signature.text,
    signatureHtml: signature.html,
    bcc: reply.bcc,
    fileIds,
    then,
    authorId: member.membershipId,
    draftId,
    clientKey,
    keepsStatus,
    newestMessageId: reply.newestMessageId,
    scheduled: sendAt !== undefined,
    sendAt: sendAt === undefined ? fromNow(replyHoldSeconds * 1000) : sendingTime(sendAt),
  });
}

/** Those on the ticket's e-mails can be written to; copies go to anyone. Nobody gets it twice. */
function recipientsOf(
  ticket: AnsweredTicket,
  { to: chosen, cc = [] }: NewReply,
): { to: string; cc: string[] } {
  const { customerName: name, customerEmail } = ticket;
  const customer = { name, email: customerEmail };
  const { replyTo, replyPeople } = replyAddresses(ticket.id, ticket.organizationId, customer);
  // `replyPeople` leaves out the organization's own and no-reply addresses. The customer's is
  // added again, so that it stays allowed even where that filter dropped it.
  const known = [...replyPeople, customerEmail?.toLowerCase()];
  // The writer's choice comes first, then whoever wrote last, then the customer on the ticket.
  const to = chosen ?? replyTo?.email ?? customerEmail?.toLowerCase();
  if (!to) throw refused('This ticket has no address to answer to.', 'to');
  if (!known.includes(to))
    throw refused(`${to} is not on the emails of this ticket. Add it as a copy.`, 'to');
  // The key is lower-case and the value keeps the spelling. `Mia` and `mia` at one domain become
  // one copy, written like the last of them.
  const copies = new Map(cc.map((address) => [address.toLowerCase(), address]));
  // `to` is in lower case here, as the known addresses are, so it matches the keys and the main
  // recipient gets no copy.
  copies.delete(to);
  return { to, cc: [...copies.values()] };
}

/**
 * With `field`, the refusal names the part of the form that it is about; without it, that list is
 * empty.
 */
const refused = (message: string, field?: string) =>
  new Refusal(422, 'invalid', message, field ? [field] : []);
