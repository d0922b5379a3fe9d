/*
 * Sets up chats for tests in two ways. Conversations and long pasts are written straight to the
 * database, past the routes and their checks of rights, while `say` sends a request as the given
 * person and so meets those checks. `say` makes a new client key for each call unless `more`
 * brings one.
 */
import { randomUUID } from 'node:crypto';
import { now } from '#server/core/clock.ts';
import { type Columns, insert, write } from '#server/core/database.ts';
import type { openTestServer } from '#server/core/testing.ts';
import type { SentMessage } from '#shared/records/chat.ts';
import { addMessage } from './add-message.ts';

/** A channel unless told otherwise. */
export function makeConversation(
  members: readonly { membershipId: string; organizationId: string }[],
  conversation: Columns<'conversations'> = {},
  membership: Columns<'conversationMembers'> = {},
): string {
  const id = randomUUID();
  // The first member decides the organization for everyone; without members it is empty unless
  // `conversation` names one.
  const organizationId = members[0]?.organizationId ?? '';
  write(() => {
    // Given columns are spread last and win, so `{ kind: 'direct' }` replaces the channel.
    insert('conversations', { id, organizationId, kind: 'channel', createdAt: now(), ...conversation });
    for (const { membershipId } of members) {
      const member = { conversationId: id, membershipId, organizationId, joinedAt: now() };
      insert('conversationMembers', { ...member, ...membership });
    }
  });
  return id;
}

export type Asking = ReturnType<ReturnType<typeof openTestServer>['join']>;

/** Posts as pages do. */
export const say = ({ ask }: Asking, conversationId: string, text: string, more: object = {}) =>
  ask<SentMessage>('POST', `/chat/conversations/${conversationId}/messages`, {
    text,
    clientKey: randomUUID(),
    ...more,
  });

/** A past of many messages: "Message 1", "Message 2" and so on. Answers their ids. */
export const talk = (conversationId: string, authorId: string, count: number): string[] =>
  write(() =>
    Array.from({ length: count }, (_, place) =>
      addMessage(conversationId, { authorId, text: `Message ${place + 1}`, at: now() }),
    ),
  );
