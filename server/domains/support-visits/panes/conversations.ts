/** What is said in team chat, without the words. */
import { all, get, type Sql, sql } from '#server/core/database.ts';
import { ownWords } from '#server/domains/mail/public/shown-text.ts';
import { memberName } from '#server/domains/people/public/members.ts';
import type { VisitConversation, VisitMessage, VisitPage } from '#shared/records/support-visits.ts';
import { cutPage, PAGE, PAGE_AND_MORE } from './find.ts';
import { firstNameOrNull, withoutAddresses } from './harmless.ts';

/** Who is, or ever was, in a conversation. Others were only given it to read. */
const everJoined = sql`from conversationMembers as theirs
    where theirs.conversationId = conversations.id and not theirs.handedOver`;

/** A condition on the table `conversations`: without notes to self and what the team says about tickets. */
export const listedConversations = (organizationId: string): Sql =>
  sql`conversations.organizationId = ${organizationId} and ${areListed}`;

export const areListed = sql`case conversations.kind when 'channel' then true when 'ticket' then false
    else conversations.lastSeq > 0 and (select count(*) ${everJoined}) > 1 end`;

type Row = Omit<VisitConversation, 'archived'> & { archived: number; lastMessageAt: string };

/** `which`: a condition on the table, which may end with an order. */
const rowsWhere = (which: Sql): Row[] =>
  all(
    sql`select id, kind, lastSeq as messages, archived, lastMessageAt,
          (select count(*) ${everJoined} and membershipId in (select id from members)) as members,
          -- A private channel's name is known to its members alone.
          case when kind <> 'channel' then (select group_concat(${memberName(sql`theirs.membershipId`)}, ', ') ${everJoined})
            when not private then name end as name
        from conversations where ${which}`,
  );

/** Channels by name, then the others by their newest message. A company of a hundred has thousands of those. */
export function conversationsOf(organizationId: string, before?: string): VisitPage<VisitConversation> {
  const listed = listedConversations(organizationId);
  const channels = before ? [] : rowsWhere(sql`${listed} and kind = 'channel' order by conversations.name`);
  const latest = sql`select id from conversations
      where ${listed} and kind <> 'channel' and lastMessageAt < ${before ?? '9'}
      order by lastMessageAt desc limit ${PAGE_AND_MORE}`;
  const others = rowsWhere(sql`id in (${latest}) order by lastMessageAt desc, id`);
  const { page, next } = cutPage(others, ({ lastMessageAt }) => lastMessageAt);
  const data = [...channels, ...page].map(({ id, kind, name, members, messages, archived }) => ({
    id,
    kind,
    name: name === null ? null : withoutAddresses(name),
    members,
    messages,
    archived: archived === 1,
  }));
  return { data, next };
}

type MessageRow = {
  id: string;
  seq: number;
  at: string;
  author: string | null;
  editedAt: string | null;
  deletedAt: string | null;
  files: number;
  replies: number;
};

/**
 * The latest first, from `before` on. `shown`: the ids of what the team shows. All of that comes with the first page, however
 * long ago it was said, and whether or not in a thread.
 */
export function messagesOf(
  conversationId: string,
  shown: Sql,
  before?: number,
): VisitPage<VisitMessage, number> {
  const columns = sql`id, seq, at, ${memberName(sql`authorId`)} as author, editedAt, deletedAt,
      json_array_length(fileIds) as files, replyCount as replies`;
  const here = sql`from messages
      where conversationId = ${conversationId} and parentId is null and id not in ${shown}`;
  const page = all<MessageRow>(
    sql`select ${columns} ${here} and seq < ${before ?? Number.MAX_SAFE_INTEGER} order by seq desc limit ${PAGE}`,
  );
  const first = page.at(-1)?.seq ?? 0;
  const hasMore = page.length === PAGE && get(sql`select 1 ${here} and seq < ${first}`) !== undefined;
  // Few are shown, so they are found by their ids and not among all that was said there.
  const shownHere = before
    ? []
    : all<MessageRow & { kind: string; text: string }>(
        sql`select ${columns}, kind, text from messages where id in ${shown} and +conversationId = ${conversationId}`,
      );
  const words = new Map(
    shownHere
      .filter(({ deletedAt }) => deletedAt === null)
      // An e-mail that came to a channel brings along others, too.
      .map(({ id, kind, text }) => [
        id,
        kind === 'email' ? ownWords({ text, html: null }, text.length) : text,
      ]),
  );
  const messages = [...page, ...shownHere].toSorted((a, b) => b.seq - a.seq);
  return {
    data: messages.map(({ id, at, author, editedAt, deletedAt, files, replies }) => ({
      id,
      authorFirstName: firstNameOrNull(author),
      at,
      edited: editedAt !== null,
      deleted: deletedAt !== null,
      hidden: !words.has(id),
      files,
      text: words.get(id) ?? null,
      replies,
    })),
    next: hasMore ? first : null,
  };
}
