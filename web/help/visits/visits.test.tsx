/*
 * Checks support visits from four sides: which rows React draws again when something is shown,
 * what a person is told after a lost answer, how long the banner waits before it asks again, and
 * the sentences of the record. The first two tests put a visit in place with `keepVisit`, which
 * rows read from outside their props, so both end with `keepVisit(null)` to leave nothing for the
 * next test. Time and `fetch` are faked where a result depends on them.
 */
import { act, render } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import type { SupportVisit, SupportVisitEvent } from '#shared/records/support-visits.ts';
import { hearServerClock } from '#web/foundation/server-clock.ts';
import { nextLook } from './queries.ts';
import { useIsShownToSupport } from './support-visit.ts';
import { keepVisit, showToSupport } from './visit-now.ts';
import { visitEventText } from './visit-words.ts';

// Runs after a failed test too, so fake timers or a stubbed `fetch` cannot reach the next one.
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const visit: SupportVisit = {
  id: 'visit',
  repFirstName: 'Ines',
  mode: 'look',
  expiresAt: '',
  canEnd: true,
  shown: [],
};

test('a row is drawn anew only when its own message is shown, or not any more', () => {
  const drawn: string[] = [];
  function Row({ id }: { id: string }) {
    drawn.push(`${id} ${useIsShownToSupport('message', id)}`);
    return null;
  }
  render(['a', 'b', 'c'].map((id) => <Row key={id} id={id} />));
  // Forgets the three first draws, so that the list holds redraws alone.
  drawn.length = 0;
  const shown = [{ id: 'showing', kind: 'message', itemId: 'b' } as const];
  act(() => keepVisit({ ...visit, shown }));
  // The e-mail “c” is shown here, not the message “c”. Rows ask about messages, so row “c” must
  // stay as it is, and “b” is still shown and must not be drawn again either.
  act(() => keepVisit({ ...visit, shown: [...shown, { id: 'other', kind: 'email', itemId: 'c' }] }));
  act(() => keepVisit(null));
  expect(drawn).toEqual(['b true', 'b false']);
});

test('nobody is told that something stays hidden when only the answer got lost', async () => {
  vi.useFakeTimers();
  // The first request fails as if the connection broke, and the second succeeds with 204. `shift`
  // hands them out in that order, so the test passes through a second request.
  const answers = [
    Promise.reject(new TypeError('lost')),
    Promise.resolve(new Response(null, { status: 204 })),
  ];
  vi.stubGlobal('fetch', () => answers.shift());
  keepVisit(visit);
  const told = showToSupport('message', 'a');
  // Moves the faked clock on by a second and lets promises settle on the way, so a wait between
  // the two requests takes no real time.
  await vi.advanceTimersByTimeAsync(1000);
  expect(await told).toBe('Shown to Halvo Support until the visit ends.');
  keepVisit(null);
});

// The wait is a minute at most. With 30 seconds left it is 31 000 ms, one second past the end, and
// with the end already behind it is 5 seconds.
test.each<[left: string, seconds: number | null, wait: number]>([
  ['nobody', null, 60_000],
  ['an hour', 3600, 60_000],
  ['half a minute', 30, 31_000],
  ['no time', -1, 5000],
])('with %s left, the banner asks again in time, whatever the device’s clock says', (_, seconds, wait) => {
  // The device runs 15 minutes ahead of the server. Measured by the device alone, an end 30
  // seconds away would seem 870 seconds past, and the wait of 31 seconds would not come out.
  vi.useFakeTimers({ now: Date.parse('2027-01-01T12:15:00Z') });
  const now = '2027-01-01T12:00:00.000Z';
  hearServerClock({ now });
  const end = seconds === null ? undefined : new Date(Date.parse(now) + seconds * 1000).toISOString();
  expect(nextLook(end)).toBe(wait);
});

test.each<[string, Partial<SupportVisitEvent>]>([
  ['Let in with a code', { kind: 'opened', what: 'code' }],
  ['Looked at the ticket list', { kind: 'viewed', what: 'tickets', detail: { count: 1 } }],
  ['Looked at the ticket list (3)', { kind: 'viewed', what: 'tickets', detail: { count: 3 } }],
  ['Looked at the moon', { kind: 'viewed', what: 'the moon' }],
  ['Moved a ticket to Trash', { kind: 'change', what: 'ticket_trash' }],
  ['Showed message to Halvo Support', { kind: 'shown', what: 'message' }],
  ['Stopped showing an item', { kind: 'unshown', what: 'board' }],
  ['Ended when the time ran out', { kind: 'ended', what: 'expired' }],
])('the record says “%s”', (text, event) => {
  // Fills the fields a row leaves out. The event is spread last, so its own `detail` wins; rows
  // without one get an empty `detail`, which `visitEventText` reads as a count of 1.
  const rest = { id: '', at: '', byName: null, detail: {} };
  expect(visitEventText({ ...rest, ...event } as SupportVisitEvent)).toBe(text);
});
