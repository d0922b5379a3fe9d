import { beforeEach, expect, test, vi } from 'vitest';
import { HOUR_MS } from '#shared/vocabulary/durations.ts';
import { PUBLIC_SERVER } from '#shared/vocabulary/public-server.ts';
import { askAs } from '#web/foundation/api.ts';
import { callStore, NO_CALL } from '#web/foundation/call-state.ts';
import { askBeforeLeaving } from '#web/foundation/device/ask-before-leaving.ts';
import { leaveQuestion } from '../root/may-leave.ts';
import { installPhone } from './testing.ts';

/**
 * Each id repeats its digit in the first block, so the first is
 * 11111111-1111-4111-8111-111111111111. They have to look like real ids, as `isId` turns away a
 * waiting call without them.
 */
const [here, there, callId] = ['1', '2', '3'].map(
  (digit) => `${digit.repeat(8)}-1111-4111-8111-111111111111`,
) as [string, string, string];

const calls = {
  nativeAnswer: vi.fn<(callId: string, orgId?: string) => void>(),
  nativeIncoming: vi.fn<(callId: string) => void>(),
  nativeEnded: vi.fn<(callId: string, declined: boolean) => void>(),
  start: vi.fn<(conversationId: string, options: object) => void>(),
};
// Vitest lifts this above the constants. That works because `calls` is read only when `loadCalls`
// runs, not when the module is made.
vi.mock('#web/calls/public/calls.ts', () => ({ loadCalls: async () => calls }));

/**
 * The authorization header of each decline that was sent, in order.
 */
let declined: (string | null)[] = [];
let canSwitch = true;
// Everything succeeds, except that changing the organization gets a 500 while `canSwitch` is
// false.
vi.stubGlobal('fetch', async (address: string, { headers }: RequestInit = {}) => {
  const path = address.replace(`${PUBLIC_SERVER}/api/v1`, '');
  if (path.endsWith('/decline')) declined.push(new Headers(headers).get('authorization'));
  return new Response('{}', { status: path.endsWith('active-organization') && !canSwitch ? 500 : 200 });
});
const replace = vi.fn<(address: string) => void>();
vi.stubGlobal('location', { origin: 'https://localhost', hostname: 'localhost', search: '', replace });

/**
 * The phone and the globals have to stand before the modules below are loaded, since calls.ts asks
 * the phone about its screen on import. Static imports would run too early.
 */
const phone = installPhone('ios');
const { noteOrganization } = await import('./session.ts');
const { pushSessions } = await import('./push/push-sessions.ts');
const { endCallHere, followDeferredCall, takeCall, takeWaitingCall } = await import('./call-events.ts');
const { takeSiri, takeWaitingSiri } = await import('./siri.ts');

// The flag for a deferred switch lives inside call-events.ts and is not reset here. A test that
// answers with the phone locked has to end it with `followDeferredCall`.
beforeEach(() => {
  vi.clearAllMocks();
  vi.useRealTimers();
  declined = [];
  canSwitch = true;
  phone.state.isActive = true;
  callStore.set(NO_CALL);
  noteOrganization(here);
  localStorage.clear();
});

test('a call of the organization at work here rings and is answered here', async () => {
  await takeCall({ callId, orgId: here.toUpperCase() }, 'show');
  await takeCall({ callId, orgId: here }, 'answer');
  expect([calls.nativeIncoming.mock.calls, calls.nativeAnswer.mock.calls]).toEqual([[[callId]], [[callId]]]);
});

test('one of another organization is answered once the page is there', async () => {
  await takeCall({ callId, orgId: there }, 'answer');
  expect(replace).toHaveBeenCalledWith('/app');
  expect(calls.nativeAnswer).not.toHaveBeenCalled();
  // From here on it is the new page. The first look takes the waiting call away, so the second
  // finds nothing and the call is answered once.
  noteOrganization(there);
  await takeWaitingCall();
  await takeWaitingCall();
  expect(calls.nativeAnswer.mock.calls).toEqual([[callId]]);
});

test('on a locked phone the page follows when the person comes', async () => {
  phone.state.isActive = false;
  await takeCall({ callId, orgId: there }, 'answer');
  expect(replace).not.toHaveBeenCalled();
  phone.state.isActive = true;
  // The first run clears the flag before it does anything else, so the second returns at once.
  await followDeferredCall();
  await followDeferredCall();
  expect(replace).toHaveBeenCalledOnce();
});

test('a page that holds something unfinished stays where it is, and the call comes there', async () => {
  askBeforeLeaving('a file', true);
  await takeCall({ callId, orgId: there }, 'show');
  await takeCall({ callId, orgId: there }, 'answer');
  // Something at stake is looked at before a running call. That is why this answer too arrives
  // with the call's id alone, without the organization.
  callStore.set({ ...NO_CALL, phase: 'live' });
  await takeCall({ callId, orgId: there }, 'answer');
  // Taken back before the expectations, so that a failing one does not leave the mark to later
  // tests.
  askBeforeLeaving('a file', false);
  expect(replace).not.toHaveBeenCalled();
  expect([calls.nativeIncoming.mock.calls, calls.nativeAnswer.mock.calls]).toEqual([
    [[callId]],
    [[callId], [callId]],
  ]);
});

