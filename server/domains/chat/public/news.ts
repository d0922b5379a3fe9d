/** Tells the open pages of everyone concerned what happened. Each is part of a write. */
import { all, get, sql } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { membersIn } from './access.ts';

/** A new message, or one that changed. */
export function tellOfMessage(message: {
  id: string;
  conversationId: string;
  parentId: string | null;
}): void {
  const { id: messageId, conversationId, parentId } = message;
  emit(
    { membershipIds: membersIn(conversationId) },
    { type: 'message', conversationId, messageId, ...(parentId && { parentId }) },
  );
}

/** What a conversation is called, who is in it, or what can be done there. `leaving`: people who were in it. */
export function tellOfConversation(conversationId: string, leaving: readonly string[] = []): void {
  const open = get<{ organizationId: string }>(
    sql`select organizationId from conversations
        where id = ${conversationId} and kind = 'channel' and not private`,
  );
  // Everyone on the team finds an open channel in their lists.
  const team = open
    ? all<{ id: string }>(
        sql`select id from members where organizationId = ${open.organizationId} and not guest`,
      )
    : [];
  const membershipIds = new Set([...membersIn(conversationId), ...leaving, ...team.map(({ id }) => id)]);
  emit({ membershipIds: [...membershipIds] }, { type: 'conversation', conversationId });
}
