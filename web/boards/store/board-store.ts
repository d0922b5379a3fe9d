/**
 * Everything that a screen knows of one board, and every change that the person makes. Changes show at once, wait on
 * the device until the server has them, and are told back by its stream (`board-stream.ts`).
 *
 * Each batch of changes has a key of its own, not from `sendOnce`: the stream tells batches back by it, and what was drawn after one
 * that got no answer builds on it, so nothing takes its place.
 */

import { replaceEqualDeep } from '@tanstack/react-query';
import type { BoardContent } from '#shared/boards/apply-op.ts';
import { itemBounds } from '#shared/boards/item-geometry.ts';
import { sortPages } from '#shared/boards/items.ts';
import { boardRights, isHeldBack, refuseWhileClosed } from '#shared/boards/rights.ts';
import { BoardRuleError } from '#shared/boards/rule-error.ts';
import type { Viewport } from '#shared/boards/view.ts';
import type {
  Board,
  BoardEvent,
  BoardOp,
  BoardPerson,
  BoardSnapshot,
  LiveInk,
  LiveNews,
} from '#shared/records/boards.ts';
import { maxBatchOps } from '#shared/vocabulary/boards.ts';
import { inEnglish } from '#shared/words.ts';
import { ApiError, wasRefused } from '#web/foundation/api.ts';
import { newClientKey } from '#web/foundation/client-key.ts';
import { translate, translateSaid } from '#web/foundation/words.ts';
import { boardRequest, isKeyGone } from '../board-client.ts';
import { noteInPlaceOf } from '../gestures/new-items.ts';
import { applyOwn, waitingWords, withAccepted, withPending, wordsIn } from './content.ts';
import { createCore } from './core.ts';
import { createFollowing } from './following.ts';
import { inheritBatches, type KeptBatch, keepBatch, keepWriting } from './kept-work.ts';
import { createOutbox, retryDelays, stillPending } from './outbox.ts';
import { createPresence, showLive } from './presence.ts';
import type { BoardStoreState, PendingBatch } from './state.ts';

export type BoardStore = ReturnType<typeof createBoardStore>;
type OpEvent = Extract<BoardEvent, { type: 'op' }>;

const MOST_UNDO = 100;

const isMissing = (error: unknown): boolean => error instanceof ApiError && error.code === 'missing';

export function storeErrorText(error: unknown): string {
  if (error instanceof BoardRuleError) return translateSaid(error.message);
  return error instanceof ApiError ? error.message : inEnglish('Something went wrong.');
}

