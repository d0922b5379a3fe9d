/*
 * Runs saved window places against two fixed screens and compares what would be opened: the same
 * place, only its size, or the standard window.
 */
import { expect, it } from 'vitest';
import { placeOnScreen } from './window-bounds.ts';

const size = { width: 900, height: 700 };
/**
 * The second screen lies to the left of the first, so its x values are negative.
 */
const areas = [
  { x: 0, y: 0, width: 1920, height: 1040 },
  { x: -1280, y: 200, width: 1280, height: 984 },
];
const standard = { width: 1280, height: 820, maximized: false };

// The limits are exact: y = -50 still passes and -51 does not, and 941 + 100 = 1041 is just over
// the height of 1040. Without a full size, even `maximized: true` is dropped.
it.each([
  ['where it was', { x: 10, y: 20, ...size }, { x: 10, y: 20, ...size, maximized: false }],
  ['a little over the edge', { x: 600, y: -50, ...size }, { x: 600, y: -50, ...size, maximized: false }],
  ['on the second screen', { x: -900, y: 300, ...size }, { x: -900, y: 300, ...size, maximized: false }],
  ['above the screen', { x: 600, y: -51, ...size }, { ...size, maximized: false }],
  ['on a screen that is gone', { x: 3000, y: 20, ...size, maximized: true }, { ...size, maximized: true }],
  ['with its head out of reach', { x: 10, y: 941, ...size }, { ...size, maximized: false }],
  ['nowhere', { x: null, y: '20', ...size, maximized: 'yes' }, { ...size, maximized: false }],
  ['without a size', { x: 10, y: 20, width: 900, maximized: true }, standard],
  ['not at all', null, standard],
])('a window that was saved %s', (_where, saved, opened) => {
  expect(placeOnScreen(saved, areas)).toEqual(opened);
});
