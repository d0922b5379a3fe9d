/** What is said in a conversation. */
import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { all, get, insert, run, sql, write } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { forbidden, notFound, Refusal } from '#server/core/refusal.ts';
import { namedMembers } from '#server/domains/people/members.ts';
import type { ChatMessage, Conversation, SentMessage } from '#shared/records/chat.ts';
import type { PushPreview } from '#shared/records/live-events.ts';
import type { NewMessage } from '#shared/rules/chat.ts';
import { conversationOf } from './conversations.ts';

/**
 * A row of `messages` with its author's name and reply figures joined on. Flags come as 0 or 1, so
 * `messageOf` compares them with 1. `name` and `guest` say something only when `authorId` is set.
 */
type Row = {
  id: string;
  conversationId: string;
  seq: number;
  parentId: string | null;
  kind: ChatMessage['kind'];
  at: string;
  text: string;
  urgent: number;
  editedAt: string | null;
  deletedAt: string | null;
  pinnedAt: string | null;
  authorId: string | null;
  name: string;
  guest: number;
  replyCount: number;
  lastReplyAt: string | null;
};

/**
 * Runs as one write: the search for an earlier copy, the checks, the new number and the inserts
 * belong together. The answer is read back from the database by `asSent`.
 */
export function postMessage(member: Member, conversationId: string, message: NewMessage): SentMessage {
  return write(() => {
    const conversation = conversationOf(member, conversationId);
    // A client that repeats a request with the same `clientKey` gets the stored message back, with
    // no second row, number or event. This comes before the check of `can.post`, so a repeat still
    // succeeds if the channel was archived in between.
    const earlier = get<{ id: string }>(
      sql`select id from messages where conversationId = ${conversationId}
          and authorId = ${member.membershipId} and clientKey = ${message.clientKey}`,
    );
    if (earlier) return asSent(earlier.id, conversation);
    if (!conversation.can.post) {
      throw forbidden(
        conversation.archived ? 'This channel is archived.' : 'You cannot write in this conversation.',
      );
    }
    // Content and thread are checked before `nextSeq`, so a refused message takes no number.
    const { text, mentions, parentId, urgent } = plainText(message);
    if (parentId) checkThread(conversationId, parentId);

    const id = randomUUID();
    const at = now();
    const seq = nextSeq(conversationId, at);
    const { organizationId, membershipId: authorId } = member;
    const { clientKey } = message;
    insert('messages', {
      id,
      conversationId,
      organizationId,
      seq,
      at,
      authorId,
      parentId,
      text,
      urgent: urgent ?? false,
      clientKey,
    });
    // The name is kept with the mention, and `messageOf` reads it from there, not from `users`.
    for (const { membershipId, name } of mentionedPeople(member, conversation, mentions)) {
      insert('mentions', { messageId: id, membershipId, organizationId, name });
    }
    // The event carries ids but no text. `parentId` is left out entirely for a message outside a
    // thread.
    const event = { type: 'message', conversationId, messageId: id, ...(parentId && { parentId }) } as const;
    emit({ membershipIds: conversation.members.map(({ membershipId }) => membershipId) }, event);
    return asSent(id, conversation);
  });
}

/** Remembers how far the person has read. A mark never goes back, nor past the newest message. */
export function markRead(member: Member, conversationId: string, seq: number): void {
  conversationOf(member, conversationId);
  write(() => {
    // With `lastSeq` 12 and a mark at 9, a `seq` of 20 is cut to 12 and the mark moves there. A
    // late request with 10 then matches no row, as 12 is not below 10, and nothing is emitted.
    const moved = run(
      sql`update conversationMembers set lastReadSeq = min(${seq}, lastSeq) from conversations
          where id = conversationId and conversationId = ${conversationId}
            and membershipId = ${member.membershipId} and lastReadSeq < min(${seq}, lastSeq)`,
    );
    // The person's other pages and devices count less unread too.
    if (moved) emit({ membershipIds: [member.membershipId] }, { type: 'sidebar' });
  });
}

