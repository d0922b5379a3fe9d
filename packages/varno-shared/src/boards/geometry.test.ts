/*
 * Checks the geometry of the board with plain numbers: the view and its zoom, which item lies
 * under a point, handles and resizing, the box of a drag, and when a note counts as empty. Nothing
 * is drawn; each test builds its few items with `makeItem` and compares coordinates that can be
 * worked out by hand.
 */
import { expect, it } from 'vitest';
import { handleAt, itemHandles, resizeBox } from './handles.ts';
import {
  contentBounds,
  isEmptyNote,
  itemAt,
  itemBounds,
  itemCorners,
  shapeOutlineDistance,
} from './item-geometry.ts';
import { placementBox } from './placing.ts';
import { fitBoardView } from './sections.ts';
import { makeItem } from './testing.ts';
import { fitViewport, keepViewOnBoard, NO_INSETS, screenToBoard, zoomAt } from './view.ts';

it('zooms about a point, and not past the limits', () => {
  const view = { x: 100, y: 50, z: 1 };
  const closer = zoomAt(view, 2, 300, 200, 0.1, 6);
  // The board point under the pointer has to be the same before and after.
  expect(screenToBoard(closer, 300, 200)).toEqual(screenToBoard(view, 300, 200));
  expect(zoomAt({ ...view, z: 6 }, 2, 0, 0, 0.1, 6)).toEqual({ ...view, z: 6 });
  expect(keepViewOnBoard({ x: 1e6, y: -1e6, z: 1 }, 1000, 800, 0.1)).toEqual({ x: 7880, y: -680, z: 1 });
});

it('fits a box below what floats over it', () => {
  const box = { x: 0, y: 0, w: 100, h: 100 };
  // The middle of the 1000 wide screen falls on 50, the middle of the box. Its top edge ends up 76
  // down: the 60 that are covered and 16 more.
  expect(fitViewport(box, 1000, 800, { ...NO_INSETS, top: 60 }, 0.1, 1, 'top')).toEqual({
    x: -450,
    y: -76,
    z: 1,
  });
});

it('starts on the first section that one can read where everything is too small', () => {
  // Laid out from right to left, at x 5000, 2500 and 0, so that the first section is the last in
  // the array.
  const frames = [0, 1, 2].map((n) =>
    makeItem('frame', n, { x: (2 - n) * 2500, w: 2000, h: 3000, data: { label: `Part ${n} · 3` } }),
  );
  const how = { smallestZoom: 0.1, readableZoom: 0.17, narrow: true };
  // All three span 7000 units, and 390 / 7000 is about 0.06, far below the readable 0.17.
  expect(fitBoardView(frames, 390, 700, how)?.section).toBe(frames[2]?.id);
  expect(fitBoardView(frames, 390, 700, { ...how, narrow: false })?.section).toBeNull();
});

it('finds the topmost item, turned ones too', () => {
  const low = makeItem('note', 1, { w: 100, h: 100 });
  // Turned about its middle (100, 50), it stands upright and covers x 90 to 110 and y -50 to 150.
  const high = makeItem('shape', 2, { w: 200, h: 20, y: 40, rot: 90 });
  const gone = makeItem('note', 3, { w: 100, h: 100, deleted: true });
  expect(itemAt([high, low, gone], 50, 50)?.id).toBe(low.id);
  // Only the turned shape reaches this point; unturned it would end at y 60.
  expect(itemAt([high, low, gone], 100, 140)?.id).toBe(high.id);
  const line = makeItem('ink', 4, { w: 100, h: 1, rot: 90 });
  expect(itemAt([line], 50, 45)?.id).toBe(line.id);
  // The line would pass here if its turn were ignored.
  expect(itemAt([line], 5, 0)).toBeNull();
  expect(itemBounds({ ...low, rot: 45 }).w).toBeCloseTo(100 * Math.SQRT2);
  expect(
    shapeOutlineDistance(makeItem('shape', 5, { w: 100, h: 100, data: { shape: 'diamond' } }), 50, 0),
  ).toBe(0);
  const frame = makeItem('frame', 6, { w: 900, h: 900 });
  // The frame is 900 wide, but only the note counts.
  expect(contentBounds([frame, low])?.w).toBe(100);
  const column = makeItem('frame', 7, { x: -50, y: -900, w: 200, h: 2000, data: { label: 'To do' } });
  const other = makeItem('frame', 8, { x: 500, w: 200, h: 2000, data: { label: 'Done' } });
  // The labelled column with the note in it counts with its top and width, but only down to the
  // end of the note: from -900 to 100. The empty column does not count.
  expect(contentBounds([column, other, low])).toEqual({ x: -50, y: -900, w: 200, h: 1000 });
});

it('grabs a handle from as far as the pointer is thick, and keeps the other corner still', () => {
  const item = makeItem('note', 1, { w: 200, h: 100, rot: 90 });
  const [nw, , se] = itemCorners(item);
  // 15 units beside the corner, outside the item: within reach of a pen, but not of a mouse.
  const near = { x: nw.x + 15, y: nw.y };
  expect(handleAt(item, 1, near, itemHandles(item), 'pen')).toBe('nw');
  expect(handleAt(item, 1, near, itemHandles(item), 'mouse')).not.toBe('nw');
  const larger = itemCorners(resizeBox(item, 'nw', { x: nw.x + 40, y: nw.y - 70 }));
  // The third corner is the one opposite `nw`. It has to stay although the item is turned and its
  // middle shifts with the new size.
  expect(larger[2].x).toBeCloseTo(se.x);
  expect(larger[2].y).toBeCloseTo(se.y);
});

it('draws the box of a drag', () => {
  const drag = (kind: 'note' | 'shape', shape: 'rect' | 'line', x: number, y: number, zoom = 1) =>
    placementBox(kind, shape, { x: 100, y: 100 }, { x: 100 + x, y: 100 + y }, zoom);
  expect(drag('note', 'rect', 10, 10)).toBeNull();
  // Nearly square becomes square, at the longer side; 300 by 340 is left as drawn.
  expect(drag('note', 'rect', 300, 310)).toMatchObject({ w: 310, h: 310 });
  expect(drag('note', 'rect', 300, 340)).toMatchObject({ w: 300, h: 340 });
  // A slope of about 2.9 degrees snaps to level, one of 5.7 is kept.
  expect(drag('shape', 'line', 100, 5)?.rot).toBe(0);
  expect(drag('shape', 'line', 100, 10)?.rot).toBe(5.7);
});

it('takes a note for empty only when nothing would be lost', () => {
  const note = makeItem('note', 1);
  const ink = makeItem('ink', 2, { x: 50, y: 50, w: 100 });
  expect(isEmptyNote([note], note, '  ')).toBe(true);
  expect(isEmptyNote([note, ink], note, '')).toBe(false);
  // The deleted ink no longer matters here, but the text does.
  expect(isEmptyNote([note, { ...ink, deleted: true }], note, 'Tea')).toBe(false);
});
