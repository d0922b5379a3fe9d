/*
 * Checks applyBoardOp and inverseOf against one small fixed board. A table tries single changes by
 * people of different roles and names the refusal each should meet, or null where it goes through.
 * The later tests look at what comes back: forged votes and authors, frames with their members,
 * page numbers, and changes undone again. All of them share `content`, which works because a
 * change hands back copies and leaves the board it was given as it was.
 */
import { describe, expect, it } from 'vitest';
import type { BoardItem, BoardOp } from '../records/boards.ts';
import type { BoardRole } from '../vocabulary/boards.ts';
import { applyBoardOp, type BoardActor, type BoardContent } from './apply-op.ts';
import { inverseOf } from './invert-op.ts';
import { ANN, BEN, idOf, makeItem, PAGE } from './testing.ts';

const OTHER_PAGE = idOf(99);
/**
 * Two votes of BEN's already lie on it, so a vote can be taken back and a forged tally shows up
 * against a real one.
 */
const note = makeItem('note', 1, { data: { text: 'Tea', votes: { [BEN]: 2 } } });
const notes = makeItem('note', 2, { createdBy: BEN });
const frame = makeItem('frame', 3, { w: 1000 });
const inFrame = makeItem('note', 4, { groupId: frame.id });
const report = makeItem('report', 5);
/**
 * Still in the map, only marked: a deleted item can be restored, but other changes treat it as
 * absent.
 */
const gone = makeItem('note', 6, { deleted: true });

/**
 * All items lie on PAGE, so OTHER_PAGE serves as the wrong page for anything that sits in a frame.
 */
const content: BoardContent = {
  items: new Map<string, BoardItem>(
    [note, notes, frame, inFrame, report, gone].map((item) => [item.id, item]),
  ),
  pages: [
    { id: PAGE, title: 'One', position: 0 },
    { id: OTHER_PAGE, title: 'Two', position: 1 },
  ],
};
/**
 * ANN is the default person because `note` counts as her own in the rows for the role `notes`.
 */
const as = (role: BoardRole, personId = ANN, votesUsed = 0): BoardActor => ({
  role,
  personId,
  votesPerPerson: 3,
  votesUsed,
});
const added = (item: BoardItem): BoardOp => ({ type: 'add', item });
const vote = (delta: 1 | -1): BoardOp => ({ type: 'vote', id: note.id, delta });

describe('what each person may change', () => {
  const NOT_YOURS = 'You cannot do that on this board.';
  it.each<[string, BoardOp, BoardActor, string | null]>([
    ['a viewer votes', vote(1), as('viewer'), NOT_YOURS],
    ['notes: an own note', added(makeItem('note', 20)), as('notes'), null],
    ['notes: a shape', added(makeItem('shape', 20)), as('notes'), NOT_YOURS],
    [
      'notes: words of an own note',
      { type: 'update', id: note.id, patch: { data: { text: 'Hi' } } },
      as('notes'),
      null,
    ],
    ['notes: an own note, moved', { type: 'update', id: note.id, patch: { x: 5 } }, as('notes'), NOT_YOURS],
    ['notes: another’s note', { type: 'delete', ids: [notes.id] }, as('notes'), NOT_YOURS],
    ['notes: one brought back', { type: 'restore', ids: [gone.id] }, as('notes'), NOT_YOURS],
    [
      'an editor: who sees a card',
      { type: 'update', id: report.id, patch: { data: { visibility: 'everyone' } } },
      as('editor'),
      NOT_YOURS,
    ],
    [
      'an editor: a card’s title',
      { type: 'update', id: report.id, patch: { data: { title: 'Q1' } } },
      as('editor'),
      null,
    ],
    ['an editor: a page', { type: 'page_delete', id: PAGE }, as('editor'), NOT_YOURS],
    [
      'what is gone',
      { type: 'move', ids: [gone.id], dx: 1, dy: 1 },
      as('host'),
      'That item is not on the board.',
    ],
    [
      'an item that stays in its frame',
      { type: 'update', id: inFrame.id, patch: { pageId: OTHER_PAGE } },
      as('host'),
      'Items can only be grouped into a frame on their own page.',
    ],
    [
      'an item that leaves its frame',
      { type: 'update', id: inFrame.id, patch: { pageId: OTHER_PAGE, groupId: null } },
      as('host'),
      null,
    ],
    [
      'a frame with something in it',
      { type: 'update', id: frame.id, patch: { pageId: OTHER_PAGE } },
      as('host'),
      "Take the frame's items out first.",
    ],
    [
      'what is too wide',
      { type: 'update', id: note.id, patch: { w: 16_001 } },
      as('host'),
      'That change is not allowed.',
    ],
    ['a vote too many', vote(1), as('notes', BEN, 3), 'You have used all your votes.'],
    ['a vote taken back', vote(-1), as('notes', BEN, 3), null],
  ])('%s', (_, op, actor, refusal) => {
    // Wrapped in a function, so that `toThrow` can catch the refusal; called directly, it would
    // end the test before the check.
    const apply = () => applyBoardOp(content, op, actor);
    if (refusal) expect(apply).toThrow(refusal);
    else expect(apply().items).toHaveLength(1);
  });
});