/** What a notification shows of a message: its own text waits on the server until the reader asks for it. */
export function pushPreview(member: Member, messageId: string): PushPreview {
  // The message comes first because it tells which conversation to look up for this member. Where
  // it has no author, the conversation's title stands in for the sender's name.
  const { conversationId, author, text, deleted } = messageOf(messageId);
  const { title, kind } = conversationOf(member, conversationId);
  if (deleted) throw notFound('This message is not here any more.');
  return { senderName: author?.name ?? title, body: text, group: kind !== 'direct', conversation: { title } };
}

/** Files, cards and quotes are refused until they can be kept: taking only the words would lose the rest. */
function plainText(message: NewMessage) {
  // An empty `fileIds`, and an empty or absent `linkIds`, count as nothing extra. A message
  // without an `access` field is refused as well.
  const more =
    !('access' in message) ||
    message.fileIds.length > 0 ||
    message.linkIds?.length ||
    message.gif ||
    message.quoteId ||
    message.crmCard;
  if (more) throw new Refusal(422, 'invalid', 'Only text can be sent here so far.');
  return message;
}

function checkThread(conversationId: string, parentId: string): void {
  // The parent must itself start a thread in this same conversation. An answer to an answer is
  // therefore refused, and threads stay one level deep.
  const first = get(
    sql`select id from messages where id = ${parentId} and conversationId = ${conversationId} and parentId is null`,
  );
  if (!first) throw notFound('This thread is not here any more.');
}

/** Gives the next message its place. */
function nextSeq(conversationId: string, at: string): number {
  // Raising the counter and reading it happen in one statement, so two messages cannot get the
  // same number: a `lastSeq` of 7 becomes 8, and 8 is returned. No row means that there is no such
  // conversation.
  const row = get<{ lastSeq: number }>(
    sql`update conversations set lastSeq = lastSeq + 1, lastMessageAt = ${at}
        where id = ${conversationId} returning lastSeq`,
  );
  if (!row) throw notFound();
  return row.lastSeq;
}

/** Guests can tag those who are in the conversation; they know nobody else. */
function mentionedPeople(member: Member, conversation: Conversation, membershipIds: readonly string[]) {
  // Somebody tagged twice is looked up once. For a guest, people outside the conversation are
  // dropped silently, not refused.
  const people = namedMembers(member.organizationId, [...new Set(membershipIds)]);
  return member.guest ? people.filter(({ membershipId }) => isIn(conversation, membershipId)) : people;
}

const isIn = ({ members }: Conversation, id: string) =>
  members.some(({ membershipId }) => membershipId === id);

/**
 * Used for new and repeated messages alike, so both get the same answer. If Ann tags Ben and Cleo
 * where only Ann and Ben are members, `notInConversation` is `['Cleo']`.
 */
function asSent(id: string, conversation: Conversation): SentMessage {
  const message = messageOf(id);
  const outside = message.mentions.filter(({ membershipId }) => !isIn(conversation, membershipId));
  return { ...message, notInConversation: outside.map(({ name }) => name), accessGiven: [] };
}

/**
 * Checks no access itself: callers go through `conversationOf` for that.
 */
function messageOf(id: string): ChatMessage {
  // The left joins keep messages that have no author. Without replies, `replyCount` is 0 and
  // `lastReplyAt` is null.
  const row = get<Row>(
    sql`select messages.*, displayName as name, coalesce(guest, 0) as guest,
          (select count(*) from messages as replies where replies.parentId = messages.id) as replyCount,
          (select max(at) from messages as replies where replies.parentId = messages.id) as lastReplyAt
        from messages left join memberships on memberships.id = authorId left join users on users.id = userId
        where messages.id = ${id}`,
  );
  if (!row) throw notFound('This message is not here any more.');
  const { conversationId, seq, parentId, kind, at, text, replyCount, lastReplyAt } = row;
  const author = row.authorId && {
    membershipId: row.authorId,
    name: row.name,
    guest: row.guest === 1,
    developer: false,
  };
  return {
    id,
    conversationId,
    seq,
    parentId,
    kind,
    at,
    author: author || null,
    text,
    mentions: all(sql`select membershipId, name from mentions where messageId = ${id}`),
    edited: row.editedAt !== null,
    deleted: row.deletedAt !== null,
    pinned: row.pinnedAt !== null,
    urgent: row.urgent === 1,
    replyCount,
    lastReplyAt,
  };
}
