/** Takes in what people change, keeps it and tells everyone on the board. */

import { fromNow, now } from '#server/core/clock.ts';
import {
  anyOf,
  get,
  insert,
  joinSql,
  run,
  type Sql,
  sql,
  whenWritten,
  write,
} from '#server/core/database.ts';
import { repeatingJob } from '#server/core/jobs.ts';
import { Refusal } from '#server/core/refusal.ts';
import { bringsMore, namedIn } from '#shared/boards/about-op.ts';
import { applyBoardOp, type BoardContent, type OpResult } from '#shared/boards/apply-op.ts';
import { boardRights, isHeldBack, refuseWhileClosed } from '#shared/boards/rights.ts';
import { BoardRuleError } from '#shared/boards/rule-error.ts';
import type { BoardEvent, BoardItem, BoardOp, BoardPageInfo, ItemPatch } from '#shared/records/boards.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import {
  type BoardRow,
  boardRecord,
  boardRow,
  isEnding,
  itemsWhere,
  msSinceFinish,
  pagesOf,
  type Sight,
  seesNumbers,
  withheldFrom,
} from './boards.ts';
import { limits } from './limits.ts';
import { changeSight, tellChanges } from './live.ts';
import type { OnBoard } from './people.ts';
import { tellOfBoard } from './telling.ts';

/**
 * Of all items that one batch rewrites, those in frames too: everyone waits while it is written. Some ten thousand usual
 * strokes, or three hundred of the longest.
 */
const MOST_BYTES = 32 * 2 ** 20;

/** All of them are written whenever one changes. */
const MOST_PAGES = 1000;

const STATUS = { forbidden: 403, missing: 404, illegal: 422 } as const;

/**
 * All of the changes or none. `key` names the batch: one that comes again, because its answer was lost, is answered as
 * before and changes nothing.
 */
export function applyBatch(person: OnBoard, key: string, ops: readonly BoardOp[]): { seq: number } {
  const { personId, boardId } = person;
  try {
    return write(() => {
      const known = get<{ seq: number }>(
        sql`select seq from boardBatches where personId = ${personId} and key = ${key}`,
      );
      if (known) return known;
      const board = boardRow(boardId);
      const standing = { board: takesLastWords(board) ? OPEN : boardRecord(board, null), me: person };
      // Its page keeps it and tries again: the words were written before the host stopped everyone.
      if (isHeldBack(standing) && person.role !== 'viewer' && ops.some(({ type }) => type !== 'vote')) {
        throw new Refusal(423, 'held', 'You cannot do that on this board.');
      }
      refuseWhileClosed(boardRights(standing), ops);
      let bytes = 0;
      const cards: ChangedCard[] = [];
      const changes = ops.map((op, index) => {
        // A page goes whole, and only once.
        if (op.type !== 'page_delete') bytes += bytesFor(boardId, op);
        if (bytes > MOST_BYTES) {
          throw new Refusal(422, 'too_much', 'That is too much at once. Choose fewer items.');
        }
        const seq = board.seq + index + 1;
        const content = contentFor(boardId, op);
        refuseUnseen(person, op, content, board);
        const result = applyOne(person, op, content, board.votesPerPerson);
        if (op.type === 'update') cards.push(...changedCard(content, result));
        return changeFor(person, key, seq, op, result, board);
      });
      needRoom(boardId, ops);
      const seq = board.seq + ops.length;
      run(sql`update boards set seq = ${seq}, updatedAt = ${now()} where id = ${boardId}`);
      insert('boardBatches', { personId, key, seq, at: now() });
      whenWritten(() => {
        tellChanges(boardId, changes);
        const isOtherFor = sightOf(cards, board);
        if (isOtherFor) changeSight(boardId, isOtherFor);
      });
      // A change gives it more time.
      if (isEnding(board)) tellOfBoard(boardId);
      return { seq };
    });
  } catch (error) {
    if (error instanceof BoardRuleError) throw new Refusal(STATUS[error.code], error.code, error.message);
    throw error;
  }
}

/** Its pages take no new changes any more, but what was on its way or half written when the host finished it belongs to it. */
const takesLastWords = (board: BoardRow): boolean => msSinceFinish(board) < limits.lastWords.takenMs;
const OPEN = { finished: null, locked: false, frozen: false };

function applyOne(
  { boardId, personId, role }: OnBoard,
  op: BoardOp,
  content: BoardContent,
  votesPerPerson: number,
): OpResult {
  const votesUsed = op.type === 'vote' ? votesOf(boardId, personId) : 0;
  const result = applyBoardOp(content, op, { personId, role, votesPerPerson, votesUsed });
  for (const item of result.items) keepItem(boardId, item);
  if (result.pages) keepPages(boardId, result.pages);
  return result;
}

/** Nobody writes over numbers that they do not see. Such a card can still be moved. */
function refuseUnseen(person: OnBoard, op: BoardOp, { items }: BoardContent, board: BoardRow): void {
  const item = op.type === 'update' && op.patch.data ? items.get(op.id) : undefined;
  if (!item || seesNumbers(person, item, board.reportsVisibility)) return;
  throw new BoardRuleError('forbidden', 'You cannot do that on this board.');
}

type ChangedCard = { before: BoardItem; after: BoardItem };

function changedCard({ items }: BoardContent, { items: [after] }: OpResult): ChangedCard[] {
  const before = after?.kind === 'report' && items.get(after.id);
  return before ? [{ before, after }] : [];
}

