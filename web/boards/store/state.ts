/** What a board's screen knows. Every change makes a new record; what did not change stays the same object. */

import type { Viewport } from '#shared/boards/view.ts';
import type {
  Board,
  BoardItem,
  BoardMe,
  BoardOp,
  BoardPageInfo,
  BoardPerson,
  LiveInk,
} from '#shared/records/boards.ts';

/** Changes that the server has not told back yet. */
export type PendingBatch = {
  /** Under which the server counts it once. */
  key: string;
  ops: readonly BoardOp[];
  /** So many of them came back already. */
  echoed: number;
  /** Handed over, and not failed. */
  sent: boolean;
  /** The server takes it later: once the host lets everyone go on, or there is room on the board again. */
  held?: 'paused' | 'full' | undefined;
  /** The number that the server gave it. */
  ackSeq: number | null;
};

/** Where somebody worked last. */
export type FollowSpot = {
  pageId: string;
  x: number;
  y: number;
  at: number;
  source: 'cursor' | 'ink' | 'op';
};

type LiveCursor = { pageId: string; x: number; y: number; at: number };
export type LiveStroke = LiveInk & { personId: string; at: number };

export type BoardStoreState = {
  board: Board | null;
  pages: readonly BoardPageInfo[];
  /** Also the deleted ones. */
  items: ReadonlyMap<string, BoardItem>;
  people: readonly BoardPerson[];
  me: BoardMe | null;
  /** The last change of the server's that is in it. */
  seq: number;
  pending: readonly PendingBatch[];
  undo: readonly (readonly BoardOp[])[];
  redo: readonly (readonly BoardOp[])[];
  selection: ReadonlySet<string>;
  pageId: string | null;
  viewport: Viewport;
  live: { cursors: ReadonlyMap<string, LiveCursor>; inks: ReadonlyMap<string, LiveStroke> };
  status: 'loading' | 'live' | 'reconnecting' | 'error' | 'removed';
  /** With `removed`: the whole board is gone. */
  boardDeleted: boolean;
  /** With `removed`: what the person wrote and the server did not have by then. */
  leftWords: string;
  error: string | null;
  saving: 'ok' | 'retrying';
  following: string | null;
  /** While following: others' work is faint. */
  onlyTheirs: boolean;
  followersCount: number;
  /** Whom the reader stopped following by moving the view. */
  stoppedFollowing: string | null;
  followSpot: FollowSpot | null;
  followZoom: number | null;
  /** Each new number asks the view to jump at once. */
  followJump: number;
  /** A screen on a wall that shows what the hosts do. */
  tvFollowing: boolean;
};

/** What is needed of a board's store to read it. */
export type BoardReader = { getState: () => BoardStoreState };

/** Until the page is looked at, or somebody else's view has come. */
export const FIRST_VIEW: Viewport = { x: 0, y: 0, z: 1 };

export const FIRST_STATE: BoardStoreState = {
  board: null,
  pages: [],
  items: new Map(),
  people: [],
  me: null,
  seq: 0,
  pending: [],
  undo: [],
  redo: [],
  selection: new Set(),
  pageId: null,
  viewport: FIRST_VIEW,
  live: { cursors: new Map(), inks: new Map() },
  status: 'loading',
  boardDeleted: false,
  leftWords: '',
  error: null,
  saving: 'ok',
  following: null,
  onlyTheirs: true,
  followersCount: 0,
  stoppedFollowing: null,
  followSpot: null,
  followZoom: null,
  followJump: 0,
  tvFollowing: false,
};
