/** Brings this page's changes to the server: in their order, one batch at a time, until they have arrived. */
import { bringsMore, namedIn } from '#shared/boards/about-op.ts';
import type { BoardOp } from '#shared/records/boards.ts';
import { inEnglish } from '#shared/words.ts';
import { ApiError } from '#web/foundation/api.ts';
import { boardRequest, isKeyGone } from '../board-client.ts';
import type { StoreCore } from './core.ts';
import { forgetBatch } from './kept-work.ts';
import type { PendingBatch } from './state.ts';

export const retryDelays = [400, 1000, 2000, 4000, 8000] as const;
/** An answer that takes longer will not come. */
const PATIENCE_MS = 30_000;
/** Failures that pass by themselves. */
const PASSING = [0, 408, 429, 502, 503, 504, 507];
/** The host may let everyone go on, or somebody make room, while nobody tells this page. */
const HELD_MS = 8000;
/** What the server will take later, by its reason. */
const LATER: Readonly<Record<string, PendingBatch['held']>> = { held: 'paused', full: 'full' };

/** `onRefused`: the server will never take this batch. */
export function createOutbox(
  core: StoreCore,
  key: string,
  onRefused: (error: unknown, batch: PendingBatch) => Promise<void>,
) {
  let isUnderway = false;
  let retry: ReturnType<typeof setTimeout> | undefined;
  let release: ReturnType<typeof setTimeout> | undefined;
  let failures = 0;
  /** Nobody hears the stream any more, so the answer has to do. */
  let isLeft = false;

  const change = (batch: PendingBatch, change: Partial<PendingBatch>) => {
    const pending = core.get().pending.map((one) => (one.key === batch.key ? { ...one, ...change } : one));
    core.patch({ pending: stillPending(pending, core.get().seq) });
  };

  const takeOut = ({ key }: PendingBatch) =>
    core.patch({ pending: core.get().pending.filter((one) => one.key !== key) });

  const drop = (batch: PendingBatch) => {
    forgetBatch(batch.key);
    takeOut(batch);
  };

  const wait = (batch: PendingBatch) => {
    change(batch, { sent: false });
    const delay = retryDelays[Math.min(failures, retryDelays.length - 1)];
    failures += 1;
    if (failures > 1) core.patch({ saving: 'retrying' });
    retry = setTimeout(wake, delay);
  };

  /** What has nothing to do with it may overtake it. */
  const hold = (batch: PendingBatch, held: PendingBatch['held']) => {
    change(batch, { sent: false, held });
    release ??= setTimeout(wake, HELD_MS);
  };

  const letGo = () => {
    const { pending } = core.get();
    if (!pending.some(({ held }) => held)) return;
    core.patch({ pending: pending.map((batch) => ({ ...batch, held: undefined })) });
  };

  async function send({ ops, key: batchKey }: PendingBatch): Promise<number> {
    const answer = await boardRequest<{ seq?: number }>(key, '/ops', {
      body: ops,
      headers: { 'X-Batch-Key': batchKey },
      outlivesPage: true,
      signal: AbortSignal.timeout(PATIENCE_MS),
    });
    if (answer?.seq !== undefined) return answer.seq;
    // Torn off, or the page of a proxy between here and the server: nobody knows whether it has arrived.
    throw new ApiError(0, 'network', inEnglish('Something went wrong.'));
  }

  async function sendNext(): Promise<void> {
    const batch = nextOf(core.get().pending);
    if (isUnderway || retry !== undefined || !batch || core.get().status === 'removed') return;
    isUnderway = true;
    change(batch, { sent: true });
    let refusal: unknown;
    try {
      const seq = await send(batch);
      failures = 0;
      core.patch({ saving: 'ok' });
      if (isLeft) drop(batch);
      else change(batch, { ackSeq: seq });
      // There may be room now.
      if (batch.ops.some(({ type }) => type === 'delete' || type === 'page_delete')) letGo();
    } catch (error) {
      if (core.get().status === 'removed') return;
      if (isWorthRetrying(error, failures)) {
        wait(batch);
        return;
      }
      const later = error instanceof ApiError ? LATER[error.code] : undefined;
      if (later) hold(batch, later);
      else refusal = error;
    } finally {
      isUnderway = false;
    }
    if (refusal) {
      failures = 0;
      // The key is not good any more. The work stays on the device until the board is opened with a new one.
      const isKept = isKeyGone(refusal);
      if (isKept) change(batch, { sent: false });
      else takeOut(batch);
      await onRefused(refusal, batch);
      core.patch({ saving: 'ok' });
      if (isKept) return;
      // By now its words have another place, or the screen shows them.
      forgetBatch(batch.key);
    }
    await sendNext();
  }

  /** Sends what waits, without waiting for the next try. */
  function wake(): void {
    clearTimeout(retry);
    clearTimeout(release);
    retry = release = undefined;
    letGo();
    void sendNext();
  }

  /** The screen is gone. What waits here still goes to the server: the next screen would not send it. */
  function leave(): void {
    isLeft = true;
    core
      .get()
      .pending.filter(({ ackSeq }) => ackSeq !== null)
      .forEach(drop);
    wake();
  }

  const stop = () => {
    clearTimeout(retry);
    clearTimeout(release);
  };

  return { wake, sendNext, leave, stop };
}

/**
 * The first batch that can go now. While others are held back, what is about the same things waits with them, and on a
 * full board whatever needs room. Votes are for what the server has, so they wait only for things that are new.
 */
function nextOf(pending: readonly PendingBatch[]): PendingBatch | undefined {
  const held = pending.filter((batch) => batch.held);
  const heldOps = held.flatMap(({ ops }) => ops);
  const named = new Set(heldOps.flatMap(namedIn));
  const added = new Set(heldOps.filter(({ type }) => type === 'add').flatMap(namedIn));
  const isFull = held.some((batch) => batch.held === 'full');
  const hasToWait = (op: BoardOp) =>
    (isFull && bringsMore(op)) || namedIn(op).some((id) => (op.type === 'vote' ? added : named).has(id));
  return pending.find((batch) => !batch.sent && !batch.held && !batch.ops.some(hasToWait));
}

function isWorthRetrying(error: unknown, failures: number): boolean {
  if (!(error instanceof ApiError)) return false;
  return PASSING.includes(error.status) || (error.status >= 500 && failures < 3);
}

/** Without the batches that have come back from the server, which the device need not keep any more. */
export function stillPending(pending: readonly PendingBatch[], seq: number): readonly PendingBatch[] {
  const left = pending.filter(({ key, ops, echoed, ackSeq }) => {
    const isBack = echoed >= ops.length || (ackSeq !== null && ackSeq <= seq);
    if (isBack) forgetBatch(key);
    return !isBack;
  });
  return left.length < pending.length ? left : pending;
}
