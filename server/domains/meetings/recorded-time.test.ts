import { expect, test } from 'vitest';
import { isAfterEnd, isPausedAt, isWhollyPaused, LATE_MS, recordedSpan } from './recorded-time.ts';

const createdAt = 1_000_000;
const at = (seconds: number) => createdAt + seconds * 1000;
const none = { createdAt, before: undefined };

test('sound that comes late counts for when it was recorded', () => {
  const late = { seq: 5, seconds: 10, secondsAgo: 900 };
  expect(recordedSpan(late, { ...none, now: at(920) })).toEqual({ from: at(10), to: at(20) });
  // The next one follows at once, however long each was on its way.
  const before = { from: at(10), to: at(20) };
  const next = (secondsAgo: number) =>
    recordedSpan({ seq: 6, seconds: 10, secondsAgo }, { now: at(950), createdAt, before }).from;
  expect([next(920.1), next(912), next(940)]).toEqual([at(20), at(21), at(20)]);
});

test('a phone’s pieces tell by their numbers when they were recorded', () => {
  expect(recordedSpan({ seq: 300, seconds: 10 }, { ...none, now: at(5000) })).toEqual({
    from: at(300),
    to: at(310),
  });
  const before = { from: at(300), to: at(310) };
  expect(recordedSpan({ seq: 301, seconds: 4 }, { createdAt, before, now: at(5000) }).from).toBe(at(310));
  // It counts on after a pause, which ended its last piece.
  const pauses = [{ from: at(311), to: at(900) }];
  expect(recordedSpan({ seq: 301, seconds: 4 }, { createdAt, before, now: at(5000), pauses }).from).toBe(
    at(900),
  );
  // A clock that is wrong makes nothing come from the future.
  expect(recordedSpan({ seq: 300, seconds: 10 }, { ...none, now: at(20) }).to).toBe(at(20));
});

test('words from before a pause count, and those after “Sibbo, pause” do not', () => {
  const spoken = [{ from: at(100), to: at(200), late: LATE_MS.spoken }];
  const pressed = [{ from: at(100), to: at(200), late: LATE_MS.pressed }];
  const counts = (second: number, pauses = spoken) => !isPausedAt(at(second), pauses);
  expect([99, 100, 150, 197, 199, 201].map((second) => counts(second))).toEqual([
    true,
    false,
    false,
    false,
    true,
    true,
  ]);
  // A press is told late, and the recording has stopped by itself.
  expect(counts(101, pressed)).toBe(true);
  // Where it was pressed nothing is recorded after it, however late the first piece was.
  const own = [{ from: at(100), to: at(200), late: LATE_MS.own }];
  expect([counts(130, own), counts(130, pressed)]).toEqual([true, false]);
  expect(isWhollyPaused({ from: at(100), to: at(110) }, spoken)).toBe(true);
  expect(isWhollyPaused({ from: at(95), to: at(105) }, spoken)).toBe(false);
  expect(isWhollyPaused({ from: at(92), to: at(101) }, pressed)).toBe(false);
  expect(isWhollyPaused({ from: at(300), to: at(310) }, [...spoken, { ...spoken[0]!, to: null }])).toBe(true);
  expect([
    isAfterEnd({ from: at(10) }, at(9)),
    isAfterEnd({ from: at(12) }, at(9)),
    isAfterEnd({ from: at(12) }, null),
  ]).toEqual([false, true, false]);
});
