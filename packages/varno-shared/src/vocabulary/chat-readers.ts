import type { Conversation } from '../records/chat.ts';

/** Whether a colleague, who is no guest, can read a conversation. */
export const canRead = (
  membershipId: string,
  { kind, private: isPrivate, members }: Pick<Conversation, 'kind' | 'private' | 'members'>,
): boolean =>
  (kind === 'channel' && !isPrivate) || members.some((member) => member.membershipId === membershipId);
