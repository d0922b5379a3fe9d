/*
 * Checks the breath arithmetic, the reading of kept choices and the drawing of scenes. The drawing
 * tests need no real canvas: paper() replaces the 2D context and counts strokes, and the test of
 * speed also hands out the animation frames itself.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { loadBreathePrefs } from './breathe-prefs.ts';
import { breathAt, breathingTips } from './breathing.ts';
import { drawBreathingScene } from './scenes/draw-scene.ts';

afterEach(() => {
  localStorage.clear();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

test('ten seconds are one breath, each with a tip until all are told', () => {
  const line = (second: number) => {
    const { cue, count, seconds } = breathAt('calm', second);
    return `${cue} ${count}/${seconds}`;
  };
  expect([0, 3, 4, 9, 10].map(line)).toEqual(['in 1/4', 'in 4/4', 'out 1/6', 'out 6/6', 'in 1/4']);
  expect(breathAt('even', 5)).toMatchObject({ cue: 'out', count: 1, seconds: 5 });
  // An even breath lasts 10 seconds, so second 69 gives index 6, the last of the seven tips, and
  // 70 gives index 7, past the end.
  expect([0, 9, 10, 69, 70, 599].map((second) => breathAt('even', second).tip)).toEqual([
    breathingTips[0],
    breathingTips[0],
    breathingTips[1],
    breathingTips[6],
    undefined,
    undefined,
  ]);
});

// Each field is judged alone, so snow survives beside a bad pace and length. Every object inherits
// toString, which is why only own keys may count, and the text "2" is not the number 2.
test.each([
  [null, { pace: 'calm', mins: 5, scene: 'ocean' }],
  ['{"pace":"hasty","mins":7,"scene":"snow"}', { pace: 'calm', mins: 5, scene: 'snow' }],
  ['{"pace":"toString","mins":"2","scene":["rain"]}', { pace: 'calm', mins: 5, scene: 'ocean' }],
  ['{"pace":"even","mins":10}', { pace: 'even', mins: 10, scene: 'ocean' }],
  ['null', { pace: 'calm', mins: 5, scene: 'ocean' }],
  ['nonsense', { pace: 'calm', mins: 5, scene: 'ocean' }],
])('of what is kept (%s) each valid choice counts', (kept, prefs) => {
  if (kept !== null) localStorage.setItem('varno.breathe', kept);
  expect(loadBreathePrefs()).toEqual(prefs);
});

/** A canvas that only notes how often it rained on it: above the ground, and on it. */
function paper() {
  let frames = 0;
  // Every property is a function that answers this same object, so chained calls of any depth
  // work.
  const nothing = new Proxy({}, { get: () => () => nothing, set: () => true });
  const context = new Proxy(
    {},
    {
      get: (_, name) => {
        // One picture of rain strokes twice, so each stroke counts half.
        if (name === 'stroke') frames += 0.5;
        return name === 'canvas' ? { width: 1, height: 1 } : () => nothing;
      },
      set: () => true,
    },
  );
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue(context as never);
  return { canvas: document.createElement('canvas'), frames: () => frames };
}

test.each([60, 120, 144])('on a screen of %s frames a second a scene moves as fast', (rate) => {
  const { canvas, frames } = paper();
  const waiting: FrameRequestCallback[] = [];
  // push answers the new length, which serves as the frame's id; cancelling ignores it and empties
  // the queue.
  vi.stubGlobal('requestAnimationFrame', (callback: FrameRequestCallback) => waiting.push(callback));
  vi.stubGlobal('cancelAnimationFrame', () => waiting.splice(0));
  const stop = drawBreathingScene(canvas, 'rain', false);
  for (let frame = 0; frame < 2 * rate; frame += 1) {
    // No screen is exact.
    waiting.shift()?.(1000 + (1000 * frame) / rate + (frame % 3));
  }
  // Two seconds at 60 pictures a second make 120, whatever the rate of the screen; the margin
  // takes up the uneven frame times.
  expect(Math.abs(frames() - 120)).toBeLessThan(4);
  stop();
  expect(waiting).toEqual([]);
});

test('where nothing may move, there is one picture, and another one for another size', () => {
  const { canvas, frames } = paper();
  const stop = drawBreathingScene(canvas, 'rain', true);
  expect(frames()).toBe(1);
  window.dispatchEvent(new Event('resize'));
  expect(frames()).toBe(2);
  stop();
  window.dispatchEvent(new Event('resize'));
  expect(frames()).toBe(2);
});
