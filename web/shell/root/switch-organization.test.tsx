/*
 * Checks how a change of organization ends: with a new page, or, where a call or unfinished work
 * has to stay, with a move to `/app` and a `refresh` in the same page. The stubbed
 * `location.replace` shows the first way, the `refresh` mock and the router's path the second. The
 * last test covers the listener, which follows a change made elsewhere.
 */
import { act, renderHook } from '@testing-library/react';
import { MemoryRouter, useLocation } from 'react-router';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Me } from '#shared/records/me.ts';
import { askAs } from '#web/foundation/api.ts';
import { type CallState, callStore, NO_CALL } from '#web/foundation/call-state.ts';
import { askBeforeLeaving } from '#web/foundation/device/ask-before-leaving.ts';
import { askNavigate, takeNavigate } from '#web/foundation/host.ts';
import { MeProvider } from '#web/foundation/me.tsx';
import { ToastProvider } from '#web/foundation/ui/toasts.tsx';
import { useOrgSwitchedListener, useSwitchOrganization } from './switch-organization.ts';

const loadAnew = vi.fn<(address: string) => void>();
const refresh = vi.fn<() => Promise<void>>();
let status: number;

beforeEach(() => {
  vi.resetAllMocks();
  status = 204;
  vi.stubGlobal('location', { replace: loadAnew });
  // `status` is read at each request, so a test can set it after this. A 204 must have no body,
  // hence the null.
  vi.stubGlobal('fetch', async () => new Response(null, { status }));
});
afterEach(() => {
  vi.unstubAllGlobals();
  // The store is shared by the whole module, and a call left in it would keep the page in later
  // tests.
  callStore.set(NO_CALL);
});

function start() {
  // Starts away from `/app`, so that the move there can be seen in `path`.
  const { result } = renderHook(() => ({ switchTo: useSwitchOrganization(), path: useLocation().pathname }), {
    wrapper: ({ children }) => (
      <MemoryRouter initialEntries={['/app/team']}>
        <MeProvider me={{} as Me} refresh={refresh}>
          {children}
        </MeProvider>
      </MemoryRouter>
    ),
  });
  return result;
}

test('another organization begins with a new page', async () => {
  await start().current.switchTo('o2');
  expect(loadAnew).toHaveBeenCalledWith('/app');
  expect(refresh).not.toHaveBeenCalled();
});

test.each<Partial<CallState>>([
  { phase: 'live' },
  { parked: { callId: 'c1', orgId: 'o1', deviceKey: null, title: 'Ann', video: false, at: 0 } },
])('a call keeps its page: %j', async (call) => {
  callStore.set({ ...NO_CALL, ...call });
  const page = start();
  await act(() => page.current.switchTo('o2'));
  expect(loadAnew).not.toHaveBeenCalled();
  expect(refresh).toHaveBeenCalledOnce();
  expect(page.current.path).toBe('/app');
});

test('what waits for another organization keeps its page, and nobody is asked about it on the way there', async () => {
  askAs('ann at the bakery');
  // The recording is noted while the bakery's member is at work. After the next line it is no
  // longer the florist member's own, so leaving asks nothing, yet it still keeps the page.
  askBeforeLeaving('a recording', true);
  askAs('ann at the florist');
  const page = start();
  await act(() => page.current.switchTo('bakery'));
  expect(loadAnew).not.toHaveBeenCalled();
  expect(refresh).toHaveBeenCalledOnce();
  askBeforeLeaving('a recording', false);
  askAs(undefined);
});

test('a change that the server refuses is told to whoever asked, and changes nothing', async () => {
  status = 500;
  // The refusal is thrown before the page is left.
  await expect(start().current.switchTo('o2')).rejects.toThrow('Something went wrong.');
  expect(loadAnew).not.toHaveBeenCalled();
});

test('what a notification told of opens once its organization is the one at work here', async () => {
  renderHook(() => useOrgSwitchedListener(), {
    wrapper: ({ children }) => (
      <MemoryRouter>
        <MeProvider me={{} as Me} refresh={refresh}>
          <ToastProvider>{children}</ToastProvider>
        </MeProvider>
      </MemoryRouter>
    ),
  });
  // Neither null nor an address, so the check below also fails if `refresh` never ran.
  let opened: unknown = 'nothing';
  refresh.mockImplementation(async () => {
    opened = takeNavigate();
  });
  const detail = { goOn: () => askNavigate('/app/tickets/1') };
  await act(async () => void dispatchEvent(new CustomEvent('varno:org-switched', { detail })));
  // During `refresh` no address was waiting yet: `goOn` runs only after it, and the address is
  // there afterwards.
  expect(opened).toBeNull();
  expect(takeNavigate()).toBe('/app/tickets/1');
});