it('takes neither votes nor an author from what somebody sends', () => {
  // ANN sends a note that claims to be BEN's and to carry 50 votes.
  const forged = added(makeItem('note', 20, { createdBy: BEN, data: { votes: { [BEN]: 50 } } }));
  expect(applyBoardOp(content, forged, as('editor')).items[0]).toMatchObject({
    createdBy: ANN,
    data: { votes: {} },
  });
  // On an update the stored votes win over the sent ones: BEN's 2 stay.
  const stuffed: BoardOp = { type: 'update', id: note.id, patch: { data: { votes: { [ANN]: 50 } } } };
  expect(applyBoardOp(content, stuffed, as('editor')).items[0]).toMatchObject({
    data: { votes: { [BEN]: 2 } },
  });
});

it('moves and deletes a frame with what lies in it, each once', () => {
  const ids = [frame.id, inFrame.id];
  // Somebody deleted one of them meanwhile.
  const move: BoardOp = { type: 'move', ids: [...ids, gone.id], dx: 10, dy: 0 };
  // The member is named and also comes along with its frame, yet x goes from 0 to 10, not to 20.
  // The deleted note is passed over.
  const moved = applyBoardOp(content, move, as('editor')).items;
  expect(moved.map(({ id, x }) => [id, x])).toEqual(ids.map((id) => [id, 10]));
  // Only the frame is named; its member follows after it.
  const deleted = applyBoardOp(content, { type: 'delete', ids: [frame.id] }, as('editor')).items;
  expect(deleted.map(({ id }) => id)).toEqual(ids);
});

it('keeps pages numbered, and the last one', () => {
  // A position far past the end means the last place, and both pages are numbered anew from 0.
  const moved = applyBoardOp(content, { type: 'page_move', id: PAGE, position: 1000 }, as('host')).pages;
  expect(moved?.map(({ id, position }) => [id, position])).toEqual([
    [OTHER_PAGE, 0],
    [PAGE, 1],
  ]);
  const last = { ...content, pages: content.pages.slice(0, 1) };
  expect(() => applyBoardOp(last, { type: 'page_delete', id: PAGE }, as('host'))).toThrow(
    'A board needs at least one page.',
  );
});

it('takes back what was changed', () => {
  const ops: BoardOp[] = [
    added(makeItem('note', 20)),
    { type: 'update', id: note.id, patch: { x: 50, data: { text: 'Coffee', fmt: { b: true } } } },
    { type: 'delete', ids: [frame.id] },
    { type: 'move', ids: [note.id, frame.id], dx: 3, dy: -4 },
    { type: 'group', frameId: frame.id, ids: [note.id] },
    { type: 'ungroup', ids: [inFrame.id] },
    vote(1),
    { type: 'page_move', id: PAGE, position: 1 },
  ];
  // Does what a keeper of the board has to do with a result: lay the changed items over the old
  // ones by id, and keep the old pages where `pages` is null.
  const apply = (on: BoardContent, op: BoardOp) => {
    const result = applyBoardOp(on, op, as('host'));
    const items = new Map([...on.items, ...result.items.map((item) => [item.id, item] as const)]);
    return { result, after: { items, pages: result.pages ?? on.pages } };
  };
  // Each change starts from the same untouched board, so one that fails does not disturb the next.
  for (const op of ops) {
    const { result, after } = apply(content, op);
    // An undo may take several changes, applied in their order. If there were none, `back` would
    // be undefined and the comparison below would fail.
    const back = inverseOf(op, content, result.items)?.reduce((on, undo) => apply(on, undo).after, after);
    // No change takes an item out of the map, so an added note that was undone is still there,
    // marked as deleted. Only what is visible gets compared.
    const left = [...(back?.items.values() ?? [])].filter(({ deleted }) => !deleted);
    expect(left).toEqual([...content.items.values()].filter(({ deleted }) => !deleted));
    // Positions decide the order of pages, not their place in the array, hence the sorting first.
    expect(back?.pages.toSorted((a, b) => a.position - b.position)).toEqual(content.pages);
  }
  expect(inverseOf({ type: 'page_delete', id: PAGE }, content, [])).toBeNull();
});
