/*
 * Tests `connectLive` against a room that is only variables. The mocked `joinRoom` keeps the
 * handlers it is given and notes what is sent. The tests then play the service: `change` alters
 * who is there, `say` delivers a message, and `told` collects what the callbacks heard. Each
 * `join` replaces the people and the handlers, so these helpers speak to the room joined last.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { PresentationMessage } from '#shared/vocabulary/presentation-model.ts';
import type { MediaRoom, RoomEvents, RoomPerson } from '#web/calls/public/media-room.ts';
import { connectLive, type LiveRoomOptions, type LiveViewer, type MeetingChatLine } from './live-room.ts';

let people: RoomPerson[];
let events: RoomEvents;
/** What this page sent. */
let sent: { topic: string; bytes: Uint8Array; reliable: boolean; to?: readonly string[] }[];

// Vitest lifts this above the imports. The variables it uses are read only when the room is joined
// or used, and by then they exist.
vi.mock('#web/calls/public/join-room.ts', () => ({
  joinRoom: async (_: unknown, given: RoomEvents) => {
    events = given;
    return {
      // A function, so that the room sees the list that `change` puts in place later.
      people: () => people,
      send: (topic, bytes, options) => sent.push({ topic, bytes, ...options }),
      publish: async () => {},
      turn: async () => {},
      close: () => {},
    } as Partial<MediaRoom>;
  },
}));

/**
 * The name is the identity without its first two characters: `g-Zoe` becomes `Zoe`.
 */
const person = (identity: string, more: Partial<RoomPerson> = {}): RoomPerson => ({
  identity,
  name: identity.slice(2),
  isLocal: false,
  isSpeaking: false,
  mayPublish: false,
  attributes: {},
  tracks: {},
  ...more,
});
const me = (identity: string, more: Partial<RoomPerson> = {}) => person(identity, { isLocal: true, ...more });

const told = {
  messages: [] as PresentationMessage[],
  chat: [] as MeetingChatLine[],
  viewers: [] as LiveViewer[][],
  other: [] as unknown[],
};
const join = (role: LiveRoomOptions['role'], ...here: RoomPerson[]) => {
  // Has to come before `connectLive`, which looks at the people while it joins and tells the first
  // state before it returns.
  people = here;
  const note = (what: string) => (value: unknown) => told.other.push([what, value]);
  return connectLive({
    url: '/room',
    token: 'key',
    role,
    onMessage: (message) => told.messages.push(message),
    onChat: (line) => told.chat.push(line),
    onParticipants: (viewers) => told.viewers.push(viewers),
    onListeners: note('listeners'),
    onSibbo: note('sibbo'),
    onPresenter: note('presenter'),
    onCanSpeak: note('speak'),
    onLost: note('lost'),
  });
};
const change = (...here: RoomPerson[]) => {
  people = here;
  events.onChange();
};
const say = (from: string, topic: string, message: unknown) =>
  events.onData(from, topic, new TextEncoder().encode(JSON.stringify(message)));

// Empties the lists in place, as `told` itself stays the same object. `people` and `events` need
// no reset, because `join` sets both.
beforeEach(() => {
  sent = [];
  for (const list of Object.values(told)) list.length = 0;
});

test('everybody counts but the assistant, and only what is new is told', async () => {
  const host = me('presenter', { mayPublish: true });
  await join('presenter', host, person('g-Zoe'), person('sibbo'));
  expect(told.other).toEqual([
    ['listeners', 1],
    ['sibbo', 'live'],
    ['presenter', true],
  ]);
  // Speaking is no part of a `LiveViewer`, so the list reads the same as before and is not told
  // again.
  change(host, person('g-Zoe', { isSpeaking: true }), person('sibbo'));
  expect(told.viewers).toHaveLength(1);
  // Two changes at once: a hand goes up and the assistant leaves. The count of listeners stays 1,
  // so it is not repeated.
  change(host, person('g-Zoe', { attributes: { 'varno.hand': '1' } }));
  expect(told.viewers[1]).toMatchObject([{ name: 'Zoe', hand: true, canSpeak: false }]);
  expect(told.other.slice(3)).toEqual([['sibbo', null]]);
});

