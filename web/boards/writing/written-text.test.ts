/*
 * Checks which changes come out when an item has changed between opening its text and finishing
 * it. Each case opens the earlier item with openText, puts the later one into the state, and
 * compares what textOps answers with the whole list of expected changes.
 */
import { expect, test } from 'vitest';
import type { Paper } from '#shared/boards/paint/paper.ts';
import { ANN, idOf, makeItem, PAGE } from '#shared/boards/testing.ts';
import type { BoardItem } from '#shared/records/boards.ts';
import type { BoardStore } from '../store/board-store.ts';
import { FIRST_STATE } from '../store/state.ts';
import { openText, textOps } from './written-text.ts';

/** Each letter is half as wide as it is high. */
const paper = { font: '', measureText: (text: string) => ({ width: text.length * 50 }) } as unknown as Paper;

/** Somebody opens the item's text, the item becomes another one meanwhile, and they write. */
function changesOf(before: BoardItem, now: BoardItem, written: string) {
  const items = new Map([[now.id, now]]);
  const me = { personId: ANN, role: 'editor', kind: 'member' } as const;
  // The state shows the second page, while a new note is expected on PAGE: it has to follow the
  // item and not the page being looked at.
  const pages = [PAGE, idOf(9)].map((id, position) => ({ id, title: '', position }));
  const state = { ...FIRST_STATE, items, pages, pageId: idOf(9), me };
  const store = { getState: () => state } as unknown as BoardStore;
  // The room of 1000 units lets a text on its own grow far beyond its first width.
  return textOps(store, paper, openText(paper, before, 1000), written);
}

const note = (text: string, change: Partial<BoardItem> = {}) =>
  makeItem('note', 1, { data: { text }, ...change } as never);
/**
 * `over` is the text the update replaces: what the store holds by then, not what was opened.
 */
const update = (text: string, over = 'Tea') => [
  { type: 'update', id: idOf(1), patch: { data: { text } }, over },
];
const newNote = (text: string) => [
  {
    type: 'add',
    item: expect.objectContaining({ kind: 'note', pageId: PAGE, data: expect.objectContaining({ text }) }),
  },
];

// With "Tea" opened and "Milk" there now, "Coffee" is put below "Milk". The 1999 letters and "Tea"
// together exceed maxItemText, so "Tea" goes whole into a new note and the full one stays
// untouched.
test.each([
  ['nothing written', note('Tea'), note('Tea'), 'Tea', []],
  ['written', note('Tea'), note('Tea'), 'Coffee', update('Coffee')],
  ['two people write', note('Tea'), note('Milk'), 'Coffee', update('Milk\nCoffee', 'Milk')],
  [
    'the other one adds a line',
    note('Tea'),
    note('Tea\nMilk'),
    'Green tea',
    update('Green tea\nMilk', 'Tea\nMilk'),
  ],
  ['only the other one writes', note('Tea'), note('Milk'), 'Tea', []],
  ['both write more than there is room for', note(''), note('m'.repeat(1999)), 'Tea', newNote('Tea')],
  ['deleted meanwhile', note('Tea'), note('Tea', { deleted: true }), 'Coffee', newNote('Coffee')],
  ['deleted, and nothing written', note('Tea'), note('Tea', { deleted: true }), 'Tea', []],
])('%s', (_, before, now, written, changes) => {
  expect(changesOf(before, now, written)).toEqual(changes);
});

test('a text on its own grows with its words, and goes with the last of them', () => {
  const text = makeItem('text', 1, { w: 100, h: 60 });
  const [change] = changesOf(text, text, 'Our plan for the whole week');
  expect(change).toMatchObject({ type: 'update', patch: { data: { text: 'Our plan for the whole week' } } });
  // Anything but an update gives false here, which fails the comparison too.
  expect(change?.type === 'update' && change.patch.w).toBeGreaterThan(400);
  // A blank text on its own deletes its item; a note would be kept and updated.
  expect(changesOf(text, text, ' ')).toEqual([{ type: 'delete', ids: [idOf(1)] }]);
});
