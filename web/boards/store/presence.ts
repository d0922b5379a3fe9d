/** What this person does right now, told to the others a few times a second, and what the others do. */
import type { BoardPresence, LiveInk, LiveNews } from '#shared/records/boards.ts';
import { presenceInkSlice } from '#shared/vocabulary/boards.ts';
import { boardRequest } from '../board-client.ts';
import type { StoreCore } from './core.ts';
import type { LiveStroke } from './state.ts';

const presenceTickMs = 80;
/**
 * Counted in ticks: 25 ticks of 80 ms make a pruning about every 2 seconds, so an entry can stay
 * that much longer than its expiry.
 */
const TICKS_PER_PRUNING = 25;
const liveExpiryMs = 10_000;
const doneInkExpiryMs = 2000;
/** What is older is of no use to anybody. */
const PATIENCE_MS = 5000;

export type Presence = ReturnType<typeof createPresence>;

export function createPresence(core: StoreCore, key: string) {
  let timer: ReturnType<typeof setInterval> | undefined;
  let ticks = 0;
  // While a request is underway, ticks send nothing. What is told meanwhile gathers in `waiting`
  // and `strokes` for a later tick.
  let isPosting = false;
  let waiting: Pick<BoardPresence, 'cursor' | 'view' | 'follow'> = {};
  let strokes: LiveInk[] = [];
  let lastView = '';

  /** The next piece of the first stroke. */
  const nextInk = (): LiveInk | undefined => {
    // Cuts at most `presenceInkSlice` points off the oldest stroke. With a slice of n, a finished
    // stroke of 2n + 1 points goes out as n, n and 1, and `done` is true on the last piece alone,
    // so the others do not take the stroke for finished too early.
    const [stroke, ...others] = strokes;
    if (!stroke) return undefined;
    const rest = stroke.points.slice(presenceInkSlice);
    const isWhole = rest.length === 0;
    strokes = isWhole ? others : [{ ...stroke, points: rest }, ...others];
    return { ...stroke, points: stroke.points.slice(0, presenceInkSlice), done: stroke.done && isWhole };
  };

  async function post(): Promise<void> {
    if (isPosting || !core.get().me || core.get().status === 'removed') return;
    const { view, ...body } = waiting;
    const viewText = JSON.stringify(view);
    const ink = nextInk();
    // A missing view gives `undefined` as its text, which differs from `lastView` too, so `view:
    // undefined` can land in here. The check below that every value is undefined keeps an idle
    // tick from making a request.
    const presence: BoardPresence = { ...body, ...(ink && { ink }), ...(viewText !== lastView && { view }) };
    waiting = {};
    if (view) lastView = viewText;
    if (Object.values(presence).every((value) => value === undefined)) return;
    isPosting = true;
    // The next one tells the newest state anyway.
    const signal = AbortSignal.timeout(PATIENCE_MS);
    await boardRequest(key, '/live', { body: presence, signal }).catch(() => {});
    isPosting = false;
  }

  const tick = () => {
    ticks += 1;
    if (ticks % TICKS_PER_PRUNING === 0) prune(core);
    void post();
  };

  return {
    start: () => {
      timer ??= setInterval(tick, presenceTickMs);
    },
    stop: () => clearInterval(timer),
    tell: (news: typeof waiting) => {
      waiting = { ...waiting, ...news };
    },
    /** Also when the others have heard it: another host may have shown theirs since. */
    tellAgain: (view: BoardPresence['view']) => {
      lastView = '';
      waiting = { ...waiting, view };
    },
    tellInk: (ink: LiveInk) => {
      // Points join the last entry while it is the same unfinished stroke. If that entry has
      // already gone out whole, a new one with the same id starts, and `withInk` puts the pieces
      // together again.
      const last = strokes.at(-1);
      if (last?.id !== ink.id || last.done) strokes.push({ ...ink });
      else strokes[strokes.length - 1] = { ...ink, points: [...last.points, ...ink.points] };
    },
  };
}

function prune(core: StoreCore): void {
  const { live } = core.get();
  const now = Date.now();
  const cursors = new Map([...live.cursors].filter(([, { at }]) => now - at <= liveExpiryMs));
  const inks = new Map(
    [...live.inks].filter(([, { at, done }]) => now - at <= (done ? doneInkExpiryMs : liveExpiryMs)),
  );
  // Filtering can only shrink the maps, so comparing sizes is enough. Without a loss the state
  // keeps its old maps.
  if (cursors.size < live.cursors.size || inks.size < live.inks.size) core.patch({ live: { cursors, inks } });
}

/** Shows where somebody's pointer is, and what they are drawing. */
export function showLive(core: StoreCore, { personId, cursor, ink }: LiveNews): void {
  if (!cursor && !ink) return;
  const { live } = core.get();
  const at = Date.now();
  const cursors = cursor ? new Map(live.cursors).set(personId, { ...cursor, at }) : live.cursors;
  core.patch({ live: { cursors, inks: ink ? withInk(live.inks, { ...ink, personId, at }) : live.inks } });
}

function withInk(inks: ReadonlyMap<string, LiveStroke>, ink: LiveStroke): ReadonlyMap<string, LiveStroke> {
  const before = inks.get(ink.id);
  // A piece without points, such as one that just says the stroke is done, keeps the points
  // gathered so far.
  const points =
    before && ink.points.length > 0 ? [...before.points, ...ink.points] : (before?.points ?? ink.points);
  return new Map(inks).set(ink.id, { ...ink, points });
}
