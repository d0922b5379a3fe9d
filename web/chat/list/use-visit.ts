import { useCallback, useMemo, useState } from 'react';
import type { Conversation } from '#shared/records/chat.ts';
import { hasNews, lastRead } from '../data/mark-read.ts';

/** What is new to the reader while they are here, wherever in the conversation they go meanwhile. */
export type Visit = {
  /** How far they had read when they came; 0 when they are new here. */
  readSeq: number;
  setReadSeq: (seq: number) => void;
  /** There was something that they had not read, though it may not be loaded yet. */
  hadNews: boolean;
  /** They have been at the first new message. */
  wasAtFirst: boolean;
  noteFirst: () => void;
};

export function useVisit(conversation: Conversation, inThread: boolean): Visit {
  const [readSeq, setReadSeq] = useState(() => (inThread ? 0 : lastRead(conversation)));
  const [hadNews] = useState(() => !inThread && hasNews(conversation));
  const [wasAtFirst, setWasAtFirst] = useState(false);
  const noteFirst = useCallback(() => setWasAtFirst(true), []);
  return useMemo(
    () => ({ readSeq, setReadSeq, hadNews, wasAtFirst, noteFirst }),
    [readSeq, hadNews, wasAtFirst, noteFirst],
  );
}
