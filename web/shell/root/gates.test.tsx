/*
 * Checks the two decisions on the way into the app. The first table renders SignInGate for a
 * sign-in state in a given surrounding, and looks at the text shown and at whether the page goes
 * to another address. The second needs no rendering: it gives specialShell a person and a path,
 * and expects the name of a shell, or null for the normal frame.
 */
import { render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { Me } from '#shared/records/me.ts';
import type { NativeHost } from '#web/foundation/host/phone-host.ts';
import { specialShell } from './shells.ts';
import type { SignedIn } from './signed-in.ts';

const me = {
  organization: { id: 'o1' },
  organizations: [{ id: 'o1' }],
  authenticatorRequired: false,
} as Me;

const leave = vi.fn<() => void>();
beforeEach(() => {
  leave.mockReset();
  // The gate leaves through location.assign, so this mock catches it and the test page stays.
  vi.stubGlobal('location', { pathname: '/app', search: '', assign: leave });
});
afterEach(() => {
  vi.unstubAllGlobals();
});

type Surroundings = 'browser' | 'frame' | 'phone app' | 'pop-up';

test.each<[SignedIn['state'], Surroundings, string, 'leaves' | 'stays']>([
  ['loading', 'phone app', 'Loading…', 'stays'],
  ['failed', 'browser', 'Halvo Varno is not answering', 'stays'],
  ['out', 'phone app', 'Welcome to Halvo Varno', 'stays'],
  ['out', 'frame', 'Sign in to Halvo Varno', 'stays'],
  ['out', 'browser', 'Taking you to Halvo Account…', 'leaves'],
  ['out', 'pop-up', 'Taking you to Halvo Account…', 'leaves'],
  ['in', 'pop-up', 'You are signed in', 'stays'],
  ['in', 'frame', 'The inbox', 'stays'],
  ['in', 'browser', 'The inbox', 'stays'],
])('signed-in state "%s" in a %s shows “%s” and %s', async (state, place, text, leaving) => {
  const { setNativeHost } = await import('#web/foundation/host.ts');
  const { SignInGate } = await import('./sign-in-gate.tsx');
  if (place === 'phone app') {
    // The host is kept in the module, not in a global that unstubAllGlobals could put back.
    // Without the reset, later cases would still run as the phone app.
    setNativeHost({} as NativeHost);
    onTestFinished(() => void vi.resetModules());
  }
  // A page counts as framed when its parent is not its own window, so an empty object is enough.
  if (place === 'frame') vi.stubGlobal('parent', {});
  vi.stubGlobal('name', place === 'pop-up' ? 'halvo-varno-sign-in' : '');
  vi.stubGlobal('close', () => {});
  render(
    <SignInGate signedIn={{ state, me, error: new Error() }} refresh={async () => {}}>
      {() => <p>The inbox</p>}
    </SignInGate>,
  );
  expect(screen.getByText(text)).toBeTruthy();
  expect(leave).toHaveBeenCalledTimes(leaving === 'leaves' ? 1 : 0);
});

const nowhere: Partial<Me> = { organizations: [], organization: null };
/**
 * Unlike nowhere, this keeps the one organization of me in the list; just none is active.
 */
const undecided: Partial<Me> = { organization: null };

// The order of precedence shows in the pairs: approving a sign-in comes before having no
// organization at all, and /app/new-organization comes before both the choice of an organization
// and the authenticator.
test.each<[string, Partial<Me>, ReturnType<typeof specialShell>]>([
  ['/app/approve-sign-in', nowhere, 'approve-sign-in'],
  ['/app/new-organization', nowhere, 'first-organization'],
  ['/app/inbox', nowhere, 'first-organization'],
  ['/app/new-organization', undecided, 'new-organization'],
  ['/app/inbox', undecided, 'choose-organization'],
  ['/app/new-organization', { authenticatorRequired: true }, 'new-organization'],
  ['/app/inbox', { authenticatorRequired: true }, 'authenticator'],
  ['/app/inbox', {}, null],
])('%s with %j shows: %s', (path, person, shell) => {
  // Fields of person replace those of me, so {} stands for somebody with nothing left to settle.
  expect(specialShell({ ...me, ...person }, path)).toBe(shell);
});
