import { replaceEqualDeep } from '@tanstack/react-query';
import { useState } from 'react';
import type { Conversation } from '#shared/records/chat.ts';

/** What rows need to know of their conversation: nothing that changes with every message. */
export type RowConversation = Omit<Conversation, 'unread' | 'lastReadSeq' | 'lastMessageAt'>;

/** The same object until something changes that rows show: the rest changes with every message. */
export function useRowConversation(conversation: Conversation): RowConversation {
  const { unread: _, lastReadSeq: __, lastMessageAt: ___, ...shown } = conversation;
  const [kept, setKept] = useState<RowConversation>(shown);
  const now = replaceEqualDeep(kept, shown);
  if (now !== kept) setKept(now);
  return now;
}
