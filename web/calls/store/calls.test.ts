/*
 * Drives the call store through `calls`, as screens do, with server events sent by `hear` and
 * answers set in `server.known`. Most checks read `shown()`, four values in a fixed order: the
 * phase, the call the page is in or hears ringing, the one that waits beside it, and the one on
 * hold. `media` lists the connections in the order they were opened, and `server.asked` the
 * requests that went out. Timers are faked, so retries and regular checks run when a test moves
 * the clock.
 */
import { expect, test, vi } from 'vitest';
import { HOUR_MS } from '#shared/vocabulary/durations.ts';
import { callStore, PARKED_CALL, parkedOnDevice } from '#web/foundation/call-state.ts';
import { askBeforeLeaving } from '#web/foundation/device/ask-before-leaving.ts';
import { wipeDevice } from '#web/foundation/device/wipe-device.ts';
import { calls } from './calls.ts';
import { change } from './session.ts';
import {
  accept,
  ann,
  answer,
  ben,
  callOf,
  hear,
  idOf,
  keyOf,
  line,
  media,
  server,
  settle,
  shown,
  withoutCalls,
} from './testing.ts';

vi.mock('../media/call-media.ts', () => import('./testing.ts'));
vi.mock('./tones.ts', () => ({ followWithTones: () => {} }));
withoutCalls();

test('a call that comes while another one rings follows it, unless it has stopped by then', async () => {
  await hear('first', 'ring');
  await hear('second', 'ring');
  await hear('third', 'ring');
  // The third value stays empty although two more calls ring: it is filled beside a call that the
  // person is in, as the last check shows.
  expect(shown()).toEqual(['incoming', 'first', undefined, undefined]);
  await hear('second', 'stop');
  calls.decline();
  await settle();
  expect(shown()).toEqual(['incoming', 'third', undefined, undefined]);
  await calls.accept();
  await hear('second', 'ring');
  expect(shown()).toEqual(['live', 'third', 'second', undefined]);
});

test('who let a call ring hears it when they are rung again, and who declined it does not', async () => {
  await hear('first', 'ring');
  await hear('first', 'stop');
  expect(shown()).toEqual(['idle', undefined, undefined, undefined]);
  // `endCall` puts a call into `finished` unless its reason is 'missed'. The decline below does
  // so, and the ring after it stays unheard.
  await hear('first', 'ring');
  expect(shown()).toEqual(['incoming', 'first', undefined, undefined]);
  calls.decline();
  await hear('first', 'ring');
  expect(shown()).toEqual(['idle', undefined, undefined, undefined]);
});

test('a call that rings while the one on hold is taken back goes on ringing beside it', async () => {
  await accept('first');
  calls.hold();
  await hear('second', 'ring');
  // The second call is 'incoming' when the first is accepted again. `accept` must move it to the
  // waiting place, or it would be overwritten.
  await calls.resumeParked();
  await settle();
  expect(shown()).toEqual(['live', 'first', 'second', undefined]);
  calls.declineWaiting();
});

test('a call of another organization comes back to a page that holds something unfinished', async () => {
  await accept('first');
  calls.hold();
  // While this is set, `makeActive` returns before it asks the server for anything. The call still
  // comes back, because its own device key is enough to read it.
  askBeforeLeaving('a form', true);
  await calls.resumeParked();
  await settle();
  await calls.workWhere(ben);
  askBeforeLeaving('a form', false);
  expect(shown()).toEqual(['live', 'first', undefined, undefined]);
  expect(server.asked).not.toContain('GET /api/v1/me');
});

test('a shared screen gives way to whoever presents next, and not to whom it followed', async () => {
  await accept('first');
  // Not awaited yet: the news of the other presenter has to arrive while the share is still
  // beginning.
  const sharing = calls.shareScreen(true);
  server.known.first = { changes: 5, presenting: { by: ann, kind: 'screen' } };
  await hear('first', 'changed');
  await sharing;
  // The same state, still at 5 changes, is heard once more. That is the presenter whom this share
  // followed, so it stays on. At 7 somebody has presented after it, and it goes off.
  await hear('first', 'changed');
  expect(callStore.get().screenOn).toBe(true);
  server.known.first.changes = 7;
  await hear('first', 'changed');
  expect(callStore.get().screenOn).toBe(false);
});

