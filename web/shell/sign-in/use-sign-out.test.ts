/*
 * Signs out through the hook with a stubbed server call, then plays the return to the page. The
 * busy state must outlast the sign-out and end with `pageshow`.
 */
import { act, renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { tellAllAreThere } from '#web/foundation/device/before-sign-out.ts';
import { useSignOut } from './use-sign-out.ts';

vi.mock('#web/foundation/host.ts', () => ({ signOutFromPage: async () => {} }));

test('whoever comes back to a page that they signed out from can sign out again', async () => {
  tellAllAreThere();
  const { result } = renderHook(useSignOut);
  await act(async () => result.current.signOut());
  expect(result.current.isSigningOut).toBe(true);
  // A plain event is enough, as the listener does not look at `persisted`.
  act(() => void dispatchEvent(new Event('pageshow')));
  expect(result.current.isSigningOut).toBe(false);
});
