/*
 * Checks the state that a presentation's messages build up, and the helpers for shape outlines,
 * typed codes and elapsed time. Table rows each give a state, one message and the state that must
 * follow, and also show that neither input is altered. A longer run of messages then goes through
 * a single follower, which has to remember what was finished or erased. `stroke` and `on` build
 * the marks and states for both.
 */
import { expect, test } from 'vitest';
import type { SlideMark } from '../rules/marks.ts';
import { HOUR_MS } from './durations.ts';
import {
  applyPresentationMessage,
  formatElapsed,
  initialPresentationState,
  type PresentationMessage,
  type PresentationState,
  parseJoinCode,
  presentationFollower,
  shapeSegments,
} from './presentation-model.ts';

test('shapes are straight lines: an arrow has a head where it has a length', () => {
  const linesOf = (shape: SlideMark['shape'], pts = [10, 10, 110, 10]) =>
    shapeSegments({ id: 'a', color: '#000000', width: 2, alpha: 1, pts, shape });
  // The drag goes from bottom right to top left, yet the corners come out sorted, starting at the
  // smallest x and y.
  expect(linesOf('rect', [30, 40, 10, 20])).toEqual([
    { pts: [10, 20, 30, 20, 30, 40, 10, 40], closed: true },
  ]);
  const [shaft, head] = linesOf('arrow');
  expect(shaft?.pts).toEqual([10, 10, 110, 10]);
  expect(head?.pts.slice(2, 4)).toEqual([110, 10]);
  // The shaft is 100 long and the width 2, so a side of the head is min(100 / 2, max(12, 6 * 2)) =
  // 12. Sine and cosine round, hence `toBeCloseTo`.
  expect(Math.hypot((head?.pts[0] ?? 0) - 110, (head?.pts[1] ?? 0) - 10)).toBeCloseTo(12);
  expect(linesOf('arrow', [5, 5, 5, 5])).toHaveLength(1);
  expect(linesOf('ellipse').map(({ pts, closed }) => [pts.length / 2, closed])).toEqual([[48, true]]);
  expect(linesOf(undefined)).toEqual([]);
});

const stroke = (id: string, ...pts: number[]): SlideMark => ({
  id,
  color: '#e0312b',
  width: 3,
  alpha: 1,
  pts,
});
const on = (slide: number, more: Partial<PresentationState> = {}): PresentationState => ({
  ...initialPresentationState,
  slide,
  ...more,
});
const zoomed = { x: 10, y: 10, z: 2 };
const drawn = { '1': [stroke('a', 1, 1), stroke('b', 2, 2)] };

test.each<[string, PresentationState, PresentationMessage, PresentationState]>([
  [
    'another slide shows whole',
    on(0, { black: true, view: zoomed, marks: drawn }),
    { t: 'slide', slide: 1 },
    on(1, { black: true, marks: drawn }),
  ],
  ['a view of another slide counts for nothing', on(0), { t: 'view', slide: 1, view: zoomed }, on(0)],
  [
    'a view that is not zoomed is none',
    on(1, { view: zoomed }),
    { t: 'view', slide: 1, view: { ...zoomed, z: 1 } },
    on(1),
  ],
  [
    'ink goes on where it was, in its own colour',
    on(1, { marks: drawn }),
    { t: 'ink', slide: 1, ...stroke('a', 5, 5), color: '#000000' },
    on(1, { marks: { '1': [stroke('a', 1, 1, 5, 5), stroke('b', 2, 2)] } }),
  ],
  [
    'a finished mark lies on top',
    on(1, { marks: drawn }),
    { t: 'mark', slide: 1, mark: stroke('a', 9, 9) },
    on(1, { marks: { '1': [stroke('b', 2, 2), stroke('a', 9, 9)] } }),
  ],
  [
    'nothing is left of the last mark',
    on(1, { marks: drawn }),
    { t: 'erase', slide: 1, ids: ['b', 'a'] },
    on(1),
  ],
  [
    'a whole state leaves nothing of the old one',
    on(1, { copyAllowed: true, openMic: true, view: zoomed }),
    { t: 'state', state: on(2) },
    on(2),
  ],
  ['what a newer presenter tells changes nothing', on(1), { t: 'sparkle' } as never, on(1)],
])('%s', (_name, before, message, after) => {
  const [kept, sent] = [structuredClone(before), structuredClone(message)];
  const result = applyPresentationMessage(before, message);
  expect(result).toEqual(after);
  // Runs after the comparison, since it spoils the result on purpose: a `pts` array shared with
  // `before` or `message` would get the extra 0 too and differ from its clone. Rows share `drawn`,
  // so a leak would also reach later rows.
  for (const mark of Object.values(result.marks).flat()) mark.pts.push(0);
  expect([before, message]).toEqual([kept, sent]);
});

test('ink that comes too late leaves no stray line', () => {
  const apply = presentationFollower();
  const late = (id: string): PresentationMessage => ({ t: 'ink', slide: 1, ...stroke(id, 7, 7) });
  const messages: PresentationMessage[] = [
    late('a'),
    { t: 'mark', slide: 1, mark: stroke('a', 7, 7, 8, 8) },
    late('a'),
    { t: 'erase', slide: 1, ids: ['a', 'b'] },
    late('b'),
    { t: 'state', state: on(1, { marks: { '1': [stroke('c', 1, 1)] } }) },
    late('c'),
    late('d'),
  ];
  // One `apply` must serve the whole run, as it holds the ids that are over. The second `a` comes
  // after its mark, `b` after its erasure, though it was never drawn, and `c` after a state that
  // contained it: these are dropped. Only `d` is new.
  const end = messages.reduce(apply, on(1));
  expect(end.marks).toEqual({ '1': [stroke('c', 1, 1), stroke('d', 7, 7)] });
});

/**
 * Five characters nine times make 45, cut to the 43 of a link key; upper and lower case, digit,
 * hyphen and underscore all occur.
 */
const linkKey = 'Ab3-_'.repeat(9).slice(0, 43);
test.each<[string, string | null]>([
  [' abc-def\n', 'ABCDEF'],
  ['ABC DEF', 'ABCDEF'],
  ['ABCDE', null],
  ['ABCDE1', null],
  ['OBCDEF', null],
  [`Follow here: https://varno.example/p/${linkKey}?from=mail`, linkKey],
  [`https://varno.example/p/${linkKey}x`, null],
  [linkKey, linkKey],
])('%s is the code or key %s', (typed, key) => {
  expect(parseJoinCode(typed)).toBe(key);
});

test.each([
  [-5, '0:00'],
  [61_000, '1:01'],
  [HOUR_MS, '1:00:00'],
])('%i ms read %s', (ms, text) => {
  expect(formatElapsed(ms)).toBe(text);
});
