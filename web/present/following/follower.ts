/**
 * Follows a presentation: through its room, and by asking the server whenever nothing comes from there. So the right slide
 * shows on any line, also on one that is too weak for sound.
 */
import type { FollowedState, PresentationJoin, SibboPresence } from '#shared/records/presentations.ts';
import {
  initialPresentationState,
  type PresentationMessage,
  type PresentationState,
  presentationFollower,
} from '#shared/vocabulary/presentation-model.ts';
import { PRESENTER_HEADER, presenterIdentity } from '#shared/vocabulary/presentations.ts';
import type { PdfPages } from '#web/files/public/pages/pdf.ts';
import { fetchWhole, jsonOf } from '#web/foundation/fetch-whole.ts';
import { createStore, type Readable } from '#web/foundation/store.ts';
import { waitOrAbort } from '#web/foundation/wait-or-abort.ts';
import { translate } from '#web/foundation/words.ts';
import { type Laser, laserOf } from '../laser.ts';
import type { LiveRoom, LiveRoomOptions, MeetingChatLine } from '../live/live-room.ts';
import { addChatLine, cleanChatText } from '../live/meeting-chat.ts';

const ASK_EVERY_MS = 2000;
/** A phone that changes its network leaves a request behind that nobody answers. */
const ANSWER_WITHIN_MS = 8000;
/** A presenter who loads their page anew is back before that. */
const MISSED_AFTER_MS = 8000;
/** Ways between two pages come back, or are found after a while. */
const GIVE_UP_AFTER_MS = 45_000;
const TOAST_MS = 5000;

/** Open, and as they came: for a download they are needed once more. */
export type Slides = { join: PresentationJoin; doc: PdfPages; bytes: ArrayBuffer };

export type Following = {
  state: PresentationState;
  laser: Laser | null;
  sibbo: SibboPresence | null;
  /** `none`: there is no room to join; `busy`: it could not be joined; `stopped`: it was lost. */
  sound: 'live' | 'none' | 'busy' | 'stopped';
  /** The presenter allowed it to this page alone. */
  mayDownload: boolean;
  /** Whose line is broken: this page's own, or the presenter's. */
  cutOff: 'here' | 'there' | null;
  /** How it ended. */
  over: 'ended' | 'left' | null;
} & Live;

/** What there is only in the room. */
type Live = {
  room: LiveRoom | null;
  isAudioBlocked: boolean;
  handIsUp: boolean;
  asksForSlides: boolean;
  canSpeak: boolean;
  /** They may since a moment ago. */
  mayNowSpeak: boolean;
  micIsOn: boolean;
  chatIsOpen: boolean;
  toast: string | null;
  /** When the presenter went, once they have been away for a while. */
  missedSince: number | null;
};

const ALONE: Live = {
  room: null,
  isAudioBlocked: false,
  handIsUp: false,
  asksForSlides: false,
  canSpeak: false,
  mayNowSpeak: false,
  micIsOn: false,
  chatIsOpen: false,
  toast: null,
  missedSince: null,
};

export type MeetingChat = { lines: readonly MeetingChatLine[]; unread: number };

export type Follower = ReturnType<typeof createFollower>;

