/*
 * Takes one palm guard through a pen's visit with made-up times, then checks pointer intents
 * against a table. The touches share the guard's state, so their order matters.
 */
import { expect, test } from 'vitest';
import { createPalmGuard } from './palm-guard.ts';
import { classifyPointer } from './pointers.ts';

test('hands that rest beside a pen draw nothing', () => {
  const guard = createPalmGuard();
  const touch = (at: number, { size = 20, isPenKnown = true } = {}) =>
    guard.touchDown(at, size, 10, at, isPenKnown);
  expect([touch(0), touch(1, { size: 100, isPenKnown: false })]).toEqual([false, true]);
  guard.penDown(1000);
  expect(touch(1100, { isPenKnown: false })).toBe(true);
  expect(guard.blocksTouchClick(1200)).toBe(true);
  guard.penUp(2000);
  // The pen left at 2000. At 3400 only 1400 ms have passed, under the 1500 after contact, so it is
  // a palm; at 3600 it is a finger.
  expect([touch(3400), touch(3600), touch(2100, { isPenKnown: false })]).toEqual([true, false, false]);
  expect(guard.blocksTouchClick(5000)).toBe(false);
});

test.each([
  ['pen', 0, 1, false, 'draw'],
  ['pen', 5, 32, false, 'erase'],
  ['touch', 0, 1, false, 'draw'],
  ['touch', 0, 1, true, 'pan'],
  ['mouse', 0, 1, true, 'draw'],
  ['mouse', 1, 4, false, 'pan'],
  ['mouse', 3, 8, false, 'ignore'],
] as const)('a press of %s with button %i', (pointerType, button, buttons, isPenKnown, intent) => {
  expect(classifyPointer({ pointerType, button, buttons }, isPenKnown)).toBe(intent);
});
