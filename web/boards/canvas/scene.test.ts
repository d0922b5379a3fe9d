/*
 * Checks that moving a card also repaints where an unmoved note's line to it used to run.
 */
import { expect, test } from 'vitest';
import { idOf, makeItem, PAGE } from '#shared/boards/testing.ts';
import type { BoardItem } from '#shared/records/boards.ts';
import { changeBetween, EMPTY_SCENE, sceneOf } from './scene.ts';

/**
 * Handing in `before` lets unchanged items keep their records, which changeBetween compares by
 * identity.
 */
const sceneWith = (items: readonly BoardItem[], before = EMPTY_SCENE) =>
  sceneOf(new Map(items.map((item) => [item.id, item])), PAGE, before);

test('a note’s line to a card follows the card', () => {
  const card = makeItem('report', 1, { x: 3000 });
  const note = makeItem('note', 2, { data: { pin: { itemId: idOf(1), rowKey: 'Rent' } } });
  const other = makeItem('note', 3, { x: 5000 });
  const before = sceneWith([card, note, other]);
  // The note is the same object; only its new `pinned` card makes sceneOf renew its bounds.
  const after = sceneWith([{ ...card, x: 1000 }, note, other], before);
  const { areas } = changeBetween(before, after);
  // Where the line was, far beyond the note itself.
  expect(areas.some(({ x, w }) => x < 0 && x + w > 3000)).toBe(true);
  // The note at 5000 keeps its record, so it adds no area.
  expect(areas.every(({ x }) => x < 4000)).toBe(true);
});
