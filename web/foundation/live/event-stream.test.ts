/*
 * Drives keepStreamOpen on fake timers against a made-up EventSource and checks when it opens
 * another stream and what it tells its owner. Statuses, 'missed' and 'doubt' all land in the one
 * list `told`, so a test also proves their order across callbacks. Before each test a new stream
 * is opened, and afterwards it is closed while the fakes still stand.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { keepStreamOpen, type LiveStatus } from './event-stream.ts';
import { lastStream as last, MadeUpStream as Stream } from './testing.ts';

let told: (LiveStatus | 'missed' | 'doubt')[];
let stop: () => void;

beforeEach(() => {
  vi.useFakeTimers();
  // Must come before keepStreamOpen, which makes its first EventSource at once.
  vi.stubGlobal('EventSource', Stream);
  Stream.all = [];
  told = [];
  stop = keepStreamOpen({
    onStatus: (status) => told.push(status),
    onMissed: () => told.push('missed'),
    onDoubt: () => told.push('doubt'),
    onOpen: () => {},
    onEvent: () => {},
    onPlace: () => {},
  });
});
afterEach(() => {
  stop();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('a refused stream is tried again after 3, 6, 12, 24 and then every 30 seconds, anew after each success', () => {
  const waits = () => {
    last().fail(true);
    const [before, start] = [Stream.all.length, Date.now()];
    while (Stream.all.length === before) vi.advanceTimersByTime(1000);
    return (Date.now() - start) / 1000;
  };
  // The wait starts at 3 seconds and doubles: 3, 6, 12, 24. The next would be 48, so the limit of
  // 30 takes over.
  expect([waits(), waits(), waits(), waits(), waits(), waits()]).toEqual([3, 6, 12, 24, 30, 30]);
  last().open();
  expect(waits()).toBe(3);
});

test('only a stream that the page made anew has missed something, once', () => {
  last().open();
  last().fail(false);
  last().open();
  expect(told).toEqual(['live', 'live']);
  last().fail(true);
  vi.advanceTimersByTime(3000);
  last().open();
  last().fail(false);
  last().open();
  // The refusal brings 'doubt'. The stream made after it brings 'live' and then 'missed' when it
  // first opens, but just 'live' when it opens again.
  expect(told).toEqual(['live', 'live', 'doubt', 'live', 'missed', 'live']);
  last().tell('reset');
  expect(told.slice(-2)).toEqual(['missed', 'doubt']);
});

test('a loss shows after five seconds, however many errors it brings, and a short one never', () => {
  last().open();
  last().fail(false);
  vi.advanceTimersByTime(4000);
  last().open();
  vi.advanceTimersByTime(10_000);
  expect(told).toEqual(['live', 'live']);
  last().fail(false);
  vi.advanceTimersByTime(3000);
  // A second error must not start the five seconds anew: 3 + 2 seconds count from the first one.
  last().fail(false);
  vi.advanceTimersByTime(2000);
  expect(told.at(-1)).toBe('reconnecting');
});

test('a dead line, which tells nobody, is left for another one that goes on from the same place', () => {
  last().open();
  // An older server has no beats, and is quiet for as long as nothing happens.
  vi.advanceTimersByTime(300_000);
  expect(Stream.all).toHaveLength(1);
  last().tell('place', '', 'run.7.ann');
  for (const _ of [1, 2, 3]) {
    last().tell('beat');
    vi.advanceTimersByTime(20_000);
  }
  expect(Stream.all).toHaveLength(1);
  // With the 20 seconds since the last beat this makes 60, past the 50 seconds of silence that a
  // stream with beats is allowed.
  vi.advanceTimersByTime(40_000);
  expect(Stream.all.map(({ path }) => path)).toEqual(['/api/v1/events', '/api/v1/events?after=run.7.ann']);
  vi.advanceTimersByTime(5000);
  expect(told).toEqual(['live', 'reconnecting']);
  last().open();
  expect(told.slice(2)).toEqual(['live']);
});

test('a closed stream stays closed', () => {
  last().fail(true);
  // Must also cancel the try that the refusal has set for 3 seconds later.
  stop();
  vi.advanceTimersByTime(60_000);
  expect(Stream.all).toHaveLength(1);
  expect(told).toEqual(['doubt']);
});