test('a page that was offline when the caller gave up stops ringing all the same', async () => {
  await hear('first', 'ring');
  const gone = { endedAt: '2027-01-01T10:05:00.000Z', reason: 'hung_up' } as const;
  server.known.first = gone;
  // No 'stop' is heard here. The page has to ask by itself, and finds the end within ten seconds.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(callStore.get()).toMatchObject({ phase: 'idle', endedReason: 'missed' });
  await accept('third');
  await hear('second', 'ring');
  server.known.second = gone;
  await vi.advanceTimersByTimeAsync(10_000);
  // The waiting call goes the same way, without touching the one that is live.
  expect(shown()).toEqual(['live', 'third', undefined, undefined]);
});

test('who was muted still is after the calls have changed places, after a reload and after a merge', async () => {
  await accept('first');
  await calls.setMic(false);
  await accept('second');
  expect(shown()).toEqual(['live', 'second', undefined, 'first']);
  // Being muted is kept for each call by its id, so the second call starts with the microphone on.
  expect(callStore.get().micOn).toBe(true);
  await calls.swap();
  await settle();
  expect(shown()).toEqual(['live', 'first', undefined, 'second']);
  // An empty list means that the microphone was not switched on even for a moment in the new
  // connection.
  expect(media.at(-1)?.sounds).toEqual([]);
  expect(callStore.get().micOn).toBe(false);

  // Somebody else puts their calls together.
  server.known.first = { endedAt: '2027-01-01T10:05:00.000Z', reason: 'merged', mergedInto: idOf('third') };
  // `takeEnd` copies the mute from the first call to the third before it accepts that one. It also
  // ends the first with `hasNext`, so the second stays on hold instead of being taken back.
  await hear('first', 'changed');
  expect(shown()).toEqual(['live', 'third', undefined, 'second']);
  expect(media.at(-1)?.sounds).toEqual([]);
});

test('on hold nobody hears the person any more, whatever the server says', async () => {
  await accept('first');
  server.isDown = true;
  calls.hold();
  // The microphone went on and then off, and the connection is closed, all before the server could
  // be reached.
  expect(media[0]).toMatchObject({ isClosed: true, sounds: [true, false] });
  expect(shown()).toEqual(['idle', undefined, undefined, 'first']);
  await vi.advanceTimersByTimeAsync(14_000);
  // The request is repeated while the server is down, three times by now. Taking the call back
  // must end that: a minute later the count is still three.
  expect(server.asked.filter((request) => request === 'POST first/hold')).toHaveLength(3);
  server.isDown = false;
  await calls.resumeParked();
  await settle();
  expect(shown()).toEqual(['live', 'first', undefined, undefined]);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(server.asked.filter((request) => request === 'POST first/hold')).toHaveLength(3);
});

test('when a call ends the one on hold comes back, and the other person’s end takes back none that has ended', async () => {
  await accept('first');
  await accept('second');
  calls.leave();
  // `endCall` goes on to the call on hold from a timer, so nothing has come back yet when `leave`
  // returns.
  await settle();
  expect(shown()).toEqual(['live', 'first', undefined, undefined]);
  await accept('second');
  server.known.first = { endedAt: '2027-01-01T10:05:00.000Z', reason: 'hung_up' };
  // The call on hold is checked on while another one is live. Its end empties the place and leaves
  // a notice, and the live call goes on.
  await vi.advanceTimersByTimeAsync(20_000);
  expect(shown()).toEqual(['live', 'second', undefined, undefined]);
  expect(callStore.get().notice).toBe('The call on hold has ended.');
});

test('an older answer never takes the place of a newer one', async () => {
  await accept('first');
  server.known.first = { changes: 5, title: 'new' };
  await hear('first', 'changed');
  calls.applyCall({ ...callOf('first'), changes: 4, title: 'old' });
  expect(callStore.get().call?.title).toBe('new');
});

