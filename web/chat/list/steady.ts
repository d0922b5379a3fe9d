/** Keeps what rows are given the same, so that they are drawn anew only when something of theirs changes. */
import { replaceEqualDeep } from '@tanstack/react-query';
import { useCallback, useLayoutEffect, useRef, useState } from 'react';
import type { Conversation } from '#shared/records/chat.ts';
import type { RowConversation } from './message-row.tsx';

/** The same object until something changes that rows show: the rest changes with every message. */
export function useRowConversation(conversation: Conversation): RowConversation {
  const { unread: _, lastReadSeq: __, lastMessageAt: ___, ...shown } = conversation;
  const [kept, setKept] = useState<RowConversation>(shown);
  const now = replaceEqualDeep(kept, shown);
  if (now !== kept) setKept(now);
  return now;
}

/** One function for good, whatever its screen hands over. */
export function useSteady<Given extends unknown[]>(callback: ((...given: Given) => void) | undefined) {
  const newest = useRef(callback);
  useLayoutEffect(() => {
    newest.current = callback;
  });
  const steady = useCallback((...given: Given) => newest.current?.(...given), []);
  return callback && steady;
}
