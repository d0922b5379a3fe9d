/** Tells the open pages of everyone concerned what happened. Each is part of a write. */
import { all, get, sql, whenWritten } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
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

/** Messages of whose changes pages heard a moment ago, each with what happened since. */
const justChanged = new Map<string, (() => void) | null>();

/** A message that was there before is different now. The first change is told at once, those right after it together. */
export function tellOfChange(message: Told): void {
  const { id } = message;
  const audience = { membershipIds: hearersOf(message.conversationId) };
  const tell = () => emit(audience, { ...eventOf(message), onlyChanged: true });
  const tellNext = () => {
    const next = justChanged.get(id);
    if (!next) {
      justChanged.delete(id);
      return;
    }
    justChanged.set(id, null);
    next();
    setTimeout(tellNext, CHANGES_APART_MS).unref();
  };
  whenWritten(() => {
    const isQuiet = !justChanged.has(id);
    justChanged.set(id, tell);
    if (isQuiet) tellNext();
  });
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
