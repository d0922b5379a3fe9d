/** Showing everybody something: a screen, a file, a board. One person at a time does, and whoever comes next takes their place. */
import type { CallPresenting } from '#shared/records/calls.ts';
import type { PresentInCall } from '#shared/rules/calls.ts';
import { wordKey } from '#shared/words.ts';
import { wasRefused } from '#web/foundation/api.ts';
import { callStore } from '#web/foundation/call-state.ts';
import { nativeHost } from '#web/foundation/host.ts';
import { createStore } from '#web/foundation/store.ts';
import { waitOrAbort } from '#web/foundation/wait-or-abort.ts';
import { askScreenAccess, presentInCall } from '../queries.ts';
import { phoneCalls, tellPhone } from './phone.ts';
import { change, isCurrent, session, takePresenting } from './session.ts';

const SCREEN_NOTICE = wordKey('The screen could not be shared.');
const STILL_SHOWN = wordKey('That did not work. Try again.');
const ASK_AGAIN_MS = 1500;
const READY_WITHIN_MS = 60_000;

/**
 * The newest change of the call that the server had made when it took the person's screen. Whoever presents according to an
 * older answer, or while that one is still awaited, is the one whose place they have taken.
 */
let sharedAt = 0;

export const canShareScreen = (): boolean =>
  !nativeHost && typeof navigator.mediaDevices?.getDisplayMedia === 'function';

/** Phones share theirs by their own means, which join the room for themselves. */
const phoneScreen = () => {
  const screen = phoneCalls()?.screenShare;
  return screen?.available ? screen : undefined;
};
export const canShareNative = (): boolean => phoneScreen() !== undefined;
export const stopPhoneScreen = (): void => tellPhone(() => phoneScreen()?.stop());

async function beginSharing(callId: string): Promise<void> {
  const phone = phoneScreen();
  if (!phone) {
    await session.media?.setScreenShare(true);
    return;
  }
  const { live } = await askScreenAccess(callId);
  if (!live) throw new Error('This server takes no screens of phones.');
  await phone.start({ callId, url: live.url, token: live.token });
}

async function endSharing(): Promise<void> {
  if (phoneScreen()) stopPhoneScreen();
  else await session.media?.setScreenShare(false).catch(() => {});
}

export async function shareScreen(on: boolean): Promise<void> {
  const { call } = callStore.get();
  const { media } = session;
  if (!call || !media) return;
  if (!on) {
    await endSharing();
    await stopScreen();
    return;
  }
  try {
    await beginSharing(call.id);
    if (session.media !== media) return;
    sharedAt = Infinity;
    change({ screenOn: true });
    ({ changes: sharedAt } = await present(call.id, { kind: 'screen' }));
  } catch (error) {
    await endSharing();
    if (session.media !== media) return;
    // The server may have taken it, and only its answer was lost.
    void stopScreen();
    if ((error as { code?: string }).code !== 'cancelled') change({ notice: SCREEN_NOTICE });
  }
}

/** The sharing ended outside of the page, or somebody else presents now. */
export async function stopScreen(): Promise<void> {
  const { call, screenOn } = callStore.get();
  if (!call || !screenOn) return;
  change({ screenOn: false });
  await present(call.id, { kind: null }).catch(() => {});
}

export async function stopPresenting(): Promise<void> {
  const { call, screenOn } = callStore.get();
  if (!call) return;
  if (screenOn) await endSharing();
  change({ screenOn: false });
  await present(call.id, { kind: null }).catch(() => {
    // Nobody sees the screen any more, but a file or a board stays where it is.
    if (!screenOn && isCurrent(call.id)) change({ notice: STILL_SHOWN });
  });
}

/** Whoever presents after the person takes the place of their screen. */
export function giveWayToPresenter(): void {
  const { call, screenOn } = callStore.get();
  const by = call?.presenting?.by;
  if (!screenOn || !by || by === call.identity || call.changes <= sharedAt) return;
  change({ screenOn: false });
  void endSharing();
}

async function present(callId: string, what: PresentInCall) {
  const answer = await presentInCall(callId, what);
  if (answer.status === 'ready') takePresenting(callId, answer);
  return answer;
}

export async function presentBoard(boardId: string): Promise<void> {
  const { call } = callStore.get();
  if (call) await present(call.id, { kind: 'board', boardId });
}

/**
 * Fails when the file cannot be shown, and when it is not ready after a minute: documents become pages first. `signal` calls
 * it off, even when everybody sees it by then.
 */
export async function presentFile(fileId: string, signal: AbortSignal): Promise<void> {
  const { call } = callStore.get();
  if (!call) return;
  const until = Date.now() + READY_WITHIN_MS;
  for (;;) {
    const answer = await present(call.id, { kind: 'file', fileId, page: 0 }).catch((error: unknown) => {
      if (wasRefused(error) || Date.now() > until) throw error;
      return null;
    });
    if (signal.aborted) {
      if (answer?.status !== 'preparing') await present(call.id, { kind: null });
      return;
    }
    if (answer?.status === 'ready' || !isCurrent(call.id)) return;
    if (Date.now() > until) throw new Error('It is not ready.');
    await waitOrAbort(ASK_AGAIN_MS, signal);
    if (signal.aborted) return;
  }
}

/** The file that this person shows everybody. */
export function ownFile(): (CallPresenting & { fileId: string }) | null {
  const { call } = callStore.get();
  const { presenting } = call ?? {};
  const isTheirs = presenting?.kind === 'file' && presenting.by === call?.identity;
  return isTheirs && presenting.fileId !== undefined ? { ...presenting, fileId: presenting.fileId } : null;
}

/** The page that the presenter has turned to, until the server has answered. */
export const askedPage = createStore<number | null>(null);
let isTurning = false;

/** However fast one turns, the requests go one after the other, and only the last page counts. */
export async function turnPage(page: number): Promise<void> {
  askedPage.set(page);
  if (isTurning) return;
  isTurning = true;
  for (;;) {
    const wanted = askedPage.get();
    const { call } = callStore.get();
    const file = ownFile();
    if (wanted === null || !call || !file) break;
    // What fails leaves the page as everybody else has it.
    await present(call.id, { kind: 'file', fileId: file.fileId, page: wanted, turns: true }).catch(() => {});
    if (askedPage.get() === wanted) break;
  }
  isTurning = false;
  askedPage.set(null);
}
