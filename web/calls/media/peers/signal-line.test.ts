/*
 * Checks how a signal line goes on after silence and after refusal, with fake timers, a made-up
 * event stream and a `fetch` that answers with `status`. Each test starts with an open line, so
 * `told` begins with `true`. It then collects events, openings, losses and refusals in one list,
 * which also proves their order.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { RoomEvent } from '#shared/records/media-rooms.ts';
import { lastStream, MadeUpStream } from '#web/foundation/live/testing.ts';
import { openSignalLine, type SignalLine } from './signal-line.ts';

const ADDRESS = '/api/c/key/signals';

let line: SignalLine;
let told: (RoomEvent['type'] | boolean | 'refused')[];
/** What the server answers to who asks for the place itself. */
let status: number;

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('EventSource', MadeUpStream);
  vi.stubGlobal('fetch', async () => new Response(null, { status }));
  MadeUpStream.all = [];
  told = [];
  status = 204;
  line = openSignalLine(ADDRESS, {
    onEvent: ({ type }) => told.push(type),
    onStatus: (isOpen) => told.push(isOpen),
    onRefused: () => told.push('refused'),
  });
  lastStream().open();
});
afterEach(() => {
  line.close();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const signals = JSON.stringify({ type: 'signals', from: 2, signals: [] });

test('a dead line, which tells nobody, is left for another one that goes on after the last signal', async () => {
  lastStream().tell('room', signals, '41');
  lastStream().tell('beat');
  await vi.advanceTimersByTimeAsync(70_000);
  lastStream().open();
  lastStream().tell('room', signals, '42');
  // The beat carries no id, so the second stream still asks for what follows 41.
  expect(MadeUpStream.all.map(({ path }) => path)).toEqual([ADDRESS, `${ADDRESS}?after=41`]);
  expect(told).toEqual([true, 'signals', false, true, 'signals']);
});

test('a refused line is tried again, unless the place itself is gone', async () => {
  lastStream().fail(true);
  await vi.advanceTimersByTimeAsync(1000);
  expect(MadeUpStream.all).toHaveLength(2);
  // With 204 the first failure only led to another try. Now the place itself answers 403, which
  // ends in `refused`.
  status = 403;
  lastStream().fail(true);
  await vi.advanceTimersByTimeAsync(10);
  expect(told).toEqual([true, false, false, 'refused']);
});
