/** Who is typing where, as the others of a conversation see it. */
import { useMemo } from 'react';
import type { LiveEvent } from '#shared/records/live-events.ts';
import { createStore, useStore } from '../store.ts';
import { postTyping } from './queries.ts';

export const typingExpiryMs = 6000;
const SEND_GAP_MS = 3000;

/** For each thread, by membership id, when the mark of who types there runs out. */
type Marks = ReadonlyMap<string, ReadonlyMap<string, number>>;

const marks = createStore<Marks>(new Map());
const threadKey = (conversationId: string, threadId = '') => `${conversationId}|${threadId}`;

export const typingRegistry = {
  get: marks.get,
  subscribe: marks.subscribe,
  add: ({ conversationId, parentId, membershipId }: Extract<LiveEvent, { type: 'typing' }>): void => {
    const key = threadKey(conversationId, parentId);
    const thread = new Map(marks.get().get(key)).set(membershipId, Date.now() + typingExpiryMs);
    marks.set((old) => new Map(old).set(key, thread));
    setTimeout(dropExpired, typingExpiryMs + 50);
  },
  /** A message came: whoever typed has sent it. */
  clearFor: (conversationId: string): void => {
    const left = [...marks.get()].filter(([key]) => !key.startsWith(threadKey(conversationId)));
    if (left.length < marks.get().size) marks.set(new Map(left));
  },
  /** Membership ids, in the order in which they began. */
  who: (conversationId: string, threadId?: string): string[] => {
    const thread = marks.get().get(threadKey(conversationId, threadId)) ?? [];
    return [...thread].filter(([, expiry]) => expiry > Date.now()).map(([membershipId]) => membershipId);
  },
};

export function useTypingWho(conversationId: string, threadId?: string): string[] {
  useStore(marks);
  return typingRegistry.who(conversationId, threadId);
}

/** Tells the others that one is typing. Call it with the text of the box at every change. */
export function useTypingSender(conversationId: string, threadId?: string): (text: string) => void {
  return useMemo(() => {
    let lastSent = Number.NEGATIVE_INFINITY;
    return (text) => {
      if (text.trim() === '' || Date.now() - lastSent < SEND_GAP_MS) return;
      lastSent = Date.now();
      postTyping(conversationId, threadId).catch(() => {});
    };
  }, [conversationId, threadId]);
}

function dropExpired(): void {
  const left = [...marks.get()].map(([key, thread]) => {
    return [key, new Map([...thread].filter(([, expiry]) => expiry > Date.now()))] as const;
  });
  marks.set(new Map(left.filter(([, thread]) => thread.size > 0)));
}
