/*
 * Checks which colours a page may set for the title bar: valid pairs come back equal, all others
 * as undefined.
 */
import { expect, it } from 'vitest';
import { titleBarColours } from './title-bar.ts';

const symbolColor = '#241b33';

// The array would pass the pattern alone, since test() turns it into a string; the typeof check
// stops it.
it.each([
  [{ color: '#F6f1e7', symbolColor }, true],
  [{ color: 'rgba(255, 255, 255, 0)', symbolColor }, true],
  [{ color: 'rgba(255,255,255,0)', symbolColor }, false],
  [{ color: 'rgba(255, 255, 255, 0.5)', symbolColor }, false],
  [{ color: '#fff', symbolColor }, false],
  [{ color: '#f6f1e7\n', symbolColor }, false],
  [{ color: ['#f6f1e7'], symbolColor }, false],
  [{ color: '#f6f1e7', symbolColor: 'rgba(0, 0, 0, 0)' }, false],
  [{ color: '#f6f1e7' }, false],
  [null, false],
])('%j', (given, isValid) => {
  expect(titleBarColours(given)).toEqual(isValid ? given : undefined);
});
