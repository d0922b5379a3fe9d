/*
 * Checks the pen's way from points to delivered batches, and the conversion of pointer positions
 * to units of the paper. Timers are faked, so waits between batches pass at once and in a fixed
 * order. `penWith` stands in for the server: it records each batch and answers with the arrivals a
 * test lists.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { SketchStroke } from '#shared/records/group-games.ts';
import type { Arrival } from '../use-group-game.ts';
import { createPen, pointIn } from './pen.ts';

const look = { c: 'k', w: 2 } as const;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A pen whose batches arrive as the test says. */
function penWith(...arrivals: Arrival[]) {
  const batches: SketchStroke[][] = [];
  const pen = createPen((strokes) => {
    batches.push(strokes);
    // Once the listed arrivals are used up, every further batch is taken.
    return Promise.resolve(arrivals.shift() ?? 'taken');
  });
  const dots = (count: number) => {
    for (let x = 0; x < count; x++) {
      pen.down(look, [x, 0]);
      pen.up();
    }
  };
  return { pen, batches, dots };
}

test('a long line becomes pieces without a gap, and the same point is there once', async () => {
  const { pen, batches } = penWith();
  pen.down(look, [0, 0]);
  // The move to 0 repeats the point set by `down` and is dropped, which leaves 100 points. The
  // first piece is full at 64 of them, 128 numbers, and the second starts again at 63.
  for (let x = 0; x < 100; x++) pen.move([x, 0]);
  expect(pen.move([99, 0])).toBe(false);
  pen.up();
  await vi.runAllTimersAsync();
  const [first, second] = batches.flat();
  expect([first?.p.length, first?.p.slice(-2), second?.p.slice(0, 4), second?.p.at(-2)]).toEqual([
    128,
    [63, 0],
    [63, 0, 64, 0],
    99,
  ]);
});

test('batches go one at a time, again until they have arrived, and stay on the paper until the game has them', async () => {
  const { pen, batches, dots } = penWith('taken', 'lost', 'lost', 'taken');
  dots(25);
  await vi.advanceTimersByTimeAsync(0);
  expect(batches.map(({ length }) => length)).toEqual([1]);
  // The first dot goes alone, as `up` sends at once. The next 20 leave at 300 ms and are lost, go
  // again at 1300 and are lost, and are taken at 2300. The last 4 would follow at 2600, just after
  // this.
  await vi.advanceTimersByTimeAsync(2500);
  expect(batches.map(({ length }) => length)).toEqual([1, 20, 20, 20]);
  expect(pen.strokes().map(({ p }) => p[0])).toEqual([...Array(25).keys()]);
  await vi.runAllTimersAsync();
  expect(batches.at(-1)).toHaveLength(4);
  pen.shown();
  expect(pen.strokes()).toEqual([]);
  expect(vi.getTimerCount()).toBe(0);
});

test('strokes of a round that is over leave the paper', async () => {
  const { pen, dots } = penWith('late');
  const left: number[] = [];
  pen.whenDropped(() => left.push(pen.strokes().length));
  dots(1);
  await vi.runAllTimersAsync();
  // The stroke is already gone when the callback runs, so painting from there leaves it out.
  expect(left).toEqual([0]);
});

test('a cleared paper stays clear when a batch arrives after all', async () => {
  const { pen, batches, dots } = penWith();
  dots(3);
  pen.clear();
  await vi.runAllTimersAsync();
  // Only the first dot was on its way. The other two were dropped from the queue, so no second
  // batch follows, and the arrival of the first doesn't bring it back.
  expect([pen.strokes(), batches.length]).toEqual([[], 1]);
});

test.each([
  [-20, 30, 0, 100],
  [900, 210, 1000, 1000],
  [110, 110, 500, 500],
])('a pointer at %i, %i is at %i, %i on the paper', (x, y, unitX, unitY) => {
  // The box starts at 10 and is 200 wide, so 30 is 20 in: 20 / 200 of 1000 units is 100. Positions
  // outside end up on the edge.
  expect(pointIn({ left: 10, top: 10, width: 200, height: 200 }, x, y)).toEqual([unitX, unitY]);
  expect(pointIn({ left: 0, top: 0, width: 0, height: 0 }, x, y)).toEqual([0, 0]);
});
