/** Sibbo's answers to customers. They go the way of every reply, to the address that stands on the card. */
import type { Member } from '#server/core/accounts.ts';
import { sibboAction } from '#server/core/assistant.ts';
import { get, sql } from '#server/core/database.ts';
import { Refusal } from '#server/core/refusal.ts';
import type { ActionResult } from '#shared/records/sibbo.ts';
import { seenRow } from '../messages/messages.ts';
import { visibleTicket } from '../public/access.ts';
import { emailStanding } from '../public/email-standing.ts';
import {
  type AiDraft,
  draftOf,
  draftToSend,
  dropUntouchedDraft,
  putAiDraft,
  saveDraft,
} from '../replies/drafts.ts';
import type { HoldRow } from '../replies/hold-row.ts';
import { undoHold } from '../replies/holds.ts';
import { sendOnce } from '../replies/once.ts';
import { needAnswerable, sendReply } from '../replies/replies.ts';
import { replyAddresses } from '../replies/reply-addresses.ts';

type Seen = {
  /** Up to where Sibbo has read. What came while it was thinking, nobody has. */
  newestMessageId: string | null;
  /** Other words go to the same person, whatever the customer has written since. */
  receiver: Receiver;
  /** The ticket's own draft, which the card proposes to send: when it was changed last. */
  draft: { id: string; updatedAt: string } | null;
};

type Receiver = { toName: string | null; to: string | null };

/** The draft that made way for it. */
type Before = AiDraft | null;

export const replying = sibboAction('ticket.reply', {
  can: 'ticket.work',
  propose: (member, { ticketId, body, then }, { since, earlier }: { since: string; earlier?: Seen }) => {
    const { number, subject } = visibleTicket(ticketId, member);
    const draft = draftOf(ticketId);
    const isIt = earlier ? earlier.draft?.id === draft?.id : draft?.text.trim() === body.trim();
    const own = draft && !draft.noReply && isIt ? { id: draft.id, updatedAt: draft.updatedAt } : null;
    const receiver = receiverOf(member, ticketId);
    const seen = earlier ?? { newestMessageId: newestAt(ticketId, since), receiver, draft: own };
    return {
      card: {
        ticket: { id: ticketId, number, subject },
        ...seen.receiver,
        body,
        then,
        isDraft: own !== null,
      },
      seen,
    };
  },
  carryOut: (member, { id: clientKey, payload: { ticketId, body, then }, card: { to }, seen, since }) => {
    needUnanswered(member, ticketId, { to, seen, since });
    const { newestMessageId, draft } = seen;
    // Nobody sends what Halvo Qimo had written for the same e-mail, too.
    const other = draft ? null : draftOf(ticketId);
    let dropped: Before = null;
    sendOnce(member, ticketId, { clientKey }, () => {
      const reply = { text: body, then, clientKey, newestMessageId, ...(to !== null && { to }) };
      if (draft) sendDraft(member, ticketId, draft, reply);
      else sendReply(member, ticketId, reply);
      if (other) dropped = dropUntouchedDraft(other.id, { actorId: member.membershipId });
    });
    const hold = holdOf(ticketId, clientKey);
    const result: ActionResult = hold ? { sendsAt: hold.sendAt, email: 'waiting' } : { email: 'sent' };
    return { result, ...(hold && { undo: { until: hold.sendAt, before: dropped } }) };
  },
  undo: (member, { id, payload: { ticketId }, seen: { draft } }, dropped: Before) => {
    const hold = holdOf(ticketId, id);
    if (!hold) throw new Refusal(409, 'too_late', 'It’s too late to undo that.');
    undoHold(hold, member);
    if (dropped && !draftOf(ticketId)) putAiDraft(ticketId, dropped, { actorId: member.membershipId });
    return { email: 'taken_back', keptAsDraft: draft !== null };
  },
  standing: ({ id, payload: { ticketId } }) => {
    if (holdOf(ticketId, id)) return { email: 'waiting' };
    return { email: emailStanding(sql`ticketId = ${ticketId} and clientKey = ${id}`) ?? 'taken_back' };
  },
});

/** Refuses what would go to another address than the card says, and second answers. */
export function needUnanswered(
  member: Member,
  ticketId: string,
  card: { to: string | null; seen: Pick<Seen, 'newestMessageId'>; since: string },
): void {
  visibleTicket(ticketId, member);
  // The customer has written from elsewhere since.
  if (receiverOf(member, ticketId).to !== card.to) {
    throw new Refusal(409, 'changed', 'The answer would go to another address now.');
  }
  if (isAnsweredSince(ticketId, card.seen.newestMessageId, card.since)) {
    throw new Refusal(409, 'changed', 'Somebody has answered since.');
  }
}

/** The ticket's newest message at that time. */
const newestAt = (ticketId: string, time: string): string | null =>
  get<{ id: string }>(
    sql`select id from ticketMessages where ticketId = ${ticketId} and at <= ${time} order by rowKey desc limit 1`,
  )?.id ?? null;

/** Also by an e-mail that waits for Undo, or for a time that somebody chose meanwhile: a customer gets one answer. */
const isAnsweredSince = (ticketId: string, newestMessageId: string | null, since: string): boolean =>
  get(
    sql`select 1 from ticketMessages
        where ticketId = ${ticketId} and kind = 'out' and not autoReply
          and rowKey > ${seenRow(ticketId, newestMessageId)}
        union all select 1 from ticketHolds
        where ticketId = ${ticketId} and messageId is null and (not scheduled or at > ${since})`,
  ) !== undefined;

const holdOf = (ticketId: string, clientKey: string) =>
  get<HoldRow>(
    sql`select * from ticketHolds where ticketId = ${ticketId} and clientKey = ${clientKey} and messageId is null`,
  );

/** Who gets the answer. In chats and the maker's other apps nobody has an address. */
function receiverOf({ organizationId }: Member, ticketId: string): Receiver {
  const { customerName: name, customerEmail: email, liveChat, product } = needAnswerable(ticketId);
  if (liveChat || product) return { toName: name, to: null };
  const { replyTo } = replyAddresses(ticketId, organizationId, { name, email });
  const to = replyTo?.email ?? email?.toLowerCase();
  if (!to) throw new Refusal(422, 'invalid', 'This ticket has no address to answer to.');
  return { toName: replyTo ? replyTo.name : name, to };
}

/** Words that the person changed on the card are the draft's from then on, so Undo brings them back. */
function sendDraft(
  member: Member,
  ticketId: string,
  draft: NonNullable<Seen['draft']>,
  reply: { text: string } & Parameters<typeof sendReply>[2],
): void {
  const current = draftOf(ticketId);
  if (current?.id !== draft.id) throw new Refusal(409, 'changed', 'The draft is not there any more.');
  const { id: draftId, text } = draftToSend(ticketId, draft.updatedAt);
  if (text !== reply.text) {
    const { newestMessageId } = reply;
    saveDraft(
      ticketId,
      member.organizationId,
      { text: reply.text, seen: draft.updatedAt, newestMessageId },
      { actorId: member.membershipId },
    );
  }
  sendReply(member, ticketId, { ...reply, draftId });
}
