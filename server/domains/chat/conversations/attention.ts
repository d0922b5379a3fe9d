/** How far people have read, and what they want to hear of. */
import type { Member } from '#server/core/accounts.ts';
import { fromAreas } from '#server/core/areas.ts';
import { now } from '#server/core/clock.ts';
import { get, run, sql, update, write, writeLightly } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { forbidden } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import type { ReadMark } from '#shared/records/chat.ts';
import { readMarkRule } from '#shared/rules/chat.ts';
import { notifyForAllRule, notifyLevelRule } from '#shared/rules/conversations.ts';
import { readableConversation } from '../public/access.ts';
import { tellOfConversation } from '../public/news.ts';
import { conversationWith } from './conversations.ts';

export const attentionRoutes = [
  route(
    'POST',
    '/chat/conversations/:conversation/read',
    { can: 'chat.use', guests: true, sees: { conversation: readableConversation }, body: readMarkRule },
    ({ member, conversation, body }) => {
      // Answers the mark as it stands afterwards, which may not be the number sent: lower when
      // that was past the newest message, higher when the person had read further already.
      return writeLightly(() => {
        markRead(member, conversation.id, body.seq);
        return get<ReadMark>(
          sql`select lastReadSeq from conversationMembers where ${placeOf(member, conversation.id)}`,
        );
      });
    },
  ),
  route(
    'PUT',
    '/chat/conversations/:conversation/notify',
    { can: 'chat.use', guests: true, sees: { conversation: readableConversation }, body: notifyLevelRule },
    ({ member, conversation, body }) => {
      // Checked before anything is written, and it holds for managers too: they change the level
      // through the rule for everyone below.
      if (conversation.notifyLocked) {
        throw forbidden('This channel’s notifications are set for everyone by its manager.');
      }
      write(() => {
        // Has to come before the update, which changes an existing row. A reader of a ticket's
        // discussion may have none yet, and their choice would be lost without an error.
        rememberReader(member, conversation.id);
        run(
          sql`update conversationMembers set notify = ${body.notify} where ${placeOf(member, conversation.id)}`,
        );
        // The level is the person's own affair, so the event goes to them and not to the other
        // members.
        emit(
          { membershipIds: [member.membershipId] },
          { type: 'conversation', conversationId: conversation.id },
        );
      });
    },
  ),
  route(
    'PUT',
    '/chat/conversations/:conversation/notify-rule',
    { can: 'chat.use', sees: { conversation: conversationWith('manage') }, body: notifyForAllRule },
    ({ conversation, body: { level, locked } }) =>
      write(() => {
        // A lock needs a level to hold people to: { level: null, locked: true } is stored as no
        // level and no lock.
        const rule = { notifyLevel: level, notifyLocked: level !== null && locked };
        update('conversations', rule, sql`id = ${conversation.id}`);
        // A new rule overwrites what each member had chosen, even when it is not locked. Taking
        // the rule away leaves everyone at the level they have then.
        if (level) {
          run(
            sql`update conversationMembers set notify = ${level} where conversationId = ${conversation.id}`,
          );
        }
        tellOfConversation(conversation.id);
      }),
  ),
];

const placeOf = ({ membershipId }: Member, conversationId: string) =>
  sql`conversationId = ${conversationId} and membershipId = ${membershipId}`;

/** A mark never goes back, nor past the newest message. */
function markRead(member: Member, conversationId: string, seq: number): void {
  // Makes the row that the update below moves, where the conversation is a ticket's discussion.
  rememberReader(member, conversationId);
  // With the newest message at 12 and the mark at 5, a seq of 10,000 moves the mark to 12 and a
  // seq of 3 leaves it at 5. The last condition keeps a repeated call from touching the row, so
  // that it sends no event either.
  const moved = run(
    sql`update conversationMembers set lastReadSeq = min(${seq}, lastSeq) from conversations
        where id = conversationId and ${placeOf(member, conversationId)} and lastReadSeq < min(${seq}, lastSeq)`,
  );
  // Runs even when the mark did not move, and passes on seq as it was sent, without the limit at
  // the newest message.
  for (const [, read] of fromAreas('readMessages')) read(member, conversationId, seq);
  // The person's other pages and devices count less unread too.
  if (moved) emit({ membershipIds: [member.membershipId] }, { type: 'sidebar' });
}

/** Nobody joins a ticket's discussion: whoever reads there gets a mark. */
function rememberReader({ membershipId }: Member, conversationId: string): void {
  // For channels and direct conversations the select finds nothing, so reading does not make
  // anyone a member there. A row that exists already is kept with its mark and level.
  run(
    sql`insert into conversationMembers (conversationId, membershipId, organizationId, joinedAt)
        select id, ${membershipId}, organizationId, ${now()} from conversations
        where id = ${conversationId} and kind = 'ticket' on conflict do nothing`,
  );
}
