/**
 * The open pages of each board: who is there, and what they are told. Changes reach every page; what people do right
 * now is gathered for a moment, is stored nowhere, and is missed by pages that read too slowly.
 */
import { type EventStream, eventStream, RESET_EVENT } from '#server/core/event-streams.ts';
import type { BoardEvent, BoardPresence, BoardView, LiveInk } from '#shared/records/boards.ts';
import type { BoardRole, PersonKind } from '#shared/vocabulary/boards.ts';
import type { Sight } from './boards.ts';
import { limits } from './limits.ts';
import type { OnBoard } from './people.ts';

const GATHERED_MS = 40;
/** A page that is only hidden or reconnects is not announced as gone. */
const LEAVING_MS = 5000;
const SEES_ALL: Sight = { role: 'host', kind: 'member', broughtById: null };

type Page = { reader: OnBoard; stream: EventStream };
/** As JSON, for each kind of reader where they do not all get the same. */
type Change = { seq: number; letters: number; textFor: (reader: Sight) => string };

/** Strokes come in pieces, and all of them are needed; of the rest the newest is enough. */
type Gathered = { latest: Pick<BoardPresence, 'cursor' | 'view'>; inks: LiveInk[] };

type LiveBoard = {
  pages: Set<Page>;
  /** Also those whose last page has closed just now; by person. */
  present: Map<string, PersonKind>;
  changes: Change[];
  hostView: BoardView | null;
  /** Who follows whom. */
  following: Map<string, string>;
  gathered: Map<string, Gathered>;
};

const boards = new Map<string, LiveBoard>();

function liveBoard(boardId: string): LiveBoard {
  let board = boards.get(boardId);
  if (!board) {
    board = {
      pages: new Set(),
      present: new Map(),
      changes: [],
      hostView: null,
      following: new Map(),
      gathered: new Map(),
    };
    boards.set(boardId, board);
  }
  return board;
}

export const hostViewOf = (boardId: string): BoardView | null => boards.get(boardId)?.hostView ?? null;

/** People; screens are none. */
export const presentOn = (boardId: string): number =>
  [...(boards.get(boardId)?.present.values() ?? [])].filter((kind) => kind !== 'tv').length;

/** Boards that somebody has open. */
export const openBoards = (): string[] => [...boards.keys()];

export const isPresentOn =
  (boardId: string) =>
  (personId: string): boolean =>
    boards.get(boardId)?.present.has(personId) ?? false;

const asEvent = (event: BoardEvent): string => `event: board\ndata: ${JSON.stringify(event)}\n\n`;

/**
 * `seq` is the last change that the page has, `now` that of the board. `standing` tells what else may have become of it:
 * pages that nobody looks at close their stream, and miss that the host has finished the board or given them another role.
 */
export function openBoardStream(
  reader: OnBoard,
  { seq, now, standing }: { seq: number; now: number; standing: readonly BoardEvent[] },
  tellPeople: () => void,
): Response {
  const board = liveBoard(reader.boardId);
  return eventStream(reader.sessionId, (stream) => {
    const page = { reader, stream };
    for (const text of missedSince(board, seq, now, reader)) stream.send(text);
    for (const event of standing) stream.send(asEvent(event));
    board.pages.add(page);
    if (!board.present.has(reader.personId)) {
      board.present.set(reader.personId, reader.kind);
      setImmediate(tellPeople);
    }
    tellFollowers(board, reader.personId);
    return () => {
      board.pages.delete(page);
      setTimeout(() => leave(reader, board, tellPeople), LEAVING_MS).unref();
    };
  });
}

function missedSince({ changes }: LiveBoard, seq: number, now: number, reader: OnBoard): string[] {
  if (seq === now) return [];
  const oldest = changes[0]?.seq ?? now + 1;
  if (seq > now || seq < oldest - 1) return [RESET_EVENT];
  return changes.filter((change) => change.seq > seq).map(({ textFor }) => textFor(reader));
}

function leave({ personId, boardId }: OnBoard, board: LiveBoard, tellPeople: () => void): void {
  const hasPage = [...board.pages].some(({ reader }) => reader.personId === personId);
  if (hasPage || !board.present.delete(personId)) return;
  follow(board, personId, null);
  // While others are still leaving, somebody may come, and has to find them here.
  if (board.present.size === 0) boards.delete(boardId);
  else tellPeople();
}

