/*
 * Checks which queries a refresher reads again after live events, how often, and what the screen
 * shows in the end. Queries are put into the real appQueryCache with an observer, fake timers set
 * how long answers take, and createRefresher gets events by hand. Most expectations follow from
 * its timing: 150 ms of gathering for queries that name events, 5000 ms for those that name none,
 * and at most 500 ms of waiting for answers.
 */
import { QueryObserver } from '@tanstack/react-query';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { apiRequest } from '../api.ts';
import { appQueryCache, noteShown, showAnswer } from '../query-cache.ts';
import { createRefresher } from './refresh-stale.ts';
import type { StaleOn } from './stale-on.ts';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  // The tests share one cache and reuse keys such as ['varno', 'ticket'], so an entry left over
  // would pass for data already read.
  appQueryCache.clear();
  vi.useRealTimers();
});

/** A query on the screen whose every answer takes a while. */
async function show(name: string, answerMs: number, staleOn?: StaleOn) {
  // The answer is the time at which it arrives, so a test can tell from the data how fresh it is.
  const fetch = vi.fn<() => Promise<number>>(async () => {
    await new Promise((resolve) => setTimeout(resolve, answerMs));
    return Date.now();
  });
  const observer = new QueryObserver(appQueryCache, {
    queryKey: ['varno', name],
    queryFn: fetch,
    staleTime: 10_000,
    meta: staleOn && { staleOn },
  });
  // A query without a subscriber is not active, and invalidating it would not read it again.
  observer.subscribe(() => {});
  await vi.advanceTimersByTimeAsync(answerMs);
  // Forgets the first read, so that tests count just what the refresher causes.
  fetch.mockClear();
  return { fetch, data: () => observer.getCurrentResult().data ?? 0 };
}

test('hundreds of events read once again what they make stale', async () => {
  const [tickets, one, other, unnamed] = await Promise.all([
    show('tickets', 20, { ticket: true }),
    show('ticket', 20, { ticket: ({ ticketId }) => ticketId === 't7' }),
    show('another ticket', 20, { ticket: ({ ticketId }) => ticketId === 'x', settings: true }),
    show('what names no events', 20),
  ]);
  const refresh = createRefresher();
  // All 300 events fall into one gathering. Among t0 to t299 there is one t7, which is enough to
  // make `one` stale.
  for (let count = 0; count < 300; count += 1) refresh.after({ type: 'ticket', ticketId: `t${count}` });
  await vi.advanceTimersByTimeAsync(500);
  expect(tickets.fetch).toHaveBeenCalledOnce();
  expect(one.fetch).toHaveBeenCalledOnce();
  // Now 5500 ms have passed, beyond the 5000 that queries without named events wait. The other
  // ticket names events, but none that came.
  await vi.advanceTimersByTimeAsync(5000);
  expect(unnamed.fetch).toHaveBeenCalledOnce();
  expect(other.fetch).not.toHaveBeenCalled();
});

test('the answer to the page’s own change is not read a second time; news of others is', async () => {
  let change: string | undefined;
  vi.stubGlobal('fetch', async (_: string, { headers }: { headers: Record<string, string> }) => {
    // apiRequest sends an id with each change. The test keeps it to build the event that the
    // server would send for that same change.
    change = headers['X-Varno-Change'];
    return Response.json({ status: 'done' });
  });
  const ticket = await show('ticket', 20, { ticket: true });
  const counts = await show('counts', 20, { ticket: true });
  const refresh = createRefresher();
  const queryKey = ['varno', 'ticket'] as const;
  await showAnswer({ queryKey }, await apiRequest<object>('PATCH', '/tickets/t1'));
  refresh.after({ type: 'ticket', ticketId: 't1', change });
  await vi.advanceTimersByTimeAsync(1000);
  // The ticket shows the answer to this change already. The counts became stale by the same event
  // but were shown no answer, so they are read.
  expect([ticket, counts].map(({ fetch }) => fetch.mock.calls.length)).toEqual([0, 1]);
  refresh.after({ type: 'ticket', ticketId: 't1', change: 'another' });
  await vi.advanceTimersByTimeAsync(1000);
  expect(ticket.fetch).toHaveBeenCalledOnce();

  // What was on its way when the answer came may lack the change.
  void appQueryCache.refetchQueries({ queryKey });
  noteShown(queryKey, await apiRequest<object>('PATCH', '/tickets/t1'));
  refresh.after({ type: 'ticket', ticketId: 't1', change });
  await vi.advanceTimersByTimeAsync(1000);
  // One read came from the other change, one from refetchQueries, and one from this event: since a
  // read was underway when the answer was noted, the answer does not spare the query.
  expect(ticket.fetch).toHaveBeenCalledTimes(3);
  vi.unstubAllGlobals();
});

