/*
 * Plays pointer events into `createSlideInk` and checks the messages it tells and the mark it
 * shows in hand. Two clocks run apart: `now` gives events their time, which decides about laser,
 * palms and swipes, while the fake timers release the ink that waits. `told`, `drawing`, `marks`
 * and `now` are shared by the helpers and start anew before each test.
 */
import type { PointerEvent } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { SlideMark } from '#shared/rules/marks.ts';
import {
  createSlideInk,
  type SlideInkMessage,
  type SlideInkPlace,
  type SlideInkSurface,
  type SlideInkTool,
} from './slide-ink.ts';
import type { ZoomView } from './zoom-view.ts';

let told: SlideInkMessage[];
let drawing: SlideMark | null;
let marks: SlideMark[];
let now: number;

/**
 * `marksOn` reads `marks` when it is called, so a test can set them before or after this.
 */
const start = (more: Partial<SlideInkPlace> = {}) =>
  createSlideInk(
    { tell: (message) => told.push(message), marksOn: () => marks, longestStroke: 1200, digits: 1, ...more },
    ({ mark }) => {
      drawing = mark;
    },
  );

/** The page shows at half its size: a pixel of the screen covers two units. */
const box = { left: 100, top: 0, width: 500, height: 250 };
const frame = { getBoundingClientRect: () => box } as unknown as Element;
const surface = (tool: SlideInkTool, slide = 0): SlideInkSurface => ({
  ink: { tool, color: '#e0312b' },
  slide,
  page: { w: 1000, h: 500 },
  frame: () => frame,
});
/**
 * Takes pixels from the frame's corner and adds its left edge of 100, so `at(10, 10)` is the point
 * 20, 20 on the page. Each call moves the time on by 10 ms, also where a test only wants a place.
 */
const at = (x: number, y: number, more: object = {}) => {
  now += 10;
  const clientX = 100 + x;
  const event = {
    pointerId: 1,
    pointerType: 'mouse',
    button: 0,
    clientX,
    clientY: y,
    timeStamp: now,
    ...more,
  };
  return {
    ...event,
    currentTarget: { setPointerCapture: () => {} },
    nativeEvent: event,
  } as unknown as PointerEvent;
};
/** What was told, by its kind. */
const kinds = () => told.map(({ t }) => t).join(' ');
const marksTold = () => told.flatMap((message) => (message.t === 'mark' ? [message.mark] : []));

beforeEach(() => {
  vi.useFakeTimers();
  told = [];
  marks = [];
  drawing = null;
  now = 10_000;
});
afterEach(() => {
  expect(vi.getTimerCount(), 'a timer is left after drawing').toBe(0);
  vi.useRealTimers();
});

test('a stroke goes out in small pieces while it grows, and whole at its end', () => {
  const pen = start();
  pen.down(at(10, 10), surface('pen'));
  pen.move(at(20, 10));
  vi.advanceTimersByTime(50);
  // Nearer than a pixel it is no new point, and beside the page it is the page's edge.
  pen.move(at(20.2, 10));
  // The step before was 0.4 units, less than the 1.5 that 0.75 pixels make here. This one lands on
  // y = 0, and `up` sends it without waiting for the timer.
  pen.move(at(20, -30));
  expect(drawing?.pts).toEqual([20, 20, 40, 20, 40, 0]);
  pen.up(at(20, -30));
  const whole = told.pop();
  expect(told).toMatchObject([
    { t: 'ink', pts: [20, 20] },
    { t: 'ink', pts: [40, 20] },
    { t: 'ink', pts: [40, 0] },
  ]);
  expect(whole).toMatchObject({ t: 'mark', mark: { pts: [20, 20, 40, 20, 40, 0], width: 3, alpha: 1 } });
  expect(drawing).toBeNull();
});

test('a very long stroke becomes two that meet', () => {
  const pen = start();
  pen.down(at(0, 0), surface('highlight'));
  // The start and 599 moves make 600 points, or 1200 numbers, so the first mark ends there. Its
  // last point opens the second, which is full after 599 more moves, and a third takes the rest.
  for (let x = 1; x < 1500; x++) pen.move(at(x % 400, Math.floor(x / 400)));
  pen.up(at(0, 0));
  const [first, second, third] = marksTold();
  expect(first?.pts).toHaveLength(1200);
  expect(second?.pts.slice(0, 2)).toEqual(first?.pts.slice(-2));
  expect(third?.id).not.toBe(second?.id);
});

// Offsets are in pixels. For the square, -10 by 40 units becomes -40 by 40: the longer side
// counts, and each keeps its direction. The arrow's 200 by 60 units are 208.8 long, and that
// length is laid level from 20. The end comes from the last move, as `up` does not read its own
// place for a shape.
test.each<[string, SlideInkTool, [number, number], object, number[] | null]>([
  ['a rectangle', 'rect', [50, 20], {}, [20, 20, 120, 60]],
  ['a square', 'rect', [-5, 20], { shiftKey: true }, [20, 20, -20, 60]],
  ['an arrow that is almost level', 'arrow', [100, 30], { shiftKey: true }, [20, 20, 228.8, 20]],
  ['a slip of the hand', 'rect', [2, 1], {}, null],
])('%s', (_, tool, [dx, dy], keys, corners) => {
  const pen = start();
  pen.down(at(10, 10), surface(tool));
  pen.move(at(10 + dx, 10 + dy, keys));
  pen.up(at(10 + dx, 10 + dy));
  // Its first sight went out, so a slip has to be taken back.
  if (!corners) expect(kinds()).toBe('mark erase');
  else expect(marksTold().at(-1)?.pts).toEqual(corners);
});

