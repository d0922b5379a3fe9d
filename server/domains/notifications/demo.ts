/** What the demo company's people were told within the last day, as their conversations and tickets have it. */
import { run, sql } from '#server/core/database.ts';
import { minutesAgo } from '#server/core/demo.ts';

export function writeDemoNews(): void {
  const yesterday = minutesAgo(24 * 60);
  // With lastReadSeq at 12, a mention in message 12 is inserted as read and one in 13 as unread.
  // The inner join leaves out whoever is mentioned but has no place in the conversation.
  run(
    sql`insert into notifications (id, membershipId, organizationId, kind, at, readAt, actorId, messageId)
        select messages.id, mentions.membershipId, messages.organizationId, 'mention', at, iif(seq > lastReadSeq, null, at),
          authorId, messages.id
        from mentions join messages on messages.id = messageId join conversationMembers as place
          on place.conversationId = messages.conversationId and place.membershipId = mentions.membershipId
        where at > ${yesterday} and authorId is not mentions.membershipId`,
  );
  // These are inserted as read, since readAt gets the value of at. The `is not` keeps events
  // without an actor, which `<>` would drop.
  run(
    sql`insert into notifications (id, membershipId, organizationId, kind, at, readAt, actorId, ticketId)
        select id, givenToId, organizationId, 'assigned', at, at, actorId, ticketId from ticketEvents
        where kind = 'assigned' and at > ${yesterday} and actorId is not givenToId`,
  );
}
