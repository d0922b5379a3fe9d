/*
 * Checks which items `movedWith` takes along when a column alone is chosen. Each row names the ids
 * expected besides the column's, then the other items on the page; results are compared in page
 * order.
 */
import { expect, test } from 'vitest';
import { idOf, makeItem } from '#shared/boards/testing.ts';
import { movedWith } from './many-items.ts';

/**
 * Covers x from 1000 to 2000.
 */
const column = makeItem('frame', 1, { x: 1000, w: 1000, h: 3000, z: -1 });
/**
 * At x 850 a note ends at 1250, with 250 of its 400 on the column, and goes along; at 750 just 150
 * are, and it stays.
 */
const box = { w: 400, h: 400 };

test.each([
  [
    'a note on it, with the ink on that',
    [2, 3],
    [
      makeItem('note', 2, { x: 1100, y: 100, ...box }),
      makeItem('ink', 3, { x: 1150, y: 150, w: 100, h: 10 }),
    ],
  ],
  [
    'a note that sticks out a little, with ink beyond the edge',
    [2, 3],
    [makeItem('note', 2, { x: 850, y: 100, ...box }), makeItem('ink', 3, { x: 860, y: 150, w: 100, h: 10 })],
  ],
  ['a smaller column within', [2], [makeItem('frame', 2, { x: 1100, y: 100, w: 600, h: 600, z: -2 })]],
  [
    'not what lies on its neighbour, or on another page',
    [],
    [
      makeItem('note', 2, { x: 750, y: 100, ...box }),
      makeItem('note', 3, { x: 1100, pageId: idOf(99), ...box }),
    ],
  ],
  [
    'not the large frame around it, nor a line through all columns',
    [],
    [makeItem('frame', 2, { w: 3000, h: 3000, z: -9 }), makeItem('shape', 3, { y: 500, w: 3000, h: 1 })],
  ],
])('a column takes along %s', (_, along, others) => {
  const moved = movedWith([column, ...others], new Set([column.id])).map(({ id }) => id);
  expect(moved).toEqual([column.id, ...along.map(idOf)]);
});