test('the eraser names each mark once, and the laser is not told of at every move', () => {
  marks = [{ id: 'old', color: '#000000', width: 4, alpha: 1, pts: [0, 100, 1000, 100] }];
  const pen = start();
  // From 20 to 180 units the way is checked in ten steps of 16, and the fifth meets the line at
  // 100. `marks` stays as it is, so only the ids already named keep the later crossings quiet.
  pen.down(at(10, 10), surface('eraser'));
  // It jumps over the line.
  for (const y of [90, 10, 90]) pen.move(at(10, y));
  pen.up(at(10, 50));
  expect(told).toEqual([{ t: 'erase', slide: 0, ids: ['old'] }]);

  told = [];
  pen.down(at(10, 10), surface('laser'));
  // With 10 ms between moves and 40 ms between messages, the fourth and the eighth are told. The
  // start and the end make it four.
  for (let x = 1; x <= 8; x++) pen.move(at(x, 10));
  pen.up(at(8, 10));
  expect(kinds()).toBe('laser laser laser laser');
  expect(told.at(-1)).toMatchObject({ x: null, y: null });
});

test('a pen takes the place of the hand that lies beside it, and no second finger draws', () => {
  const pen = start();
  const [palm, tip] = [
    { pointerId: 1, pointerType: 'touch' },
    { pointerId: 2, pointerType: 'pen' },
  ];
  pen.down(at(10, 10, palm), surface('pen'));
  pen.down(at(90, 90, { ...palm, pointerId: 3 }), surface('pen'));
  expect(drawing?.pts).toEqual([20, 20]);
  // This drops the palm's stroke, hence the `erase`. The palm's last touch comes so soon after the
  // pen that it begins nothing.
  pen.down(at(50, 50, tip), surface('pen'));
  pen.move(at(60, 50, palm));
  pen.move(at(60, 50, tip));
  pen.up(at(60, 50, tip));
  pen.down(at(10, 10, palm), surface('pen'));
  expect(drawing).toBeNull();
  expect(marksTold().map(({ pts }) => pts)).toEqual([[100, 100, 120, 100]]);
  expect(kinds()).toBe('ink erase ink ink mark');
});

test('two fingers look closer and leave nothing drawn; a resting hand beside a pen does neither', () => {
  const views: [ZoomView | null, boolean][] = [];
  const pen = start({ onZoom: (view, isOver) => views.push([view, isOver]) });
  const [one, other] = [1, 2].map((pointerId) => ({ pointerType: 'touch', pointerId }));
  const pinch = () => {
    pen.down(at(100, 100, one), surface('pen'));
    pen.down(at(200, 100, other), surface('pen'));
    // The fingers go from 100 to 200 pixels apart around the same middle, 300, 200 on the page. At
    // twice the size 500 by 250 units fit, so the view starts at 150, 100.
    pen.move(at(50, 100, one));
    pen.move(at(250, 100, other));
  };
  pinch();
  // What lay between the fingers still does, twice as large.
  expect(views.at(-1)).toEqual([{ x: 150, y: 100, z: 2 }, false]);
  pen.up(at(50, 100, one));
  pen.move(at(300, 100, other));
  pen.up(at(300, 100, other));
  expect(views.at(-1)).toEqual([{ x: 150, y: 100, z: 2 }, true]);
  expect([kinds(), drawing]).toEqual(['ink erase', null]);

  told = [];
  pinch();
  pen.down(at(20, 20, { pointerType: 'pen', pointerId: 3 }), surface('pen'));
  expect(views.at(-1)).toEqual([null, true]);
  views.length = 0;
  // The pen stands still for long, and the hand moves.
  now += 5000;
  // The time since the pen was last heard of is over, so here it is the pen's unfinished stroke
  // that keeps the hand out.
  pen.down(at(100, 200, { pointerType: 'touch', pointerId: 4 }), surface('pen'));
  pen.move(at(60, 100, one));
  pen.move(at(30, 20, { pointerType: 'pen', pointerId: 3 }));
  pen.up(at(30, 20, { pointerType: 'pen', pointerId: 3 }));
  expect(views).toEqual([]);
  expect(marksTold().map(({ pts }) => pts)).toEqual([[40, 40, 60, 40]]);
});

test('only a quick swipe with the laser pointer turns the page', () => {
  const turns: number[] = [];
  const pen = start({ onSwipe: (step) => turns.push(step) });
  const swipe = (pixels: number, ms: number) => {
    pen.down(at(200, 10), surface('laser'));
    // `at` adds its own 10 ms, so the swipes take 210, 210, 110 and 910 ms. The third is too short
    // at 40 pixels, and the last too slow.
    now += ms;
    pen.up(at(200 + pixels, 10));
  };
  swipe(-60, 200);
  swipe(60, 200);
  swipe(-40, 100);
  swipe(-300, 900);
  expect(turns).toEqual([1, -1]);
});