test('a lost connection ends the call, unless the server knows better', async () => {
  await accept('first');
  server.isDown = true;
  media[0]?.options.onLost('lost');
  // `checkWhetherGone` gets no answer from the server in this time, so the call ends here as
  // 'lost'.
  await vi.advanceTimersByTimeAsync(4000);
  expect(callStore.get()).toMatchObject({ phase: 'idle', endedReason: 'lost' });
  expect(callStore.get().error).toContain('could not be connected');
  // The others would wait for whoever is only missing.
  const left = () => server.asked.filter((request) => request === 'POST first/leave').length;
  await vi.advanceTimersByTimeAsync(3000);
  server.isDown = false;
  const before = left();
  await vi.advanceTimersByTimeAsync(60_000);
  // `tellLeft` tries again after each failure and stops at its first success. So there were
  // several tries while the server was down, and exactly one after it came back.
  expect([before > 2, left() - before]).toEqual([true, 1]);
});

test.each(['fails', 'waits for the line'])(
  'whoever is without a line for half a minute stays in the call, where each question %s',
  async (how) => {
    let packets = 0;
    let isBroken = false;
    // The counters grow by 9 at each reading while sound passes. Once `isBroken` is set they stand
    // still, which is how the page notices.
    line.read = () => {
      if (!isBroken) packets += 9;
      return { micOn: true, sent: packets, others: 1, received: packets };
    };
    await accept('first');
    await vi.advanceTimersByTimeAsync(10_000);
    isBroken = true;
    server.isDown = how === 'fails';
    const back = Promise.withResolvers<void>();
    // In the first case requests fail at once. In the second they hang until `back` resolves, as
    // on a line that is silent but not closed.
    vi.stubGlobal('fetch', async (...request: Parameters<typeof answer>) => {
      if (!server.isDown) await back.promise;
      return answer(...request);
    });
    await vi.advanceTimersByTimeAsync(30_000);
    expect(callStore.get().sound?.stage).toBe('reconnecting');
    isBroken = server.isDown = false;
    back.resolve();
    await vi.advanceTimersByTimeAsync(10_000);
    expect(callStore.get()).toMatchObject({ phase: 'live', sound: null });
    // `repair` saw that the line itself was broken and left the connection open. Closed, it could
    // not have been joined again.
    expect(media).toHaveLength(1);

    // The line is there, and nothing passes all the same: a new connection helps.
    isBroken = true;
    await vi.advanceTimersByTimeAsync(10_000);
    // This time the server answers, so `repair` closes the old connection and `comeBack` opens
    // another.
    expect(media.map(({ isClosed }) => isClosed)).toEqual([true, false]);
    // Then the others leave, and nobody is left to be heard.
    line.read = () => ({ micOn: true, sent: null, others: 0, received: null });
    await vi.advanceTimersByTimeAsync(10_000);
    expect(callStore.get().sound).toBeNull();
  },
);

test('one press leads back to a call that broke off, as muted as before, for as long as it lasts', async () => {
  await accept('first');
  await calls.setMic(false);
  const breakOff = async () => {
    server.isDown = true;
    media.at(-1)?.options.onLost('lost');
    await vi.advanceTimersByTimeAsync(60_000);
    server.isDown = false;
  };
  await breakOff();
  expect(shown()[0]).toBe('idle');
  await calls.rejoinLost();
  await settle();
  // Only hanging up clears the mute in `endCall`. A call that broke off keeps it, and `rejoinLost`
  // finds it again.
  expect(callStore.get()).toMatchObject({ phase: 'live', micOn: false });
  expect(media.at(-1)?.sounds).toEqual([]);

  await breakOff();
  // The others ring them again, and nobody hears it.
  await hear('first', 'ring');
  expect(shown()[0]).toBe('incoming');
  await hear('first', 'stop');
  // A ring that stops counts as 'missed', and `lostAfter` keeps the way back for that reason.
  expect(callStore.get().lost).not.toBeNull();
  server.known.first = { endedAt: '2027-01-01T10:05:00.000Z', reason: 'hung_up' };
  await vi.advanceTimersByTimeAsync(10_000);
  expect(callStore.get().lost).toBeNull();
});