/** Changes that are safe on disk, in their order. */
export function tellChanges(
  boardId: string,
  changes: readonly { seq: number; eventFor: (reader: Sight) => BoardEvent; isForAll: boolean }[],
): void {
  const board = boards.get(boardId);
  if (!board) return;
  const sent = changes.map(({ seq, eventFor, isForAll }): Change => {
    const write = (reader: Sight) => `id: ${seq}\n${asEvent(eventFor(reader))}`;
    const whole = write(SEES_ALL);
    return { seq, letters: whole.length, textFor: isForAll ? () => whole : write };
  });
  board.changes = newestOf([...board.changes, ...sent]);
  for (const { reader, stream } of board.pages) {
    stream.send(sent.map(({ textFor }) => textFor(reader)).join(''));
  }
}

function newestOf(changes: Change[]): Change[] {
  let letters = 0;
  const tooOld = changes.findLastIndex((change) => (letters += change.letters) > limits.remembered.letters);
  return changes.slice(Math.max(tooOld + 1, changes.length - limits.remembered.changes));
}

export function tellBoard(boardId: string, eventFor: (reader: OnBoard) => BoardEvent): void {
  for (const { reader, stream } of boards.get(boardId)?.pages ?? []) stream.send(asEvent(eventFor(reader)));
}

/** Somebody is not on the board any more, or nobody is (null): their pages say so, and hear nothing else. */
export function takeOff(boardId: string, personId: string | null): void {
  for (const { reader, stream } of boards.get(boardId)?.pages ?? []) {
    if (personId !== null && reader.personId !== personId) continue;
    stream.send(asEvent({ type: 'removed', deleted: personId === null }));
    stream.end();
  }
}

/**
 * Some people see more or less of the cards with numbers from now on. Their pages read the board anew; pages that come
 * back later do too, since what they missed was written for what they saw then.
 */
export function changeSight(boardId: string, concerns: (reader: Sight) => boolean): void {
  const board = boards.get(boardId);
  if (!board) return;
  board.changes = [];
  for (const { reader, stream } of board.pages) if (concerns(reader)) stream.send(RESET_EVENT);
}

/** Somebody has another role. Hosts get more of the cards with numbers, so their pages read the board anew. */
export function changeReader(boardId: string, personId: string, role: BoardRole): void {
  for (const page of boards.get(boardId)?.pages ?? []) {
    const { reader, stream } = page;
    if (reader.personId !== personId) continue;
    page.reader = { ...reader, role };
    if ((reader.role === 'host') !== (role === 'host')) stream.send(RESET_EVENT);
  }
}

export function tellPresence({ boardId, personId, role }: OnBoard, presence: BoardPresence): void {
  const board = boards.get(boardId);
  if (!board) return;
  const { follow: followed, ink: drawn, ...latest } = presence;
  // Who only looks draws nothing that others would see.
  const ink = role === 'viewer' || role === 'notes' ? undefined : drawn;
  if (followed !== undefined) follow(board, personId, followed);
  if (latest.view && role === 'host') board.hostView = latest.view;
  if (!ink && !latest.cursor && !latest.view) return;
  if (board.gathered.size === 0) setTimeout(sendGathered, GATHERED_MS, board);
  const earlier = board.gathered.get(personId);
  board.gathered.set(personId, {
    latest: { ...earlier?.latest, ...latest },
    inks: [...(earlier?.inks ?? []), ...(ink ? [ink] : [])],
  });
}

function sendGathered(board: LiveBoard): void {
  let text = '';
  for (const [personId, { latest, inks }] of board.gathered) {
    const [first, ...others] = inks;
    text += asEvent({ type: 'live', personId, ...latest, ...(first && { ink: first }) });
    for (const ink of others) text += asEvent({ type: 'live', personId, ink });
  }
  board.gathered.clear();
  for (const { stream } of board.pages) if (!stream.isBehind()) stream.send(text);
}

function follow(board: LiveBoard, personId: string, followed: string | null): void {
  const before = board.following.get(personId);
  if (before === (followed ?? undefined)) return;
  if (followed) board.following.set(personId, followed);
  else board.following.delete(personId);
  for (const id of [before, followed]) if (id) tellFollowers(board, id);
}

function tellFollowers(board: LiveBoard, personId: string): void {
  const count = [...board.following.values()].filter((followed) => followed === personId).length;
  for (const { reader, stream } of board.pages) {
    if (reader.personId === personId) stream.send(asEvent({ type: 'followers', count }));
  }
}
