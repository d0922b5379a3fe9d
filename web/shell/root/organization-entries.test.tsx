/*
 * Follows history entries, links and pressed notifications to the organization they belong to. The
 * tests use the real browser history and a router, while fetch and the service worker are fakes.
 * Pressed notifications travel from the worker's message to the opener that useNotificationOpen
 * sets, and from there to the router. The number of requests shows whether the server had to be
 * asked or told anything.
 */
import { act, renderHook, waitFor } from '@testing-library/react';
import type { ReactNode } from 'react';
import { BrowserRouter } from 'react-router';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Me } from '#shared/records/me.ts';
import { callStore, NO_CALL } from '#web/foundation/call-state.ts';
import { MeProvider } from '#web/foundation/me.tsx';
import { useOrgHistoryGuard } from './history-guard.ts';
import { goWhereLinkLeads } from './link-place.ts';
import { NavigateRequestListener } from './navigate-request-listener.tsx';
import { hearPressedNotifications, useNotificationOpen } from './notification-open.ts';

/**
 * Both are 36 characters from a to f, so they pass for ids in the pattern that
 * notification-open.ts applies.
 */
const [ours, theirs] = ['a'.repeat(36), 'b'.repeat(36)];
const server = vi.fn<(path: string) => Promise<Response>>();
const worker = Object.assign(new EventTarget(), { startMessages: () => {} });

function open(hook: () => void, state: object | null = null) {
  // The router reads the address and the state when it mounts, so the entry has to be ready before
  // renderHook.
  history.replaceState(state, '', '/app/team');
  const me = { organization: { id: ours } } as Me;
  const wrapper = ({ children }: { children: ReactNode }) => (
    <BrowserRouter useTransitions={false}>
      <MeProvider me={me} refresh={async () => {}}>
        <NavigateRequestListener />
        {children}
      </MeProvider>
    </BrowserRouter>
  );
  renderHook(hook, { wrapper });
}

Object.defineProperty(navigator, 'serviceWorker', { value: worker, configurable: true });
// It looks up navigator.serviceWorker at once, so the fake has to be there first. A second call
// would add a second listener and handle each press twice.
hearPressedNotifications();
const press = (message: object) => {
  const data = { type: 'varno:notification-open', ...message };
  worker.dispatchEvent(new MessageEvent('message', { data }));
};

beforeEach(() => {
  vi.stubGlobal('fetch', server);
  server.mockReset().mockResolvedValue(new Response(null, { status: 204 }));
});
afterEach(() => {
  vi.unstubAllGlobals();
  // The call store is shared by all tests in this file; a call left live would change how the next
  // one switches.
  callStore.set(NO_CALL);
});

test('an entry of another organization leads to the start page, one without a name gets ours', async () => {
  open(useOrgHistoryGuard, { key: 'k' });
  // The guard writes the name when the page is idle, hence the wait. It has to keep the other
  // fields, such as the router's key.
  await waitFor(() => expect(history.state).toMatchObject({ key: 'k', varnoOrg: ours }));
  expect(location.pathname).toBe('/app/team');
  open(useOrgHistoryGuard, { varnoOrg: theirs });
  await waitFor(() => expect(location.pathname).toBe('/app'));
});

test.each([
  ['a link is asked whose it is', null, 1],
  ['going back to a page of the organization before leads to nobody there', { varnoOrg: theirs }, 0],
])('%s', async (_, state, asked) => {
  // The answer names the organization already at work. With theirs, goWhereLinkLeads would reload
  // and never return.
  server.mockResolvedValue(Response.json({ organizationId: ours }));
  history.replaceState(state, '', `/app/tickets/${crypto.randomUUID()}`);
  // With state null the entry is new, and its path holds an id, so the server is asked once. A
  // varnoOrg in the state marks a page seen before, which returns ahead of the request.
  await goWhereLinkLeads({ organization: { id: ours }, organizations: [{ id: ours }, { id: theirs }] } as Me);
  expect(server).toHaveBeenCalledTimes(asked);
});

test.each([
  ['opens in the page', { url: '/app/tickets/1', orgId: ours }, '/app/tickets/1', 0],
  ['opens where the organization is no id', { url: '/app/tickets/2', orgId: 'x' }, '/app/tickets/2', 0],
  ['leads nowhere else', { url: '/settings', orgId: null }, '/app/team', 0],
  [
    'takes the call along to another organization',
    { url: '/app/tickets/3', orgId: theirs },
    '/app/tickets/3',
    1,
  ],
])('a clicked notification %s', async (_, message, path, asked) => {
  // During a call hasToStay is true, so another organization is entered within this page. Without
  // one, beginThere would leave for a new page.
  callStore.set({ ...NO_CALL, phase: 'live' });
  open(useNotificationOpen);
  await act(async () => press(message));
  await waitFor(() => expect(location.pathname).toBe(path));
  expect(server).toHaveBeenCalledTimes(asked);
});

test('one that was clicked while the page still opened leads to its organization, too', async () => {
  callStore.set({ ...NO_CALL, phase: 'live' });
  press({ url: '/app/tickets/4', orgId: theirs });
  // No opener is set yet, so the press is kept until the hook mounts and then costs the one
  // request for the switch.
  expect(server).not.toHaveBeenCalled();
  open(useNotificationOpen);
  await waitFor(() => expect(server).toHaveBeenCalledOnce());
  await waitFor(() => expect(location.pathname).toBe('/app/tickets/4'));
});
