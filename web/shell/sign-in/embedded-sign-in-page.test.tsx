/*
 * Drives the embedded page with fake timers, a stubbed `open`, and a `fetch` that answers 200 or
 * 401 by the shared flag `isSignedIn`. Each test presses the button, lets time pass and looks at
 * what the page reports. Between them the tests cover both ways to a session, polling and a code
 * sent by message, and the end of the wait.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { MINUTE_MS } from '#shared/vocabulary/durations.ts';
import { crmEmbed } from '#web/foundation/host/crm-embed.ts';
import { EmbeddedSignInPage } from './embedded-sign-in-page.tsx';

const open = vi.fn<(address: string, name: string) => void>();
const onSignedIn = vi.fn<() => Promise<void>>();
const toCrm = vi.fn<(message: object, origin: string) => void>();
let isSignedIn: boolean;

beforeEach(() => {
  vi.useFakeTimers();
  vi.resetAllMocks();
  isSignedIn = false;
  onSignedIn.mockResolvedValue();
  vi.stubGlobal('open', open);
  vi.stubGlobal('parent', { postMessage: toCrm });
  // The flag is read at each request, so a test can sign the person in between two polls.
  vi.stubGlobal('fetch', async () => Response.json({}, { status: isSignedIn ? 200 : 401 }));
  render(<EmbeddedSignInPage onSignedIn={onSignedIn} />);
});
afterEach(() => {
  crmEmbed.crmOrigin = null;
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }));
/**
 * The async form lets promises settle between timers, which a poll needs: it sets its next timer
 * only after its request has failed.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

test.each([
  ['the CRM, which is told', 'https://crm.example', 1],
  ['another page, which is not', null, 0],
])('a page inside %s goes on once the window has signed the person in', async (_, crmOrigin, messages) => {
  crmEmbed.crmOrigin = crmOrigin;
  press('Sign in');
  expect(open.mock.calls[0]?.slice(0, 2)).toEqual([
    '/api/auth/login?intent=login&returnTo=%2Fapp',
    'halvo-varno-sign-in',
  ]);
  // Still answered with 401, so the page must keep polling and report nothing; the same wait after
  // the flag turns must be enough.
  await pass(6000);
  expect(onSignedIn).not.toHaveBeenCalled();
  isSignedIn = true;
  await pass(6000);
  expect(onSignedIn).toHaveBeenCalledOnce();
  expect(toCrm).toHaveBeenCalledTimes(messages);
});

test('the window’s code gives the page a session at once, and nobody else’s message does', async () => {
  const redeemed = vi.fn<(body: unknown) => void>();
  vi.stubGlobal('fetch', async (path: string, { body }: RequestInit = {}) => {
    if (path === '/api/auth/frame') {
      redeemed(JSON.parse(body as string));
      isSignedIn = true;
    }
    return Response.json({}, { status: isSignedIn ? 200 : 401 });
  });
  press('Sign in');
  // Both messages carry the same data and differ in `origin` alone, so only the origin can explain
  // why the first is ignored.
  const say = (origin: string) =>
    dispatchEvent(new MessageEvent('message', { origin, data: { type: 'varno:frame-code', code: 'once' } }));
  say('https://other.example');
  await pass(100);
  expect(redeemed).not.toHaveBeenCalled();
  say(location.origin);
  await pass(100);
  expect(redeemed.mock.calls).toEqual([[{ code: 'once' }]]);
  // No polling interval has to pass here: once the code is redeemed, the next look is due after 0
  // ms.
  await pass(100);
  expect(onSignedIn).toHaveBeenCalledOnce();
});

test('it waits for ten minutes from the last press', async () => {
  press('Sign in');
  await pass(9 * MINUTE_MS);
  press('Open the sign-in window again');
  // Eighteen minutes after the first press but nine after the second, so the page still waits. Two
  // more make eleven, past the limit.
  await pass(9 * MINUTE_MS);
  expect(screen.getByText(/Finish signing in/)).toBeTruthy();
  await pass(2 * MINUTE_MS);
  expect(screen.getByRole('button', { name: 'Sign in' })).toBeTruthy();
  // Giving up must not leave another look scheduled.
  expect(vi.getTimerCount()).toBe(0);
});
