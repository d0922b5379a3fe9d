/*
 * Pins down exact path strings, hit distances and copy names, so that a change in rounding or
 * tolerance shows here.
 */
import { expect, test } from 'vitest';
import { hitTestMark, type InkMark, markedUpName, smoothMarkPath } from './marks.ts';

test('a stroke bends between its points and ends where the pen did', () => {
  expect(smoothMarkPath([10, 20])).toBe('M 10 20 L 10.01 20');
  expect(smoothMarkPath([0, 0, 5.555, 4])).toBe('M 0 0 L 5.56 4');
  // Inner points become control points, and the curves meet halfway between them: (10, 0) and (10,
  // 10) meet at (10, 5), then (10, 10) and (20, 10) at (15, 10).
  expect(smoothMarkPath([0, 0, 10, 0, 10, 10, 20, 10])).toBe('M 0 0 Q 10 0 10 5 Q 10 10 15 10 L 20 10');
  expect(smoothMarkPath([1, 2, 3, 4], (x, y) => [y, -x])).toBe('M 2 -1 L 4 -3');
});

test('the eraser finds strokes by their width and notes by their box', () => {
  const ink: InkMark = {
    kind: 'ink',
    id: 'i',
    page: 0,
    color: '#000000',
    width: 4,
    alpha: 1,
    pts: [0, 0, 100, 0],
  };
  // Half the width of 4 plus a slack of 1 gives a reach of 3, so 3 still touches and 5 does not.
  expect([2, 3, 5].map((y) => hitTestMark(ink, 50, y, 1))).toEqual([true, true, false]);
  expect(hitTestMark({ ...ink, pts: [5, 5] }, 5, 8, 1)).toBe(true);
  const note = {
    kind: 'text',
    id: 'n',
    page: 0,
    color: '#000000',
    size: 10,
    x: 20,
    y: 20,
    text: '',
  } as const;
  // An empty note is still size / 2 = 5 wide. From x = 20 with a slack of 4, it is hit from 16 to
  // 29.
  expect([15, 17, 28, 30].map((x) => hitTestMark(note, x, 20, 4))).toEqual([false, true, true, false]);
});

test('a marked-up copy is named after what it shows', () => {
  const names = [
    ['report.pdf', 'pdf'],
    ['report (marked up).pdf', 'pdf'],
    ['.env'],
    ['photo.heic', 'jpg'],
  ] as const;
  expect(names.map(([name, ext]) => markedUpName(name, ext))).toEqual([
    'report (marked up).pdf',
    'report (marked up).pdf',
    '.env (marked up)',
    'photo (marked up).jpg',
  ]);
});
