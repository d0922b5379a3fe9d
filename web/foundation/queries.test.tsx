/*
 * Runs the shared query hooks against a stubbed `fetch` under fake timers, and judges them mostly
 * by which paths they ask for and when. A test fills `answers` by path, renders a hook and lets
 * time go by with `pass`; the stub notes each path in `asked`.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query';
import { act, renderHook } from '@testing-library/react';
import type { ReactNode } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Me } from '#shared/records/me.ts';
import { MeProvider } from './me.tsx';
import {
  useInboxWhose,
  useMailboxes,
  useOrgUnread,
  usePeople,
  useTicketCounts,
  useVavadoSettings,
} from './queries.ts';

let answers: Record<string, unknown>;
let asked: string[];
let queries: QueryClient;

beforeEach(() => {
  vi.useFakeTimers();
  answers = {};
  asked = [];
  queries = new QueryClient();
  vi.stubGlobal('fetch', async (path: string) => {
    asked.push(path.replace('/api/v1', ''));
    // A path without an entry gets `{}`, which is how the last test comes by an answer that has no
    // list.
    return Response.json(answers[asked.at(-1) ?? ''] ?? {});
  });
});
afterEach(() => {
  queries.clear();
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

const wrapper = ({ children }: { children: ReactNode }) => (
  <QueryClientProvider client={queries}>{children}</QueryClientProvider>
);
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

test('what only members may read is never asked for a guest, not even when all is refreshed', async () => {
  const me = { varnoGuest: true } as Me;
  const asGuest = ({ children }: { children: ReactNode }) => (
    <MeProvider me={me} refresh={async () => {}}>
      {wrapper({ children })}
    </MeProvider>
  );
  answers['/people'] = { data: [] };
  renderHook(() => [useTicketCounts(), useInboxWhose(), useVavadoSettings(), usePeople()], {
    wrapper: asGuest,
  });
  // Long enough for the 30 s rhythm of the ticket counts to show, if a guest had it.
  await pass(60_000);
  expect(asked).toEqual(['/people']);
  // Invalidating reads active queries again but passes over disabled ones, so only `/people` comes
  // a second time.
  void queries.invalidateQueries();
  await pass(0);
  expect(asked).toEqual(['/people', '/people']);
});

test('mailboxes are read again every 15 s while one of them takes in its older mail', async () => {
  const mailbox = (measuring: boolean, state: string) => ({
    data: [{ older: null }, { older: { measuring, history: { state } } }],
  });
  answers['/mailboxes'] = mailbox(true, 'none');
  renderHook(useMailboxes, { wrapper });
  await pass(0);
  answers['/mailboxes'] = mailbox(false, 'running');
  await pass(15_000);
  answers['/mailboxes'] = mailbox(false, 'paused');
  await pass(15_000);
  expect(asked).toHaveLength(3);
  // Reads came at 0, 15 and 30 s. The third said `paused`, so the interval is off and eight more
  // turns bring nothing.
  await pass(120_000);
  expect(asked).toHaveLength(3);
});

test('unread messages are known by organization, also when there is no list', async () => {
  const { result } = renderHook(useOrgUnread, { wrapper });
  await pass(0);
  expect(result.current.data).toEqual(new Map());
  answers['/me/unread'] = { data: [{ organizationId: 'o2', unread: 3 }] };
  await pass(61_000);
  expect(result.current.data).toEqual(new Map([['o2', 3]]));
});
