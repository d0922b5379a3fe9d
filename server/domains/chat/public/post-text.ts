import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { postMessage } from '../messages/posting.ts';

/** What a person says through another part of the app. The same client key is one message. */
export function postText(
  member: Member,
  conversationId: string,
  text: string,
  clientKey: string = randomUUID(),
): void {
  postMessage(member, conversationId, { text, clientKey, mentions: [], fileIds: [], access: [] });
}
