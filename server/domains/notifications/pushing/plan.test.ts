/*
 * These tests give planFor made-up devices and compare the ids in the lists that it returns, with
 * no database or push service involved. Only the times matter, and they are set relative to now: a
 * device or person counts as active if last seen within a minute. The tables go through the
 * settings and kinds of news, and the tests between and after them cover pages of another
 * organization and calls.
 */
import { expect, test } from 'vitest';
import { fromNow } from '#server/core/clock.ts';
import { type Device, planFor } from './plan.ts';

const own = { popups: true, popupStyle: 'own' } as const;
const system = { popups: true, popupStyle: 'system' } as const;

/** Ann sits at `here`, unless she is away; `app` is open on another computer. */
function devices(isAway: boolean): Device[] {
  // 20 seconds ago falls within the minute that counts as being at work, and 600 seconds ago well
  // outside it.
  const [lately, longAgo] = [fromNow(-20_000), fromNow(-600_000)];
  const atWorkAt = isAway ? longAgo : lately;
  const device = {
    userId: 'ann',
    token: '',
    subscription: null,
    callKey: null,
    sessionId: null,
    atWorkAt,
    showsOrganization: 1,
  };
  // All three share atWorkAt, as it belongs to the person. So home, never used itself, still knows
  // that she is at work elsewhere.
  return [
    { ...device, id: 'here', platform: 'web', usedAt: atWorkAt },
    { ...device, id: 'home', platform: 'web', usedAt: null },
    { ...device, id: 'app', platform: 'desktop', usedAt: longAgo },
  ];
}

// The last three columns are the ids expected in apps, pushed and later. Take the third row: here
// is in front and has a card, so it waits, while home follows whileActive, which is now, and is
// pushed.
test.each([
  ['away', own, 'never', true, false, 'app', 'here home', ''],
  ['waits for her to read it', own, 'wait', false, false, 'app', '', 'here home'],
  ['at once, but not where a card tells it', own, 'now', false, false, 'app', 'home', 'here'],
  ['only when she is away', own, 'never', false, false, 'app', '', 'here'],
  ['the browser shows it instead of a card', system, 'wait', false, false, 'app', 'here', 'home'],
  ['still at work a minute later', own, 'wait', false, true, '', 'home', ''],
  ['gone a minute later', own, 'wait', true, true, '', 'here home', ''],
] as const)('%s', (_, cards, whileActive, isAway, hasWaited, apps, browsers, later) => {
  const plan = planFor({ ...cards, whileActive }, devices(isAway), hasWaited, 'direct');
  const ids = (list: Device[]) => list.map(({ id }) => id).join(' ');
  expect([ids(plan.apps), ids(plan.pushed), ids(plan.later)]).toEqual([apps, browsers, later]);
});

test('a page of another organization has no card to tell it with', () => {
  // With 0 the page in use is no longer in front for these news, so here is pushed at once, while
  // home still waits as the setting says.
  const elsewhere = devices(false).map((device) => ({ ...device, showsOrganization: 0 }));
  const { pushed, later } = planFor({ ...own, whileActive: 'wait' }, elsewhere, false, 'direct');
  expect([pushed, later].map((list) => list.map(({ id }) => id))).toEqual([['here'], ['home']]);
});

test.each([
  ['reminder', false, 'here'],
  ['bounced', false, 'here'],
  ['channel_message', false, ''],
  ['channel_message', true, 'here'],
  ['ticket_discussion', true, 'here'],
  ['direct', true, ''],
] as const)(
  'where she works, the browser tells what no card does: %s, waited: %s',
  (kind, hasWaited, told) => {
    // With whileActive at never, a push to here can come only from its being in use. A direct
    // message has a card and stays silent even after the wait; a channel message is held back
    // first and pushed once it has waited.
    const { pushed } = planFor({ ...own, whileActive: 'never' }, devices(false), hasWaited, kind);
    expect(pushed.filter(({ id }) => id === 'here').map(({ id }) => id)).toEqual(told ? [told] : []);
  },
);

test('a call rings on phones wherever their person is, and on iPhones once', () => {
  const [here] = devices(false);
  if (!here) throw new Error('She sits somewhere.');
  const phone = (platform: Device['platform'], sessionId: string) => ({
    ...here,
    id: platform,
    platform,
    sessionId,
  });
  const phones = [phone('android', 'one'), phone('ios', 'two'), phone('ios_voip', 'two')];
  const pushedTo = (kind: 'call' | 'direct', among: Device[]) =>
    planFor({ ...own, whileActive: 'never' }, among, false, kind).pushed.map(({ id }) => id);
  // The page in use rings by itself and gets no push. Of the two addresses with session two only
  // ios_voip rings; without it, as in the next line, the plain ios address does.
  expect(pushedTo('call', [here, ...phones])).toEqual(['android', 'ios_voip']);
  expect(pushedTo('call', phones.slice(0, 2))).toEqual(['android', 'ios']);
  // Without times she counts as away, or never would keep the message from the phones. The address
  // for calls takes nothing but calls.
  const away = phones.map((device) => ({ ...device, usedAt: null, atWorkAt: null }));
  expect(pushedTo('direct', away)).toEqual(['android', 'ios']);
});
