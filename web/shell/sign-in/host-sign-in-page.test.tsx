/*
 * Plays the desktop app through a stubbed `varnoDesktop` whose `signIn` stays open until the test
 * calls `answer`. That makes the time of waiting visible, and each test then chooses how it ends:
 * cancelled, failed or signed in.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { DesktopBridge, SignInResult } from '#shared/desktop-bridge.ts';

const signIn = vi.fn<DesktopBridge['signIn']>();
const cancelSignIn = vi.fn<() => void>();
const onSignedIn = vi.fn<() => Promise<void>>();
const reload = vi.fn<() => void>();
let answer: (result: SignInResult) => void;

beforeEach(() => {
  vi.resetAllMocks();
  // With the modules forgotten, the import in `startSigningIn` loads them again after the stubs
  // are in place, so whatever they read while loading is this test's own bridge.
  vi.resetModules();
  vi.stubGlobal('varnoDesktop', { signIn, cancelSignIn });
  vi.stubGlobal('location', { reload });
  // A new promise for each press; `answer` settles the latest one.
  signIn.mockImplementation(() => new Promise((resolve) => (answer = resolve)));
  onSignedIn.mockResolvedValue();
});
afterEach(() => vi.unstubAllGlobals());

const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }));

async function startSigningIn(): Promise<void> {
  const { HostSignInPage } = await import('./host-sign-in-page.tsx');
  render(<HostSignInPage onSignedIn={onSignedIn} />);
  press('Sign in');
}

test('while the browser has the sign-in, the page waits and can break off', async () => {
  await startSigningIn();
  // The pressed button has left the page, so focus must have moved to the status text.
  expect(document.activeElement?.textContent).toContain('Finish signing in in your browser.');
  press('Cancel');
  expect(cancelSignIn).toHaveBeenCalledOnce();
  // Cancelling only asks the bridge to stop. The page leaves its waiting state when this answer
  // arrives, and shows no alert although `ok` is false.
  await act(async () => answer({ ok: false, canceled: true, message: 'Signing in was cancelled.' }));
  expect(screen.queryByRole('alert')).toBeNull();
  expect(screen.getByRole('button', { name: 'Sign in' })).toBeTruthy();
  expect(onSignedIn).not.toHaveBeenCalled();
});

test.each([
  ['Could not reach Halvo Varno.', 'Could not reach Halvo Varno.'],
  ['', 'Signing in did not finish. Try again.'],
])('a failure with the message "%s" is told as "%s"', async (message, told) => {
  await startSigningIn();
  await act(async () => answer({ ok: false, canceled: false, message }));
  expect(screen.getByRole('alert').textContent).toBe(told);
  press('Sign in');
  // The second attempt is still unanswered, so the old error is cleared by the press itself.
  expect(screen.queryByRole('alert')).toBeNull();
});

test('who is signed in, but gets no answer any more, need not sign in again', async () => {
  // The bridge succeeds and only the step after it fails, which must lead to a reload and not to
  // an error.
  onSignedIn.mockRejectedValue(new TypeError('offline'));
  await startSigningIn();
  await act(async () => answer({ ok: true }));
  expect(reload).toHaveBeenCalledOnce();
  expect(screen.queryByRole('alert')).toBeNull();
});
