import { expect, test } from 'vitest';
import type { SlideMark } from '../rules/marks.ts';
import { shapeSegments } from './presentation-model.ts';

test('shapes are straight lines: an arrow has a head where it has a length', () => {
  const linesOf = (shape: SlideMark['shape'], pts = [10, 10, 110, 10]) =>
    shapeSegments({ id: 'a', color: '#000000', width: 2, alpha: 1, pts, shape });
  expect(linesOf('rect', [30, 40, 10, 20])).toEqual([
    { pts: [10, 20, 30, 20, 30, 40, 10, 40], closed: true },
  ]);
  const [shaft, head] = linesOf('arrow');
  expect(shaft?.pts).toEqual([10, 10, 110, 10]);
  expect(head?.pts.slice(2, 4)).toEqual([110, 10]);
  expect(Math.hypot((head?.pts[0] ?? 0) - 110, (head?.pts[1] ?? 0) - 10)).toBeCloseTo(12);
  expect(linesOf('arrow', [5, 5, 5, 5])).toHaveLength(1);
  expect(linesOf('ellipse').map(({ pts, closed }) => [pts.length / 2, closed])).toEqual([[48, true]]);
  expect(linesOf(undefined)).toEqual([]);
});
