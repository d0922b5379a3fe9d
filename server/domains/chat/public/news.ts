/** Tells the open pages of everyone concerned what happened. Each is part of a write. */
import { all, get, sql, whenWritten } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { paced } from '#server/core/paced.ts';
import type { LiveEvent } from '#shared/records/live-events.ts';
import { membersIn } from './access.ts';
import { hearersOf } from './onlookers.ts';

type Told = { id: string; conversationId: string; parentId: string | null };

/** A new message. */
export function tellOfMessage(message: Told): void {
  emit({ membershipIds: hearersOf(message.conversationId) }, eventOf(message));
}

/** Every page that shows a message reads it again at each change, and a hundred people may react at once. */
const CHANGES_APART_MS = 500;
const tellPaced = paced(CHANGES_APART_MS);

/** A message that was there before is different now. */
export function tellOfChange(message: Told): void {
  const audience = { membershipIds: hearersOf(message.conversationId) };
  whenWritten(() => tellPaced(message.id, () => emit(audience, { ...eventOf(message), onlyChanged: true })));
}

function eventOf({ id: messageId, conversationId, parentId }: Told): Extract<LiveEvent, { type: 'message' }> {
  return { type: 'message', conversationId, messageId, ...(parentId && { parentId }) };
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