test('an answered call comes to a page that holds something by the time its person is there', async () => {
  phone.state.isActive = false;
  await takeCall({ callId, orgId: there }, 'answer');
  phone.state.isActive = true;
  // When the call was answered nothing was at stake, so it was kept. Following it runs `takeCall`
  // anew, which now answers in this page instead of leaving it.
  askBeforeLeaving('a file', true);
  await followDeferredCall();
  askBeforeLeaving('a file', false);
  expect([calls.nativeAnswer.mock.calls, replace.mock.calls, localStorage.length]).toEqual([
    [[callId]],
    [],
    0,
  ]);
});

test('a call that ended before the person came takes them nowhere', async () => {
  phone.state.isActive = false;
  await takeCall({ callId, orgId: there }, 'answer');
  // Drops the waiting call with this id. The flag is still set, so the next line does run, but
  // finds no call to follow.
  await endCallHere({ callId, orgId: there, declined: false });
  await followDeferredCall();
  expect(replace).not.toHaveBeenCalled();
});

test('without the other organization nothing waits', async () => {
  canSwitch = false;
  await takeCall({ callId, orgId: there }, 'answer');
  expect(replace).not.toHaveBeenCalled();
  // A switch that fails must not leave the call behind, or a later page would answer it.
  expect(localStorage.length).toBe(0);
});

// Ringing counts for 90 seconds, so 91 are too many and 60 are not. An answer counts for four
// hours. A negative age is a time that lies ahead, as after the clock was set back, and five hours
// of that are refused too.
test.each([
  ['show', 91_000, false],
  ['show', 60_000, true],
  ['answer', 3 * HOUR_MS, true],
  ['answer', 5 * HOUR_MS, false],
  ['answer', -5 * HOUR_MS, false],
] as const)('%s, %i ms later', async (action, age, isTaken) => {
  const waiting = { callId, orgId: here, action, at: Date.now() - age };
  localStorage.setItem('varno.pending-call', JSON.stringify(waiting));
  await takeWaitingCall();
  expect(calls.nativeAnswer.mock.calls.length + calls.nativeIncoming.mock.calls.length).toBe(isTaken ? 1 : 0);
  // One that is too old is removed as well, not only passed over.
  expect(localStorage.length).toBe(0);
});

test('a call that is turned down on the lock screen is declined where it is, if the phone may', async () => {
  // There is no push session for that organization yet, hence no token to decline with, and
  // nothing is sent.
  await endCallHere({ callId, orgId: there, declined: true });
  expect(declined).toEqual([]);
  pushSessions.set({ [there]: { token: 'there', name: 'Florist' } });
  // A call that merely ended sends nothing. Only the next one, turned down, reaches the server,
  // with the token of its own organization.
  await endCallHere({ callId, orgId: there, declined: false });
  await endCallHere({ callId, orgId: there, declined: true });
  expect(declined).toEqual(['Bearer there']);
  expect(calls.nativeEnded).not.toHaveBeenCalled();
});

test('Siri opens and calls here at once, elsewhere after the switch, and never during a call', async () => {
  const conversationId = callId;
  await takeSiri({ kind: 'call', conversationId, video: true });
  expect(calls.start).toHaveBeenCalledWith(conversationId, { video: true });
  // A kind that is not known is passed over: the count below stays at one.
  await takeSiri({ kind: 'dance', conversationId });
  await takeSiri({ kind: 'call', conversationId, orgId: there });
  expect(calls.start).toHaveBeenCalledOnce();
  expect(replace).toHaveBeenCalledOnce();
  noteOrganization(there);
  await takeWaitingSiri();
  expect(calls.start).toHaveBeenCalledTimes(2);
  callStore.set({ ...NO_CALL, phase: 'live' });
  // By now the other organization is the one at work, so `here` is elsewhere. During a call the
  // request is dropped and the page stays.
  await takeSiri({ kind: 'call', conversationId, orgId: here });
  expect(replace).toHaveBeenCalledOnce();
});

test('Siri asks whoever would lose something here, and leaves the page that holds something for another organization', async () => {
  const request = { kind: 'call', conversationId: callId, orgId: there };
  askAs('ann');
  askBeforeLeaving('a file', true);
  // Not awaited yet: it ends only after the question below has been answered.
  const asked = takeSiri(request);
  await vi.waitFor(() => expect(leaveQuestion.get()).not.toBeNull());
  leaveQuestion.get()?.answer(false);
  await asked;
  expect(localStorage.length).toBe(0);

  askAs('ann at the florist');
  let goOn = () => {};
  // An event with a detail hands over `goOn`, which the test holds back to see that the call waits
  // for it.
  const follow = ({ detail }: WindowEventMap['varno:org-switched'] & { detail?: { goOn: () => void } }) => {
    if (detail) ({ goOn } = detail);
  };
  addEventListener('varno:org-switched', follow, { once: true });
  await takeSiri(request);
  expect(calls.start).not.toHaveBeenCalled();
  goOn();
  await vi.waitFor(() => expect(calls.start).toHaveBeenCalledWith(callId, { video: false }));
  // The call started without loading the page anew, and nothing is left waiting.
  expect([replace.mock.calls, localStorage.length]).toEqual([[], 0]);
  askBeforeLeaving('a file', false);
  askAs(undefined);
});
