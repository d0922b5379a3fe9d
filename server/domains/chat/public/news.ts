/** Tells the open pages of everyone concerned what happened. Each is part of a write. */
import { all, get, sql, whenWritten } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { paced } from '#server/core/paced.ts';
import type { LiveEvent } from '#shared/records/live-events.ts';
import { membersIn } from './access.ts';
import { hearersOf } from './onlookers.ts';

/** The message that it is about. */
export type Told = { id: string; conversationId: string; parentId: string | null };

/** A new message. */
export function tellOfMessage(message: Told): void {
  emit({ membershipIds: hearersOf(message.conversationId) }, eventOf(message));
}

/** Every page that shows a message reads it again at each change, and a hundred people may react at once. */
const CHANGES_APART_MS = 500;
const tellPaced = paced(CHANGES_APART_MS);

/**
 * A message that was there before is different now. `waiting`: people who wait for just that, such as the players of a game,
 * hear of each change at once.
 */
export function tellOfChange(message: Told, waiting: readonly string[] = []): void {
  const tell = (membershipIds: readonly string[]) =>
    emit({ membershipIds }, { ...eventOf(message), onlyChanged: true });
  if (waiting.length > 0) tell(waiting);
  const others = hearersOf(message.conversationId).filter((id) => !waiting.includes(id));
  whenWritten(() => tellPaced(message.id, () => tell(others)));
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