test.each([
  ['has been read since', 20],
  ['is being read', 400],
])(
  'a late answer to the page’s own change takes nothing of a colleague’s away that %s',
  async (_, readMs) => {
    const ticket = { status: 'open', priority: 'normal' };
    vi.stubGlobal('fetch', async (_path: string, { method }: RequestInit) => {
      if (method === 'PATCH') ticket.status = 'done';
      // Taken before the wait, so the answer to the PATCH still says priority 'normal' when it
      // arrives 500 ms later.
      const answer = Response.json(ticket);
      await new Promise((resolve) => setTimeout(resolve, method === 'PATCH' ? 500 : readMs));
      return answer;
    });
    const query = {
      queryKey: ['varno', 'ticket'] as const,
      queryFn: () => apiRequest<typeof ticket>('GET', '/tickets/t1'),
      meta: { staleOn: { ticket: true } } as const,
    };
    const observer = new QueryObserver(appQueryCache, query);
    observer.subscribe(() => {});
    await vi.advanceTimersByTimeAsync(1000);
    void apiRequest<object>('PATCH', '/tickets/t1').then((answer) => showAnswer(query, answer));
    await vi.advanceTimersByTimeAsync(100);
    ticket.priority = 'high';
    // Counted from the PATCH, this comes at 100 ms and its read starts at 250. A read of 20 ms
    // ends at 270, before the PATCH is answered at 500; one of 400 ms ends at 650, after it.
    createRefresher().after({ type: 'ticket', ticketId: 't1', change: 'of a colleague' });
    await vi.advanceTimersByTimeAsync(2000);
    expect(observer.getCurrentResult().data).toEqual({ status: 'done', priority: 'high' });
    vi.unstubAllGlobals();
  },
);

test('a choice that is saved does not go back for a moment to what a colleague’s change brought before it', async () => {
  const ticket = { status: 'open', priority: 'normal' };
  vi.stubGlobal('fetch', async (_path: string, { method }: RequestInit) => {
    // Here the wait comes before the change, unlike in the test above: the read at about 250 ms
    // still finds status 'open', with priority 'high', and the PATCH then answers with both
    // changes.
    await new Promise((resolve) => setTimeout(resolve, method === 'PATCH' ? 500 : 20));
    if (method === 'PATCH') ticket.status = 'done';
    return Response.json(ticket);
  });
  const query = {
    queryKey: ['varno', 'ticket'] as const,
    queryFn: () => apiRequest<typeof ticket>('GET', '/tickets/t1'),
    meta: { staleOn: { ticket: true } } as const,
  };
  const observer = new QueryObserver(appQueryCache, query);
  observer.subscribe(() => {});
  await vi.advanceTimersByTimeAsync(1000);
  // Looks at the data the moment showAnswer is done. Looking at the end would miss a short return
  // to 'open', since later reads put it right.
  const saved = apiRequest<object>('PATCH', '/tickets/t1')
    .then((answer) => showAnswer(query, answer))
    .then(() => observer.getCurrentResult().data);
  ticket.priority = 'high';
  createRefresher().after({ type: 'ticket', ticketId: 't1', change: 'of a colleague' });
  await vi.advanceTimersByTimeAsync(2000);
  expect(await saved).toEqual({ status: 'done', priority: 'high' });
  vi.unstubAllGlobals();
});

test('a steady flow of events keeps the screen moving, and one slow query holds up no other', async () => {
  const tickets = await show('tickets', 200, { ticket: true });
  const counts = await show('counts', 20, { ticket: true });
  const unnamed = await show('what names no events', 20);
  // This query cannot answer in time, so each round lasts its full 150 + 500 ms instead of waiting
  // a minute for it.
  await show('my-work', 60_000, { ticket: true });
  const refresh = createRefresher();
  const start = Date.now();
  const flow = setInterval(() => refresh.after({ type: 'ticket', ticketId: 't1' }), 60);
  await vi.advanceTimersByTimeAsync(6000);
  clearInterval(flow);
  // Data holds the time of its answer, so this asks for a read within the last two of the six
  // seconds.
  expect(tickets.data()).toBeGreaterThan(start + 4000);
  expect(counts.data()).toBeGreaterThan(start + 4000);
  expect(unnamed.fetch).toHaveBeenCalledOnce();
});

test.each(['on the screen', 'read ahead'])(
  'news that comes while the first answer is on its way is in neither: what is %s is read again',
  async (place) => {
    let status = 'open';
    const options = {
      queryKey: ['varno', 'ticket'] as const,
      // The answer leaves the server at once and takes a second to arrive.
      queryFn: () => new Promise<string>((resolve) => setTimeout(resolve, 1000, status)),
      staleTime: 10_000,
      meta: { staleOn: { ticket: true } } as const,
    };
    const observer = new QueryObserver(appQueryCache, options);
    if (place === 'on the screen') observer.subscribe(() => {});
    else void appQueryCache.prefetchQuery(options);
    await vi.advanceTimersByTimeAsync(100);
    // The first answer was fixed as 'open' when its timer was set, so this change cannot be in it.
    status = 'done';
    // Its round comes at 250 ms, while the first read is still underway, and that read's success
    // would make the query count as fresh. So the refresher marks it stale once more after the
    // answer at 1000 ms.
    createRefresher().after({ type: 'ticket', ticketId: 't1' });
    await vi.advanceTimersByTimeAsync(1500);
    // It opens now.
    if (place === 'read ahead') observer.subscribe(() => {});
    await vi.advanceTimersByTimeAsync(1500);
    expect(observer.getCurrentResult().data).toBe('done');
  },
);
