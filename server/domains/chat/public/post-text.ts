import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { conversationFor } from '../conversations/conversations.ts';
import { needToWrite, postMessage } from '../messages/posting.ts';

type Posted = { clientKey: string; insteadOf: string[]; fileIds: string[] };

/** What a person says through another part of the app. The same client key is one message. */
export function postText(
  member: Member,
  conversationId: string,
  text: string,
  { clientKey = randomUUID(), insteadOf = [], fileIds = [] }: Partial<Posted> = {},
): void {
  postMessage(member, conversationId, { text, clientKey, insteadOf, mentions: [], fileIds, access: [] });
}

/** For what has to happen before the message, and cannot be taken back. */
export const needToWriteIn = (member: Member, conversationId: string): void =>
  needToWrite(conversationFor(member, conversationId));