/** Follows once it was started; `start` answers what ends it. */
export function createFollower(join: PresentationJoin) {
  const apply = presentationFollower();
  const following = createStore<Following>({
    ...ALONE,
    state: apply(initialPresentationState, { t: 'state', state: join.state }),
    laser: null,
    sibbo: join.sibbo ?? null,
    sound: 'live',
    mayDownload: false,
    cutOff: null,
    over: null,
  });
  const chat = createStore<MeetingChat>({ lines: [], unread: 0 });
  const change = (part: Partial<Following>) => following.set((old) => ({ ...old, ...part }));
  const leaving = new AbortController();
  const { signal } = leaving;
  const timers = { toast: newTimer(), speaking: newTimer(), missing: newTimer() };

  /** The presenter's whole state came through the room, and so does what changes it. */
  let isInTouch = false;
  /** What the server answered last, as long as nothing came through the room since. */
  let known: string | null = null;
  let heard = 0;

  function end(over: Following['over']): void {
    if (signal.aborted) return;
    leaving.abort();
    following.get().room?.close();
    for (const timer of Object.values(timers)) timer.stop();
    change({ ...ALONE, over });
  }

  function hear(message: PresentationMessage): void {
    if (message.t === 'ended') end('ended');
    else if (message.t === 'copy') takeCopy(message.allowed);
    else if (message.t === 'laser') change({ laser: laserOf(message) });
    else {
      isInTouch ||= message.t === 'state';
      heard += 1;
      known = null;
      change({ state: apply(following.get().state, message) });
    }
  }

  /** Who has the slides asks for them no more, and the presenter sees that too. */
  function takeCopy(mayDownload: boolean): void {
    const { room, asksForSlides } = following.get();
    change({ mayDownload, asksForSlides: asksForSlides && !mayDownload });
    if (mayDownload && asksForSlides) room?.setWantsCopy(false).catch(() => {});
  }

  /** Answers whether the server hears nothing from the presenter, either. */
  async function ask(): Promise<Following['cutOff']> {
    const before = heard;
    const headers: Record<string, string> = known === null ? {} : { 'if-none-match': known };
    const answer = await fetchWhole(join.stateUrl, { headers, signal, quietMs: ANSWER_WITHIN_MS });
    if (signal.aborted) return null;
    if (answer.status === 404) end('ended');
    const cutOff = answer.headers.get(PRESENTER_HEADER) === 'silent' ? 'there' : null;
    // What came through the room meanwhile is newer.
    if (answer.status !== 200 || heard !== before) return cutOff;
    const { sibbo = null, ...state } = jsonOf<FollowedState>(answer.bytes);
    const etag = answer.headers.get('etag');
    const { missedSince } = following.get();
    // Who turns the slides has not left: only their way to the room is lost.
    const isThere = missedSince !== null && known !== null && known !== etag;
    known = etag;
    change({
      state: apply(following.get().state, { t: 'state', state }),
      sibbo,
      ...(isThere && { missedSince: null, sound: 'stopped' }),
    });
    return cutOff;
  }

  function noteLine(cutOff: Following['cutOff']): void {
    const { cutOff: before, missedSince } = following.get();
    if (cutOff === before) return;
    change({ cutOff });
    if (cutOff === null && missedSince === null) say(translate('The connection is back.'));
  }

  async function askAgainAndAgain(): Promise<void> {
    let next = waitOrAbort(ASK_EVERY_MS, signal);
    let heardBefore = heard;
    for (;;) {
      await next;
      if (signal.aborted) return;
      next = waitOrAbort(ASK_EVERY_MS, signal);
      const isReached = following.get().room?.hearsPresenter() === true;
      if (!isReached) isInTouch = false;
      // What was just said may not be on the server yet, and an older slide would come back.
      const isAhead = isReached && heard !== heardBefore;
      heardBefore = heard;
      // What does not come comes the next time.
      const cutOff = isInTouch || isAhead ? null : await ask().catch(() => 'here' as const);
      if (signal.aborted) return;
      noteLine(cutOff);
    }
  }

  function goOnWithout(sound: Following['sound']): void {
    if (signal.aborted) return;
    const { room } = following.get();
    isInTouch = false;
    for (const timer of Object.values(timers)) timer.stop();
    change({ ...ALONE, sound });
    room?.close();
  }

  function say(toast: string | null): void {
    change({ toast });
    timers.toast.start(TOAST_MS, () => change({ toast: null }));
  }

  function letSpeak(isAllowed: boolean): void {
    const { canSpeak: couldSpeak, room } = following.get();
    if (isAllowed) {
      change({ canSpeak: true, mayNowSpeak: true });
      if (!couldSpeak) say(null);
      timers.speaking.start(TOAST_MS, () => change({ mayNowSpeak: false }));
      return;
    }
    change({ canSpeak: false, mayNowSpeak: false, micIsOn: false });
    if (!couldSpeak) return say(null);
    change({ handIsUp: false });
    // The presenter sees it too.
    room?.setHand(false).catch(() => {});
    return say(translate('The presenter has turned your microphone off.'));
  }

  function notePresenter(isHere: boolean): void {
    if (isHere) {
      timers.missing.stop();
      change({ missedSince: null, sound: 'live' });
      return;
    }
    if (timers.missing.isRunning() || following.get().missedSince !== null) return;
    const since = Date.now();
    const look = () => {
      // They are there, and only the way to them is missing: some networks let no sound through.
      const isCutOff = following.get().room?.hearsPresenter() === false;
      if (!isCutOff) change({ missedSince: since });
      else if (Date.now() - since > GIVE_UP_AFTER_MS) goOnWithout(heard > 0 ? 'stopped' : 'none');
      else timers.missing.start(MISSED_AFTER_MS, look);
    };
    timers.missing.start(MISSED_AFTER_MS, look);
  }

  async function enterRoom(live: NonNullable<PresentationJoin['live']>): Promise<void> {
    let isLost = false;
    /** Nothing counts any more once they have left the presentation or the room. */
    const during =
      <Values extends unknown[]>(take: (...values: Values) => void) =>
      (...values: Values) => {
        if (!signal.aborted && !isLost) take(...values);
      };
    const events: Omit<LiveRoomOptions, 'url' | 'token' | 'role'> = {
      onMessage: during(hear),
      onListeners: () => {},
      onLost: during(() => {
        isLost = true;
        goOnWithout('stopped');
      }),
      onSibbo: during((sibbo) => change({ sibbo })),
      onPresenter: during(notePresenter),
      onCanSpeak: during(letSpeak),
      onAudioBlocked: during((isAudioBlocked) => change({ isAudioBlocked })),
      onChat: during((line) => {
        const { chatIsOpen } = following.get();
        chat.set((now) => {
          const lines = addChatLine(now.lines, line);
          return lines === now.lines ? now : { lines, unread: chatIsOpen ? 0 : now.unread + 1 };
        });
      }),
      // Something may have been said while the line was broken.
      onReach: during((identity) => {
        if (identity === presenterIdentity) isInTouch = false;
      }),
    };
    try {
      const { connectLive } = await import('../live/live-room.ts');
      const room = await connectLive({ ...live, role: 'viewer', ...events });
      if (signal.aborted || isLost) return room.close();
      change({ room, isAudioBlocked: !room.canPlayAudio() });
      // Everybody may speak already: nothing has changed, so nobody tells.
      if (room.canSpeak()) letSpeak(true);
    } catch {
      goOnWithout('busy');
    }
    return undefined;
  }

  /** Does something in the room, and shows it once that has worked. */
  async function attempt(
    work: (room: LiveRoom) => Promise<Partial<Following>>,
    failure: string,
  ): Promise<void> {
    const { room } = following.get();
    if (!room) return;
    say(null);
    try {
      const done = await work(room);
      if (following.get().room === room) change(done);
    } catch {
      if (following.get().room === room) say(failure);
    }
  }

  return {
    following: following as Readable<Following>,
    chat: chat as Readable<MeetingChat>,
    start: (): (() => void) => {
      if (join.live) void enterRoom(join.live);
      else change({ sound: 'none' });
      void askAgainAndAgain();
      return () => end(null);
    },
    leave: () => end('left'),
    say,
    startAudio: () =>
      void following
        .get()
        .room?.startAudio()
        .catch(() => {}),
    turnHand: () => {
      const handIsUp = !following.get().handIsUp;
      return attempt(
        async (room) => {
          await room.setHand(handIsUp);
          return { handIsUp };
        },
        handIsUp
          ? translate('Could not raise your hand. Try again.')
          : translate('Could not lower your hand. Try again.'),
      );
    },
    turnMic: () => {
      const isOn = !following.get().micIsOn;
      return attempt(
        async (room) => {
          await room.setMic(isOn);
          // They know by now that they may.
          return { micIsOn: room.micOn(), mayNowSpeak: false };
        },
        isOn
          ? translate('The microphone could not be turned on. Check that this site may use it.')
          : translate('The microphone could not be turned off. Try again.'),
      );
    },
    turnSlidesRequest: () => {
      const asksForSlides = !following.get().asksForSlides;
      return attempt(
        async (room) => {
          await room.setWantsCopy(asksForSlides);
          return { asksForSlides };
        },
        asksForSlides
          ? translate('Could not send your request. Try again.')
          : translate('Could not cancel your request. Try again.'),
      );
    },
    openChat: (chatIsOpen: boolean) => {
      change({ chatIsOpen });
      if (chatIsOpen) chat.set((now) => ({ ...now, unread: 0 }));
    },
    /** Answers whether there was something to send. */
    sendChat: (words: string): boolean => {
      const { room } = following.get();
      const text = cleanChatText(words);
      if (!room || text === '') return false;
      room.sendChat(text);
      const id = Date.now().toString(36) + Math.random().toString(36).slice(2, 8);
      const line = { id, from: room.identity(), name: translate('You'), text, at: Date.now() };
      chat.set(({ lines, unread }) => ({ lines: addChatLine(lines, line), unread }));
      return true;
    },
  };
}

function newTimer() {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const stop = () => {
    clearTimeout(timer);
    timer = undefined;
  };
  return {
    stop,
    isRunning: () => timer !== undefined,
    start: (ms: number, work: () => void) => {
      stop();
      timer = setTimeout(() => {
        timer = undefined;
        work();
      }, ms);
    },
  };
}
