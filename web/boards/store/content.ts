/**
 * What lies on a board. The server's content changes by what the server tells alone; on top of it stands what this
 * page has changed and the server has not told back yet. So all screens end up the same, whoever was first.
 */
import { replaceEqualDeep } from '@tanstack/react-query';
import { applyBoardOp, type BoardContent, type OpResult } from '#shared/boards/apply-op.ts';
import { inverseOf } from '#shared/boards/invert-op.ts';
import { isLockedReport, sortPages } from '#shared/boards/items.ts';
import type { BoardItem, BoardMe, BoardOp } from '#shared/records/boards.ts';
import type { BoardStoreState, PendingBatch } from './state.ts';

/** A copy that changes while one thing after the other is applied to it. */
type Draft = { items: Map<string, BoardItem>; pages: BoardContent['pages'] };

const draftOf = ({ items, pages }: BoardContent): Draft => ({ items: new Map(items), pages });

function put(draft: Draft, { items, pages }: OpResult): void {
  for (const item of items) draft.items.set(item.id, item);
  if (pages) draft.pages = sortPages(pages);
}

/** Applies what somebody wants to change, or throws why they may not. Answers also what takes it all back. */
export function applyOwn(
  content: BoardContent,
  ops: readonly BoardOp[],
  { personId, role }: BoardMe,
  votesPerPerson: number,
): { content: BoardContent; ops: BoardOp[]; inverse: BoardOp[] | null } {
  const draft = draftOf(content);
  let inverse: BoardOp[] | null = [];
  const applied: BoardOp[] = [];
  for (const op of ops) {
    const votesUsed = op.type === 'vote' ? votesOf(draft.items.values(), personId) : 0;
    const result = applyBoardOp(draft, op, { personId, role, votesPerPerson, votesUsed });
    const back = inverseOf(op, draft, result.items);
    inverse = inverse && back && [...back, ...inverse];
    put(draft, result);
    // As the server will keep it.
    const [item] = result.items;
    applied.push(op.type === 'add' && item ? { ...op, item } : op);
  }
  return { content: draft, ops: applied, inverse };
}

export function votesOf(items: Iterable<BoardItem>, personId: string): number {
  let votes = 0;
  for (const item of items) {
    if (item.kind === 'note' && !item.deleted) votes += item.data.votes[personId] ?? 0;
  }
  return votes;
}

function putAccepted(draft: Draft, op: BoardOp, personId: string, shown: BoardContent): void {
  const actor = { personId, role: 'host', votesPerPerson: 0, votesUsed: 0, isAccepted: true } as const;
  const { items, pages } = applyBoardOp(draft, op, actor);
  // Only what is another object is painted anew.
  const same = items.map((item) => replaceEqualDeep<BoardItem>(shown.items.get(item.id), item));
  put(draft, { items: same, pages });
}

/** What the server has told. */
export function withAccepted(
  content: BoardContent,
  op: BoardOp,
  personId: string,
  shown: BoardContent,
): BoardContent {
  const draft = draftOf(content);
  putAccepted(draft, op, personId, shown);
  return draft;
}

/** Of a card with numbers the server always tells all, while this page sends only what it changes. */
function withWholeCard(op: BoardOp, items: BoardContent['items']): BoardOp {
  const item = op.type === 'update' && op.patch.data ? items.get(op.id) : undefined;
  if (op.type !== 'update' || item?.kind !== 'report') return op;
  // Meanwhile somebody may have locked it.
  const data = isLockedReport(item) ? item.data : { ...item.data, ...op.patch.data };
  return { ...op, patch: { ...op.patch, data } };
}

/** What people see: the server's content with their own waiting changes. What cannot be applied now is left out. */
export function withPending(
  server: BoardContent,
  pending: readonly PendingBatch[],
  personId: string,
  shown: BoardContent,
): BoardContent {
  const waiting = pending.flatMap(({ ops, echoed }) => ops.slice(echoed));
  if (waiting.length === 0) return server;
  const draft = draftOf(server);
  for (const op of waiting) {
    try {
      putAccepted(draft, withWholeCard(op, draft.items), personId, shown);
    } catch {
      // Somebody deleted what it is about. The server will refuse it and say why.
    }
  }
  return draft;
}

/** What somebody wrote in these changes, each with the item that it was for. */
export function wordsIn(
  ops: readonly BoardOp[],
  items: BoardContent['items'],
): { item: BoardItem; text: string }[] {
  return ops.flatMap((op) => {
    if (op.type !== 'add' && op.type !== 'update') return [];
    const item = op.type === 'add' ? op.item : items.get(op.id);
    const data = op.type === 'add' ? op.item.data : (op.patch.data ?? {});
    const text = 'text' in data ? data.text : '';
    const isNew = typeof text === 'string' && text.trim() !== '' && (op.type === 'add' || text !== op.over);
    return item && isNew ? [{ item, text }] : [];
  });
}

/** All that somebody wrote and the server does not have. */
export const waitingWords = ({ pending, items }: BoardStoreState): string =>
  wordsIn(
    pending.flatMap(({ ops }) => ops),
    items,
  )
    .map(({ text }) => text)
    .join('\n\n');
