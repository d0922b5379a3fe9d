/** Visitors' pages hear of the next message by a request that stays open until there is one. */

type End = () => void;

const waiting = new Map<string, Set<End>>();
let isOver = false;

/** Windows with the same chat. Another one ends the wait of the first, whose page asks again. */
const MOST_WINDOWS = 6;

/** Resolves when something is new in the chat, when the time is over, or when nobody waits for it any more. */
export function untilNews(ticketId: string, ms: number, { signal }: Request): Promise<void> {
  if (isOver || signal.aborted) return Promise.resolve();
  return new Promise((resolve) => {
    const others = waiting.get(ticketId) ?? new Set<End>();
    const end = () => {
      clearTimeout(timer);
      signal.removeEventListener('abort', end);
      others.delete(end);
      if (others.size === 0) waiting.delete(ticketId);
      resolve();
    };
    const timer = setTimeout(end, ms);
    signal.addEventListener('abort', end);
    const [first] = others;
    if (first && others.size >= MOST_WINDOWS) first();
    others.add(end);
    waiting.set(ticketId, others);
  });
}

export function endWaits(ticketId: string): void {
  waiting.get(ticketId)?.forEach((end) => end());
}

/** A server that stops does not wait for them. Returns what ends them all. */
export function allowWaits(): () => void {
  isOver = false;
  return () => {
    isOver = true;
    for (const ticketId of waiting.keys()) endWaits(ticketId);
  };
}
