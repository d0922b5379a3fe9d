/*
 * Runs the connect hook as the phone app would, with a pretended host in place of the real browser
 * and a stubbed `fetch` in place of the server. Each row gives what the host hands back and the
 * address the app should then be at.
 */
import { QueryClientProvider } from '@tanstack/react-query';
import { act, renderHook, waitFor } from '@testing-library/react';
import type { ReactNode } from 'react';
import { MemoryRouter, useLocation } from 'react-router';
import { afterEach, expect, test, vi } from 'vitest';
import type { NativeHost } from '#web/foundation/host/phone-host.ts';
import { pretendPhone } from '#web/foundation/host/testing.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { useConnectMailbox } from './use-connect-mailbox.ts';

const Page = ({ children }: { children: ReactNode }) => (
  <QueryClientProvider client={appQueryCache}>
    <MemoryRouter initialEntries={['/app/inbox']}>{children}</MemoryRouter>
  </QueryClientProvider>
);

// Takes the stubbed `fetch` away again, so that it does not reach into the next test.
afterEach(() => vi.unstubAllGlobals());

test.each([
  ['goes on with what came of it', { connected: 'm1', again: '1' }, '/app/mailboxes?connected=m1&again=1'],
  ['stays where it was when the person closed the browser', undefined, '/app/inbox'],
])('the phone app %s', async (_, result, address) => {
  vi.stubGlobal('fetch', async () => Response.json({ url: 'https://provider.example/consent' }));
  const connectMailbox = vi.fn<NonNullable<NativeHost['connectMailbox']>>().mockResolvedValue(result);
  pretendPhone({ connectMailbox });
  // Reads the location next to the hook, inside the same router, so that a navigation by the hook
  // shows up in `place`.
  const { result: hook } = renderHook(() => ({ ...useConnectMailbox(), place: useLocation() }), {
    wrapper: Page,
  });
  act(() => hook.current.connect({ provider: 'google', mailboxId: 'm1' }));
  await waitFor(() => expect(connectMailbox).toHaveBeenCalledWith('https://provider.example/consent'));
  // Waiting has begun by now, as the host was already called, so undefined means finished and not
  // yet to start. The mutation ends only after `onSuccess`, so any navigation was asked for before
  // the address is read.
  await waitFor(() => expect(hook.current.waitsFor).toBeUndefined());
  expect(hook.current.place.pathname + hook.current.place.search).toBe(address);
});