/** Tells who sees the numbers of some card from now on and did not before, or the other way round. */
function sightOf(cards: readonly ChangedCard[], { reportsVisibility }: BoardRow) {
  const isOther = (reader: Sight, { before, after }: ChangedCard) =>
    seesNumbers(reader, before, reportsVisibility) !== seesNumbers(reader, after, reportsVisibility);
  const shown = ({ data }: BoardItem) => ('visibility' in data ? data.visibility : undefined);
  const turned = cards.filter(({ before, after }) => shown(before) !== shown(after));
  return turned.length > 0 && ((reader: Sight) => turned.some((card) => isOther(reader, card)));
}

/**
 * Part of a write that has changed a board. What was deleted goes for good once its room is needed, the oldest first.
 */
function needRoom(boardId: string, ops: readonly BoardOp[]): void {
  if (ops.some(({ type }) => type === 'page_add') && pagesOf(boardId).length > MOST_PAGES) {
    throw new Refusal(422, 'too_many', `A board can have up to ${MOST_PAGES} pages.`);
  }
  if (!ops.some(bringsMore) || spareBytes(boardId) >= 0) return;
  // Some more than needed, or the next stroke would look through all of them again.
  const wanted = limits.bytes / 10 - spareBytes(boardId);
  run(
    sql`delete from boardItems where rowid in (select rowid from
          (select rowid, sum(octet_length(item)) over (order by changedAfter, rowid) - octet_length(item) as freed
            from boardItems where boardId = ${boardId} and deleted)
          where freed < ${wanted})`,
  );
  if (spareBytes(boardId) >= 0) return;
  // Its page keeps the words and tries again once there may be room.
  throw new Refusal(422, 'full', 'This board is full. Delete something on it, or begin another one.');
}

const spareBytes = (boardId: string): number =>
  limits.bytes - (get<{ bytes: number }>(sql`select bytes from boards where id = ${boardId}`)?.bytes ?? 0);

/** Only what the change names, and what lies in the frames among it: a board may hold thousands of items. */
function contentFor(boardId: string, op: BoardOp): BoardContent {
  const items = itemsWhere(boardId, neededFor(op));
  return { items: new Map(items.map((item) => [item.id, item])), pages: pagesOf(boardId) };
}

const bytesFor = (boardId: string, op: BoardOp): number =>
  get<{ bytes: number }>(
    sql`select coalesce(sum(octet_length(item)), 0) as bytes from boardItems
        where boardId = ${boardId} and (${neededFor(op)})`,
  )?.bytes ?? 0;

function neededFor(op: BoardOp): Sql {
  const conditions = [sql`id in ${anyOf(namedIn(op))}`];
  if (op.type === 'update' || op.type === 'delete' || op.type === 'move') {
    conditions.push(sql`groupId in ${anyOf(namedIn(op))}`);
  }
  if (op.type === 'page_delete') conditions.push(sql`pageId = ${op.id}`);
  return joinSql(conditions, ' or ');
}

/** How many votes somebody has given on notes that are still there. */
function votesOf(boardId: string, personId: string): number {
  // Only votes have a person's id as the name of a member.
  const hasVoted = sql`kind = 'note' and not deleted and instr(item, ${`"${personId}":`}) > 0`;
  return itemsWhere(boardId, hasVoted).reduce(
    (sum, item) => sum + ((item.kind === 'note' && item.data.votes[personId]) || 0),
    0,
  );
}

/** Part of a write. */
export function keepItem(boardId: string, item: BoardItem): void {
  const { id, pageId, kind, groupId, deleted } = item;
  run(
    sql`insert into boardItems (id, boardId, pageId, kind, groupId, deleted, item, changedAfter)
        values (${id}, ${boardId}, ${pageId}, ${kind}, ${groupId}, ${deleted}, ${JSON.stringify(item)},
          (select seq from boards where id = ${boardId}))
        on conflict do update set pageId = excluded.pageId, groupId = excluded.groupId,
          deleted = excluded.deleted, item = excluded.item, changedAfter = excluded.changedAfter`,
  );
}

/** Part of a write. */
export function keepPages(boardId: string, pages: readonly BoardPageInfo[]): void {
  run(sql`delete from boardPages where boardId = ${boardId}`);
  for (const { id, title, position } of pages) insert('boardPages', { boardId, id, title, position });
}

/** What everyone is told: what was kept, not what was sent. Numbers that somebody may not see stay here. */
function changeFor(
  person: OnBoard,
  key: string,
  seq: number,
  op: BoardOp,
  { items }: OpResult,
  { reportsVisibility }: BoardRow,
) {
  const [item] = items;
  const isReport = item?.kind === 'report' && (op.type === 'add' || op.type === 'update');
  const eventFor = (reader: Sight): BoardEvent => ({
    type: 'op',
    seq,
    personId: person.personId,
    key,
    op: item ? asKept(op, withheldFrom(reader, item, reportsVisibility)) : op,
  });
  return { seq, eventFor, isForAll: !isReport };
}

function asKept(op: BoardOp, item: BoardItem): BoardOp {
  if (op.type === 'add') return { type: 'add', item };
  if (op.type !== 'update') return op;
  const { data, ...place } = op.patch;
  const membersOf = (record: object, members: object) =>
    Object.fromEntries(
      Object.keys(members)
        // A format that says nothing is not kept, and everyone has to hear that.
        .filter((name) => name in record || name === 'fmt')
        .map((name) => [name, (record as Record<string, unknown>)[name] ?? null]),
    );
  const patch: ItemPatch = membersOf(item, place);
  // Of a card with numbers all is sent, since who sees it may have changed too.
  if (data) patch.data = item.kind === 'report' ? { ...item.data } : membersOf(item.data, data);
  return { type: 'update', id: op.id, patch };
}

/** What a page has not sent again within a month, it will not send any more. */
export const beginForgettingBatches = repeatingJob('forget-board-batches', DAY_MS, () => {
  run(sql`delete from boardBatches where at < ${fromNow(-30 * DAY_MS)}`);
});