test('a camera that is turned off while the connection is made anew stays off', async () => {
  await accept('first');
  await calls.setCamera(true);
  change({ sound: { sent: false, heard: true, stage: 'still' } });
  const repaired = calls.retrySound();
  // Turned off while `retrySound` is under way. `connectAnew` reads `wantsCamera` at its end, so
  // the second connection is never given a camera.
  await calls.setCamera(false);
  await repaired;
  expect(media.map(({ cameras }) => cameras)).toEqual([[true, false], []]);
});

test('a call that cannot be joined says so, and takes nobody out of it elsewhere', async () => {
  server.isDown = true;
  await calls.accept(idOf('first'));
  // Reading the call fails before the state holds any call. `endCall` therefore has nobody to
  // report as gone, and shows the reason because an error comes with it.
  expect(callStore.get()).toMatchObject({ phase: 'idle', endedReason: 'lost' });
});

test('a call on hold outlives a reload for four hours, and no sign-out', async () => {
  await accept('first');
  calls.hold();
  const { at = 0 } = callStore.get().parked ?? {};
  const [hours, minute] = [4 * HOUR_MS, 60_000];
  expect(parkedOnDevice(at + hours - 1)?.callId).toBe(idOf('first'));
  // Kept aside because a reading that is refused also deletes the entry, as the next two checks
  // show.
  const text = localStorage.getItem(PARKED_CALL) ?? '';
  // An entry that lies more than a minute in the future is refused: the clock has been changed. At
  // the other end, four hours less a millisecond still count and exactly four hours do not.
  expect(parkedOnDevice(at - minute - 1)).toBeNull();
  expect(localStorage.getItem(PARKED_CALL)).toBeNull();
  localStorage.setItem(PARKED_CALL, text);
  expect(parkedOnDevice(at + hours)).toBeNull();
  localStorage.setItem(PARKED_CALL, text);
  wipeDevice();
  expect([localStorage.getItem(PARKED_CALL), callStore.get().parked]).toEqual([null, null]);
});

test('whoever answers in another window is not heard in this one any more', async () => {
  await accept('first');
  const [window, witness] = [new BroadcastChannel('varno.call'), new BroadcastChannel('varno.call')];
  const tell = async (name: string) => {
    // A channel does not hear its own messages, so a second one tells when the message has been
    // delivered.
    const told = new Promise((resolve) => witness.addEventListener('message', resolve, { once: true }));
    // oxlint-disable-next-line unicorn/require-post-message-target-origin -- a channel has one origin
    window.postMessage(idOf(name));
    await told;
    await settle();
  };
  // The same call answered elsewhere changes nothing here; another call puts this one on hold.
  await tell('first');
  expect(shown()).toEqual(['live', 'first', undefined, undefined]);
  await tell('second');
  expect(shown()).toEqual(['idle', undefined, undefined, 'first']);
  expect(media[0]?.isClosed).toBe(true);
  // The one on hold is taken back over there, and must not end here.
  await accept('third');
  await tell('first');
  expect(shown()).toEqual(['idle', undefined, undefined, 'third']);
  expect(server.asked).not.toContain('POST first/leave');
  window.close();
  witness.close();
});

test('a call that is put on hold before the server has let the person in stays on hold', async () => {
  await hear('first', 'ring');
  const late = Promise.withResolvers<void>();
  // Holds back only the join, so that the person can put the call on hold while the server is
  // still letting them in.
  vi.stubGlobal('fetch', async (address: string, request?: RequestInit) => {
    if (address.endsWith('/join')) await late.promise;
    return await answer(address, request);
  });
  void calls.accept();
  await settle();
  calls.hold();
  late.resolve();
  await settle();
  expect(shown()).toEqual(['idle', undefined, undefined, 'first']);
  expect(parkedOnDevice()?.deviceKey).toBe(keyOf('first'));
  const changes = server.asked.filter((request) => request.startsWith('POST'));
  // The join is listed when it is let through, after the first hold. That hold came before the
  // page had its key, so `giveBack` has it sent again for the place just given.
  expect(changes).toEqual(['POST first/hold', 'POST first/join', 'POST first/hold']);
});