export function createBoardStore(key: string) {
  const core = createCore();
  const { get, patch } = core;
  const presence = createPresence(core, key);
  const following = createFollowing(core, presence);
  const outbox = createOutbox(core, key, takeBack);

  /** What the server has told, without this page's waiting changes. */
  let server: BoardContent = { items: get().items, pages: get().pages };
  /** Raised by each load, so that a late answer of an earlier one is dropped. */
  let generation = 0;
  let isLoading = false;
  /** What the stream tells while the board loads. */
  let early: OpEvent[] = [];
  let failures = 0;
  let nextLoad: ReturnType<typeof setTimeout> | undefined;
  let hasInherited = false;
  let isLeft = false;

  /** The server will never take it: it leaves the screen, but nobody's words go with it. */
  async function takeBack(refusal: unknown, { ops }: PendingBatch): Promise<void> {
    await load();
    // It waits on the device for a new key.
    if (isKeyGone(refusal)) return;
    const words = wordsIn(ops, get().items);
    const notes = words.map(({ item, text }) => noteInPlaceOf({ getState: get }, item, text));
    // A new note that was refused for what it is would be refused again.
    const isPlaceGone = ops.every(({ type }) => type !== 'add') || isMissing(refusal);
    if (notes.length > 0 && isPlaceGone && commit(notes, false)) return;
    patch({
      error: [storeErrorText(refusal), ...words.map(({ text }) => translate('“{text}”', { text }))].join(
        '\n',
      ),
    });
  }

  /** Puts the server's content with the waiting changes on the screen. */
  function show(change: Partial<BoardStoreState> = {}): void {
    const state = { ...get(), ...change };
    const content = withPending(server, state.pending, state.me?.personId ?? '', get());
    patch({ ...change, ...onScreen(state, content) });
  }

  /** Answers whether the key still opens the board, as far as anybody knows. */
  async function load(): Promise<boolean> {
    if (isLeft) return true;
    generation += 1;
    const turn = generation;
    isLoading = true;
    clearTimeout(nextLoad);
    presence.start();
    try {
      const snapshot = await boardRequest<BoardSnapshot>(key, '/snapshot?tf=1');
      if (turn === generation) take(snapshot);
    } catch (error) {
      if (turn !== generation) return true;
      if (get().board && isKeyGone(error)) {
        onRemoved(false);
        return false;
      }
      patch({ status: 'error', error: storeErrorText(error) });
      if (wasRefused(error)) return !isKeyGone(error);
      nextLoad = setTimeout(load, retryDelays[Math.min(failures, retryDelays.length - 1)]);
      failures += 1;
    }
    return true;
  }

  function take(snapshot: BoardSnapshot): void {
    const { board, people, me, seq, received } = snapshot;
    const { items, pages, status, pending } = get();
    // What is no snapshot ends here, and the board is asked for again.
    server = {
      items: new Map(snapshot.items.map((item) => [item.id, replaceEqualDeep(items.get(item.id), item)])),
      pages: replaceEqualDeep(pages, sortPages(snapshot.pages)),
    };
    isLoading = false;
    failures = 0;
    const waiting = pending.map((batch) =>
      received.includes(batch.key) ? { ...batch, ackSeq: seq } : batch,
    );
    show({
      board,
      people,
      me,
      seq,
      pending: stillPending(waiting, seq),
      selection: new Set(),
      error: null,
      status: status === 'reconnecting' || status === 'removed' ? status : 'live',
    });
    lookWithHost();
    const told = early;
    early = [];
    told.forEach(onOp);
    if (!hasInherited) inheritBatches(me.personId, (batches) => send(batches));
    hasInherited = true;
    outbox.wake();
  }

  function lookWithHost(): void {
    const { board, me, pages, tvFollowing } = get();
    const isTv = me?.kind === 'tv';
    if (!board?.hostView || !(board.followHost || isTv) || me?.role === 'host') return;
    const { pageId, ...viewport } = board.hostView;
    if (pages.some(({ id }) => id === pageId)) patch({ pageId });
    if (!isTv || tvFollowing) patch({ viewport });
  }

  /** Queues changes that are on the screen already, or were there when an earlier page was. */
  function send(batches: readonly KeptBatch[]): void {
    const known = new Set(get().pending.map((batch) => batch.key));
    const added = batches
      .filter((batch) => !known.has(batch.key))
      .map((batch): PendingBatch => ({ ...batch, echoed: 0, sent: false, ackSeq: null }));
    show({ pending: [...get().pending, ...added] });
    void outbox.sendNext();
  }

  /** Applies the person's changes at once. Answers what takes them back, or nothing when they are not allowed. */
  function change(
    ops: readonly BoardOp[],
    { mayWait = false } = {},
  ): { inverse: BoardOp[] | null } | undefined {
    const { me, board } = get();
    if (!me || ops.length === 0) return undefined;
    try {
      if (!mayWait || !(isHeldBack(get()) || board?.finished)) refuseWhileClosed(boardRights(get()), ops);
      const applied = applyOwn(get(), ops, me, board?.votesPerPerson ?? 0);
      const batches: PendingBatch[] = [];
      for (let start = 0; start < ops.length; start += maxBatchOps) {
        const batch = { key: newClientKey(), ops: applied.ops.slice(start, start + maxBatchOps) };
        keepBatch(me.personId, batch);
        batches.push({ ...batch, echoed: 0, sent: false, ackSeq: null });
      }
      patch({ pending: [...get().pending, ...batches], ...onScreen(get(), applied.content) });
      void outbox.sendNext();
      return { inverse: applied.inverse };
    } catch (error) {
      // Nobody has the words yet, so they are told to whoever wrote them.
      const words = wordsIn(ops, get().items).map(({ text }) => translate('“{text}”', { text }));
      patch({ error: [storeErrorText(error), ...words].join('\n') });
      return undefined;
    }
  }

  /** All at once or not at all. Answers whether it is done. */
  function commit(ops: readonly BoardOp[], isUndoable = true): boolean {
    const done = change(ops);
    if (done?.inverse?.length && isUndoable) {
      patch({ undo: [...get().undo, done.inverse].slice(-MOST_UNDO), redo: [] });
    }
    return done !== undefined;
  }

  /** Somebody leaves out what they have written, with what they wrote it on. Undo brings both. */
  function drop(words: readonly BoardOp[], place: readonly BoardOp[]): void {
    const back = [...(change(place)?.inverse ?? []), ...words];
    if (back.length > 0) patch({ undo: [...get().undo, back].slice(-MOST_UNDO), redo: [] });
  }

  function turnBack(from: 'undo' | 'redo', to: 'undo' | 'redo'): void {
    const ops = get()[from].at(-1);
    if (!ops) return;
    const done = change(ops);
    patch({ [from]: get()[from].slice(0, -1) });
    if (done?.inverse?.length) patch({ [to]: [...get()[to], done.inverse].slice(-MOST_UNDO) });
  }

  function onOp(event: OpEvent): void {
    const { seq, board, pending, live } = get();
    if (event.seq <= seq) return;
    if (isLoading || !board) {
      early.push(event);
      return;
    }
    const { personId, op } = event;
    try {
      if (event.seq > seq + 1) throw new Error('A change is missing.');
      server = withAccepted(server, op, personId, get());
    } catch {
      early.push(event);
      void load();
      return;
    }
    const isOwn = ({ key }: PendingBatch) => key === event.key;
    const left = pending.some(isOwn)
      ? pending.map((batch) => (isOwn(batch) ? { ...batch, echoed: batch.echoed + 1 } : batch))
      : pending;
    const inks = op.type === 'add' && live.inks.has(op.item.id) ? new Map(live.inks) : live.inks;
    if (op.type === 'add' && inks !== live.inks) (inks as Map<string, unknown>).delete(op.item.id);
    show({
      seq: event.seq,
      pending: stillPending(left, event.seq),
      ...(inks !== live.inks && { live: { ...live, inks } }),
    });
    addSpotOf(personId, op);
  }

  function addSpotOf(personId: string, op: BoardOp): void {
    if (personId === get().me?.personId) return;
    const ids =
      op.type === 'add' ? [op.item.id] : op.type === 'update' ? [op.id] : op.type === 'move' ? op.ids : [];
    const item = ids.map((id) => get().items.get(id)).find((item) => item && !item.deleted);
    if (!item) return;
    const { x, y, w, h } = itemBounds(item);
    following.addSpot(personId, { pageId: item.pageId, x: x + w / 2, y: y + h / 2, source: 'op' });
  }

  function onLive(news: LiveNews): void {
    const { personId, cursor, ink, view } = news;
    if (personId === get().me?.personId) return;
    const [x, y] = ink?.points.slice(-3) ?? [];
    if (ink && x !== undefined && y !== undefined) {
      following.addSpot(personId, { pageId: ink.pageId, x, y, source: 'ink' });
    }
    if (cursor) following.addSpot(personId, { ...cursor, source: 'cursor' });
    showLive(core, news);
    if (view) following.onView(personId, view);
  }

  function setViewport(viewport: Viewport, { fromFollow = false, glide = false } = {}): void {
    const { x, y, z } = get().viewport;
    following.stopGlide();
    if (viewport.x === x && viewport.y === y && viewport.z === z) return;
    if (fromFollow && glide) following.glideTo(viewport);
    else patch({ viewport });
    const { pageId } = get();
    if (fromFollow || !pageId) return;
    following.stop();
    presence.tell({ view: { pageId, ...viewport } });
    presence.start();
  }

  /** Everyone is about to be brought here. */
  function showOwnView(): void {
    const { pageId, viewport } = get();
    if (pageId) presence.tellAgain({ pageId, ...viewport });
    presence.start();
  }

  function setPage(pageId: string, { fromFollow = false } = {}): void {
    const { pages, pageId: before } = get();
    if (pageId === before || !pages.some(({ id }) => id === pageId)) return;
    patch({ pageId, selection: new Set() });
    if (fromFollow) return;
    following.stop();
    // Whoever looks along turns the page too.
    presence.tell({ view: { pageId, ...get().viewport } });
    presence.start();
  }

  function setStatus(status: 'live' | 'reconnecting'): void {
    if (get().status === 'removed') return;
    // Until the board is there, that is all that counts.
    if (get().board) patch({ status });
    if (status !== 'live') return;
    // The server forgets it of those who were away.
    if (get().following) presence.tell({ follow: get().following });
    outbox.wake();
    if (isLoading && failures > 0) void load();
  }

  function onRemoved(boardDeleted: boolean): void {
    generation += 1;
    clearTimeout(nextLoad);
    outbox.stop();
    presence.stop();
    patch({ status: 'removed', boardDeleted, leftWords: waitingWords(get()), pending: [] });
  }

  function onPeople(people: BoardPerson[]): void {
    const { following: followed, me } = get();
    const role = people.find(({ id }) => id === me?.personId)?.role;
    patch({ people, ...(me && role && role !== me.role && { me: { ...me, role } }) });
    if (followed && !people.some(({ id }) => id === followed)) patch({ following: null });
    // Hosts get more of the cards with numbers.
    if (me && role && (me.role === 'host') !== (role === 'host') && !isLoading) void load();
  }

  function onBoard(board: Board): void {
    const before = get();
    patch({ board });
    if (board.followHost && !before.board?.followHost) lookWithHost();
    if (isHeldBack(before) && !isHeldBack(get())) outbox.wake();
  }

  window.addEventListener('online', outbox.wake);

  return {
    getState: get,
    subscribe: core.subscribe,
    load,
    destroy: () => {
      isLeft = true;
      generation += 1;
      clearTimeout(nextLoad);
      presence.stop();
      following.stopGlide();
      following.forget();
      window.removeEventListener('online', outbox.wake);
      outbox.leave();
    },

    commit,
    drop,
    /**
     * For words that somebody leaves behind while the host holds everyone back: they go up later. Those that stood in an open note
     * when the host finished the board belong to it.
     */
    commitLater: (ops: readonly BoardOp[]) => void change(ops, { mayWait: true }),
    /** Words that are still being written; null once they are not. */
    keepWriting: (batch: KeptBatch | null) => {
      const { me } = get();
      if (me) keepWriting(me.personId, batch);
    },
    undo: () => turnBack('undo', 'redo'),
    redo: () => turnBack('redo', 'undo'),

    select: (ids: Iterable<string>, mode: 'set' | 'add' | 'toggle' = 'set') => {
      const { selection } = get();
      const chosen = new Set(ids);
      if (mode === 'add') patch({ selection: selection.union(chosen) });
      else patch({ selection: mode === 'toggle' ? selection.symmetricDifference(chosen) : chosen });
    },
    clearSelection: () => {
      if (get().selection.size > 0) patch({ selection: new Set() });
    },
    setPage,
    showOwnView,
    setViewport,
    setOnlyTheirs: (onlyTheirs: boolean) => patch({ onlyTheirs }),
    clearError: () => patch({ error: null }),
    clearStoppedFollowing: () => patch({ stoppedFollowing: null }),

    /** Where the person's pointer is. */
    cursor: (x: number, y: number) => {
      const { pageId } = get();
      if (!pageId) return;
      presence.tell({ cursor: { pageId, x, y } });
      presence.start();
    },
    /** What the person is drawing, since the last time. */
    inkLive: (ink: LiveInk) => {
      following.stop();
      presence.tellInk(ink);
      presence.start();
    },
    follow: following.follow,
    /** The person does something of their own; the screen offers to follow again. */
    stopFollowing: following.stop,
    nextPerson: following.nextPerson,
    followable: following.followable,
    setTvFollowsHost: following.setTvFollowsHost,

    // What the stream tells.
    setStatus,
    onOp,
    onBoard,
    onPeople,
    onFollowers: (followersCount: number) => patch({ followersCount }),
    onLive,
    onRemoved,
  };
}

/** The selection and the page, as far as they are still there. */
function onScreen(
  { selection, pageId, pages: before }: BoardStoreState,
  { items, pages }: BoardContent,
): Partial<BoardStoreState> {
  // Somebody deleted the page: the next one takes its place, or the last.
  const place = Math.max(
    0,
    before.findIndex(({ id }) => id === pageId),
  );
  const next = pages[Math.min(place, pages.length - 1)]?.id ?? null;
  const left = [...selection].filter((id) => items.get(id)?.deleted === false);
  return {
    items,
    pages,
    selection: left.length < selection.size ? new Set(left) : selection,
    pageId: pages.some(({ id }) => id === pageId) ? pageId : next,
  };
}
