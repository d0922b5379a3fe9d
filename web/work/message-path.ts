import type { PlacedMessage } from '#shared/records/chat.ts';
import { conversationPath } from '#shared/vocabulary/paths.ts';

/** Where a message is read: in its thread, at its place in the conversation, or under the ticket that is discussed. */
export function messagePath({ id, parentId, conversation }: PlacedMessage): string {
  const path = conversationPath(conversation, parentId ?? undefined);
  return parentId || path.includes('#') ? path : `${path}#msg-${id}`;
}
