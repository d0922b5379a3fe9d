/** Whom a new message concerns, and how: a mention comes before a reply in a thread, and that before all else. */
import { all, get, sql } from '#server/core/database.ts';
import type { News } from '#server/core/domain.ts';
import { notify } from '#server/core/notify.ts';
import type { ConversationKind } from '#shared/records/chat.ts';
import type { NotifyLevel } from '#shared/vocabulary/chat.ts';
import { membersIn } from '../public/access.ts';

/**
 * What the caller must know of the message already. `concerns` holds groups of people that the
 * caller found, and `authorId` is undefined when no member wrote it.
 */
type Said = {
  id: string;
  organizationId: string;
  conversationId: string;
  parentId: string | null;
  authorId: string | undefined;
  mentions: readonly { membershipId: string }[];
  urgent: boolean | undefined;
  concerns: News['to'] | undefined;
};

/** Part of the write that adds the message. Whoever muted the conversation only hears of mentions. */
export function tellWhomItConcerns(message: Said): void {
  const { id: messageId, organizationId, conversationId, parentId, authorId: actorId, urgent } = message;
  const conversation = get<{ kind: ConversationKind; ticketId: string | null }>(
    sql`select kind, ticketId from conversations where id = ${conversationId}`,
  );
  // Being in the conversation is the outer limit for the groups worked out below. A mention or an
  // old thread follower who is not in it gets nothing through them.
  const here = new Set(membersIn(conversationId));
  const levels = new Map(
    all<{ id: string; notify: NotifyLevel }>(
      sql`select membershipId as id, notify from conversationMembers where conversationId = ${conversationId}`,
    ).map(({ id, notify: level }) => [id, level]),
  );
  // Someone who is in the conversation but has no row with a level counts as wanting to hear,
  // since only `muted` shuts them out.
  const wantsToHear = (id: string) => here.has(id) && levels.get(id) !== 'muted';
  // This filters by presence and not by `wantsToHear`, which is how a mention gets through to
  // somebody who muted the conversation.
  const mention = message.mentions.map(({ membershipId }) => membershipId).filter((id) => here.has(id));
  const followers = parentId ? followersOf(parentId) : [];
  const followsThread = new Set(followers.filter(({ following }) => following).map(({ id }) => id));
  // Having left a thread takes a row that says so. Somebody without a row neither follows nor has
  // left, and therefore stays among `others`.
  const leftThread = new Set(followers.filter(({ following }) => !following).map(({ id }) => id));
  const others = [...here].filter((id) => wantsToHear(id) && !leftThread.has(id));

  // The groups may overlap, and the author is not taken out here but named as `actorId`. The
  // caller's `concerns` come first, so a group of the same name worked out here replaces theirs.
  // `following` is filled only for a channel message outside a thread: with Ann at `all` and Ben
  // at another level, it holds Ann alone.
  const news: News = {
    organizationId,
    actorId,
    messageId,
    urgent,
    to: {
      ...message.concerns,
      mention,
      thread_reply: [...followsThread].filter(wantsToHear),
      ...(conversation?.ticketId && {
        ticket_discussion: partOf(conversationId, conversation.ticketId).filter((id) => others.includes(id)),
      }),
      ...((conversation?.kind === 'direct' || conversation?.kind === 'group') && { direct: others }),
    },
    following:
      conversation?.kind === 'channel' && !parentId ? others.filter((id) => levels.get(id) === 'all') : [],
  };
  notify(news);
}

/**
 * The numbers 1 and 0 tell those who follow from those who stopped. Both are returned, because the
 * caller needs each group.
 */
const followersOf = (rootId: string) =>
  all<{ id: string; following: number }>(
    sql`select membershipId as id, following from threadFollowers where messageId = ${rootId}`,
  );

/** Who has the ticket, wrote in its discussion or was tagged there. Everyone else who sees it has other work. */
function partOf(conversationId: string, ticketId: string): string[] {
  // The union names a person once, even if they have the ticket and also wrote. The caller still
  // narrows the list to those in the conversation who want to hear.
  const rows = all<{ id: string | null }>(
    sql`select assigneeId as id from tickets where id = ${ticketId}
        union select authorId from messages where conversationId = ${conversationId}
        union select membershipId from mentions join messages on messages.id = messageId
          where conversationId = ${conversationId}`,
  );
  // A ticket without an assignee and a message without an author give null, which is dropped here.
  return rows.flatMap(({ id }) => id ?? []);
}