test('a viewer hears the presenter alone, and chat lines that make sense', async () => {
  const self = me('g-Zoe');
  await join('viewer', self);
  expect(told.other).toContainEqual(['presenter', false]);
  change(self, person('presenter'), person('g-Max'));
  expect(told.other.at(-1)).toEqual(['presenter', true]);
  // Only the presenter's identity may send on this topic, so slide 5 from another viewer is
  // dropped. Of the presenter's own, those that are no object or have no `t` are dropped too.
  say('g-Max', 'varno-presentation', { t: 'slide', slide: 5 });
  for (const bad of ['text', null, { slide: 2 }]) say('presenter', 'varno-presentation', bad);
  say('presenter', 'varno-presentation', { t: 'slide', slide: 1 });
  expect(told.messages).toEqual([{ t: 'slide', slide: 1 }]);

  // The first id has 33 characters where 32 are allowed, the second text is blank, and the third
  // is cut from 600 characters to 500.
  const lines = [
    { id: 'x'.repeat(33), text: 'Hello' },
    { id: 'a', text: ' \n ' },
    { id: 'b', text: 'y'.repeat(600) },
  ];
  for (const line of lines) say('g-Max', 'varno-meeting-chat', line);
  // Somebody who is not among the people has no name to show, so the line is dropped.
  say('nobody', 'varno-meeting-chat', { id: 'c', text: 'Hello' });
  expect(told.chat).toMatchObject([{ id: 'b', from: 'g-Max', name: 'Max', text: 'y'.repeat(500) }]);

  // Permission comes and goes, and each change is told once. Nothing was told on joining, since
  // the start counts as known.
  change({ ...self, mayPublish: true }, person('presenter'));
  change(self, person('presenter'));
  expect(told.other.filter((one) => (one as unknown[])[0] === 'speak')).toEqual([
    ['speak', true],
    ['speak', false],
  ]);
  // Closed for good is no loss of sound.
  events.onLost('ended');
  // A viewer hears of the end twice: as a message, as if the presenter had said it, and as the
  // reason for the loss.
  expect([told.messages.at(-1), told.other.at(-1)]).toEqual([{ t: 'ended' }, ['lost', 'ended']]);
});

test('chat lines reach those whose line broke meanwhile, and nobody who came later', async () => {
  const self = me('g-Zoe');
  const viewer = await join('viewer', self, person('presenter'));
  viewer.sendChat('Which slide?');
  // Max comes after the line was sent, so he is not among those it was meant for. When both are
  // reached, only the presenter gets the same bytes again.
  change(self, person('presenter'), person('g-Max'));
  for (const identity of ['presenter', 'g-Max']) events.onReach(identity);
  expect(sent).toMatchObject([{ bytes: sent[0]?.bytes }, { bytes: sent[0]?.bytes, to: ['presenter'] }]);
  expect(sent).toHaveLength(2);
});

test('a long state goes in pieces that arrive before what is said after it', async () => {
  // 4000 points of about seven characters make some 28,000 bytes. With at most 14,000 in a packet,
  // that takes three pieces or more, and the slide message adds one.
  const marks = { '0': [{ id: 'a', color: '#000000', width: 1, alpha: 1, pts: Array(4000).fill(123.45) }] };
  const state = { slide: 2, black: false, marks };
  const host = await join('presenter', me('presenter'), person('g-Zoe'));
  host.publish({ t: 'state', state }, true);
  host.publish({ t: 'slide', slide: 3 }, true);
  const packets = sent;
  expect(packets.length).toBeGreaterThan(3);
  expect(Math.max(...packets.map(({ bytes }) => bytes.length))).toBeLessThanOrEqual(14_000);

  // This join takes over `events`, so the presenter's packets now go to the viewer's reader.
  const viewer = await join('viewer', me('g-Zoe'), person('presenter'));
  // The line was broken in the middle of an earlier state.
  const [first, ...rest] = packets;
  // The first piece comes twice, as when a state breaks off and is sent anew. The half one must
  // not spoil the whole one.
  for (const packet of [first, ...packets])
    events.onData('presenter', packet?.topic ?? '', packet?.bytes ?? new Uint8Array());
  expect(told.messages).toEqual([
    { t: 'state', state },
    { t: 'slide', slide: 3 },
  ]);
  // Without its first piece the state cannot be read and is dropped, but the slide message after
  // it still arrives as the third.
  for (const { topic, bytes } of rest) events.onData('presenter', topic, bytes);
  expect(told.messages).toHaveLength(3);
  viewer.publish({ t: 'slide', slide: 0 }, true);
  expect(sent).toHaveLength(packets.length);
});
