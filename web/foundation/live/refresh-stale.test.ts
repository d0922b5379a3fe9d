import { QueryClient, QueryObserver } from '@tanstack/react-query';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { staleKeys } from './live-events.ts';
import { createRefresher } from './refresh-stale.ts';

let queries: QueryClient;
beforeEach(() => {
  vi.useFakeTimers();
  queries = new QueryClient();
});
afterEach(() => {
  queries.clear();
  vi.useRealTimers();
});

/** A query on the screen whose every answer takes a while. */
async function show(key: readonly string[], answerMs: number) {
  const fetch = vi.fn<() => Promise<number>>(async () => {
    await new Promise((resolve) => setTimeout(resolve, answerMs));
    return Date.now();
  });
  const observer = new QueryObserver(queries, { queryKey: key, queryFn: fetch, staleTime: 10_000 });
  observer.subscribe(() => {});
  await vi.advanceTimersByTimeAsync(answerMs);
  fetch.mockClear();
  return { fetch, data: () => observer.getCurrentResult().data ?? 0 };
}

test('hundreds of events read each query once again', async () => {
  const [tickets, one, other] = await Promise.all([
    show(['varno', 'tickets', 'inbox'], 20),
    show(['varno', 'ticket', 't7'], 20),
    show(['varno', 'people'], 20),
  ]);
  const refresh = createRefresher(queries);
  for (let count = 0; count < 300; count += 1) {
    refresh(staleKeys({ type: 'ticket', ticketId: `t${count}` }));
    refresh([['varno', 'tickets']]);
  }
  await vi.advanceTimersByTimeAsync(500);
  expect(tickets.fetch).toHaveBeenCalledOnce();
  expect(one.fetch).toHaveBeenCalledOnce();
  expect(other.fetch).not.toHaveBeenCalled();
});

test('a steady flow of events keeps the screen moving, and one slow query holds up no other', async () => {
  const tickets = await show(['varno', 'tickets'], 200);
  const counts = await show(['varno', 'counts'], 20);
  await show(['varno', 'my-work'], 60_000);
  const refresh = createRefresher(queries);
  const start = Date.now();
  const flow = setInterval(() => refresh(staleKeys({ type: 'ticket', ticketId: 't1' })), 60);
  await vi.advanceTimersByTimeAsync(6000);
  clearInterval(flow);
  expect(tickets.data()).toBeGreaterThan(start + 4000);
  expect(counts.data()).toBeGreaterThan(start + 4000);
});
