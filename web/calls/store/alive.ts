/** Keeps the current call in step with the server, and its media going when the page comes back. */
import type { Call } from '#shared/records/calls.ts';
import { wasRefused } from '#web/foundation/api.ts';
import { callStore } from '#web/foundation/call-state.ts';
import { untilNextTry } from '#web/foundation/next-try.ts';
import { beat, readOwnCall, tellClosing } from '../queries.ts';
import { giveWayToPresenter } from './presenting.ts';
import { applyCall, change, isCurrent, isInCall, newestPresenting, placeOf, session } from './session.ts';

const BEAT_EVERY_MS = 30_000;
const REVIVE_AFTER_MS = 700;
/** Whether a call is over has to be known soon, or it counts as lost. */
const ANSWER_WITHIN_MS = 4000;

let beating: ReturnType<typeof setInterval> | undefined;

/** `onEnded` hears why. */
export function keepAlive(callId: string, onEnded: (reason: string | null) => void): void {
  clearInterval(beating);
  const tell = async () => {
    const answer = await beat(placeOf(callId), callStore.get().cameraOn).catch(() => null);
    const { call } = callStore.get();
    if (!answer || call?.id !== callId || !isInCall()) return;
    if (answer.ended) {
      onEnded(answer.reason ?? null);
      return;
    }
    const { minutesLeft, aloneSince, changes } = answer;
    const presenting =
      answer.presenting === undefined ? undefined : newestPresenting({ ...answer, id: callId });
    // An answer that is older than what the page knows only tells the minutes.
    const news = changes < call.changes ? {} : known({ aloneSince, presenting });
    change({ call: { ...call, minutesLeft, ...news } });
    giveWayToPresenter();
    // The page was not told of something, who came for instance.
    if (changes <= call.changes) return;
    const next = await readOwnCall(placeOf(callId)).catch(() => null);
    if (next) applyCall(next);
    giveWayToPresenter();
  };
  beating = setInterval(() => void tell(), BEAT_EVERY_MS);
}

/** Without those that the server left out. */
const known = (news: Partial<Pick<Call, 'aloneSince' | 'presenting'>>): typeof news =>
  Object.fromEntries(Object.entries(news).filter(([, value]) => value !== undefined));

export function stopKeepingAlive(): void {
  clearInterval(beating);
  beating = undefined;
}

/** `late` where no answer comes soon. On a dead line a question waits, and may be answered once that is back. */
async function soon<Answer>(answer: Promise<Answer>, late: Answer): Promise<Answer> {
  const { promise, resolve } = Promise.withResolvers<Answer>();
  const timer = setTimeout(resolve, ANSWER_WITHIN_MS, late);
  try {
    return await Promise.race([answer, promise]);
  } finally {
    clearTimeout(timer);
  }
}

/** What the server knows of the current call, or null when it does not say so soon. */
export const askSoon = (callId: string): Promise<Call | null> =>
  soon(
    readOwnCall(placeOf(callId)).catch(() => null),
    null,
  );

/**
 * Waits for as long as the server cannot be reached, which the room outlasts by itself. Answers whether it had to. `isWanted`
 * says whether anybody still waits for it.
 */
export async function waitForLine(callId: string, isWanted: () => boolean): Promise<boolean> {
  const isReached = () =>
    soon(
      readOwnCall(placeOf(callId)).then(() => true, wasRefused),
      false,
    );
  for (let hadToWait = false; ; hadToWait = true) {
    if ((await isReached()) || !isWanted()) return hadToWait;
    await untilNextTry(0);
  }
}

/** Phones and browsers stop sound and picture of pages that nobody sees. */
function reviveSoon(): void {
  const { media } = session;
  const { call } = callStore.get();
  if (document.visibilityState !== 'visible' || !media || !call || !isInCall()) return;
  setTimeout(() => {
    if (session.media === media && isCurrent(call.id)) void media.revive();
  }, REVIVE_AFTER_MS);
}
document.addEventListener('visibilitychange', reviveSoon);
addEventListener('pageshow', reviveSoon);
addEventListener('varno:app-active', reviveSoon);

/** The others need not wait for whoever closes the page. A phone that carries the sound goes on without it. */
addEventListener('pagehide', ({ persisted }) => {
  const { call } = callStore.get();
  if (call && isInCall() && !persisted && !session.isNative) tellClosing(placeOf(call.id));
});
