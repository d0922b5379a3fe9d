/**
 * One presentation, from its file to its end, as the presenter's page leads it. It belongs to no screen: what comes late, or from
 * a timer, always meets the newest state.
 *
 * opening.ts   the slides, and the presentation of before that goes on    changes.ts   what the presenter does with the slides
 * telling.ts   what those who follow are told of it                       on-server.ts, state-saver.ts  what the server has
 * ../audience/audience.ts  who follows, their hands, voices and words
 */
import type { Presentation } from '#shared/records/presentations.ts';
import { initialPresentationState, type PresentationState } from '#shared/vocabulary/presentation-model.ts';
import type { PdfPages } from '#web/files/public/pages/pdf.ts';
import { ApiError } from '#web/foundation/api.ts';
import { keepAwake } from '#web/foundation/device/keep-awake.ts';
import { nativeHost } from '#web/foundation/host.ts';
import { createStore, type Readable } from '#web/foundation/store.ts';
import { UserError } from '#web/foundation/ui/errors.ts';
import type { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { createAudience } from '../audience/audience.ts';
import { createOpenMic } from '../audience/open-mic.ts';
import { openPresentationChannel } from '../display-channel.ts';
import { endForEveryone } from '../queries.ts';
import { remember } from '../remembered.ts';
import { showOnPhoneDisplay } from '../second-screen/phone-display.ts';
import { createChanges } from './changes.ts';
import { isOver, keepOnServer } from './on-server.ts';
import { openSlides, type PresentedFile, resumeOrStart, whereItWas } from './opening.ts';
import { createTelling } from './telling.ts';

export type Presenting = {
  /** `preparing`: the server still makes a PDF of the file. `failed`: there is nothing to show. */
  phase: 'opening' | 'preparing' | 'failed' | 'presenting';
  /** Why it failed. */
  failure: string | null;
  doc: PdfPages | null;
  state: PresentationState;
  /** Null where nobody can follow, and only this page shows the slides. */
  presentation: Presentation | null;
  /** Why nobody can. */
  shareFailure: string | null;
  link: string | null;
  /** When it began, in milliseconds. */
  since: number;
  /** What the speaker wrote for each slide. */
  notes: readonly string[];
  room: 'none' | 'joined' | 'lost';
  listeners: number;
  /** The server cannot be reached: nobody sees what changes until the line is back. */
  isCutOff: boolean;
  /** Why it ended without its presenter, such as while their computer slept. What they drew is only here any more. */
  endedBecause: string | null;
  /** Other windows of this browser find the presentation by it. */
  key: string | null;
  /** A screen is plugged into the phone, and shows the slides. */
  isOnPhoneDisplay: boolean;
};

type SessionOptions = {
  /** It is over, whatever the presenter did. */
  onOver: (message: string) => void;
  say: ReturnType<typeof useToast>;
};

export type PresenterSession = ReturnType<typeof openPresenterSession>;

const HEARTBEAT_EVERY_MS = 30_000;
/** Who was invited, and whether the line holds. */
const LOOK_EVERY_MS = 2000;
const STATE_EVERY_MS = 10_000;
/** A window that opens has to load the slides first. */
const WINDOW_OPENS_MS = [800, 2000, 4000];
/** What was said last is still on its way to the others. */
const LAST_WORDS_MS = 3000;

/** Opens the file and begins, or goes on where this device left off. `release` ends it here; the presentation itself goes on. */
export function openPresenterSession(file: PresentedFile, { onOver, say }: SessionOptions) {
  const store = createStore<Presenting>({
    phase: 'opening',
    failure: null,
    doc: null,
    state: initialPresentationState,
    presentation: null,
    shareFailure: null,
    link: null,
    since: Date.now(),
    notes: [],
    room: 'none',
    listeners: 0,
    isCutOff: false,
    endedBecause: null,
    key: null,
    isOnPhoneDisplay: false,
  });
  const change = (part: Partial<Presenting>) => store.set((old) => ({ ...old, ...part }));
  const stateOf = () => store.get().state;
  const releases: (() => void)[] = [];
  const leaving = new AbortController();
  const { signal } = leaving;
  let bytes: ArrayBuffer | null = null;
  let isEnded = false;

  const idOf = () => (isEnded ? undefined : store.get().presentation?.id);
  const every = (ms: number, work: () => void) => {
    const timer = setInterval(work, ms);
    releases.push(() => clearInterval(timer));
  };
  const audience = createAudience({ idOf, say });
  releases.push(audience.release);
  const telling = createTelling(stateOf);
  const { ways } = telling;
  const { saver, beat } = keepOnServer({
    fileId: file.id,
    signal,
    idOf,
    stateOf,
    listeners: () => store.get().listeners,
    onEnded: closeAsEnded,
    say,
  });
  const { present, moveView, allow } = createChanges({
    stateOf,
    show: (state) => change({ state }),
    telling,
    saver,
    say,
  });
  const openMic = createOpenMic({
    idOf,
    say,
    isOn: () => stateOf().openMic === true,
    show: (isOn) => allow({ openMic: isOn }),
    signal,
  });

  function closeAsEnded(message: string): void {
    if (isEnded || signal.aborted) return;
    forget();
    ways.room?.close();
    ways.room = null;
    audience.leave();
    const hasMarks = Object.keys(stateOf().marks).length > 0;
    const endedBecause = hasMarks ? message : null;
    change({ presentation: null, shareFailure: message, room: 'none', listeners: 0, endedBecause });
    if (!hasMarks) onOver(message);
  }
  function forget(): void {
    audience.forgetWords();
    isEnded = true;
    remember(file.id, null);
  }

  async function enterRoom({ live }: Presentation): Promise<void> {
    if (!live) return;
    const lose = () => {
      ways.room = null;
      audience.leave();
      if (!signal.aborted) change({ room: 'lost', listeners: 0 });
    };
    try {
      const { connectLive } = await import('../live/live-room.ts');
      const joined = await connectLive({
        ...live,
        ...audience.events,
        role: 'presenter',
        onMessage: () => {},
        onListeners: (listeners) => signal.aborted || change({ listeners }),
        onReach: telling.greet,
        onLost: (why) => {
          lose();
          // Ended from elsewhere, or for another reason that the server knows.
          if (why === 'ended') beat();
          if (why !== 'moved' || signal.aborted) return;
          // That window has the slides now, and this one must not turn them back.
          isEnded = true;
          onOver(translate('You are presenting this in another window now.'));
        },
      });
      if (signal.aborted) {
        joined.close();
        return;
      }
      ways.room = joined;
      audience.enter(joined);
      change({ room: 'joined' });
      telling.tellState();
    } catch {
      lose();
    }
  }

  let isLooking = false;
  async function look(): Promise<void> {
    if (isLooking) return;
    isLooking = true;
    const isCutOff = !(await audience.loadPeople());
    isLooking = false;
    if (signal.aborted || isCutOff === store.get().isCutOff) return;
    change({ isCutOff });
    if (isCutOff) return;
    saver.now();
    say(translate('The connection is back.'));
  }

  function fail(error: unknown): void {
    if (signal.aborted) return;
    const isWritten = error instanceof ApiError || error instanceof UserError;
    const failure = isWritten ? error.message : translate('The slides could not be opened.');
    change({ phase: 'failed', failure });
  }

  async function open(): Promise<void> {
    const slides = await openSlides(file, signal, () => change({ phase: 'preparing' })).catch(fail);
    if (!slides) return;
    const { doc } = slides;
    bytes = slides.bytes;
    releases.push(doc.destroy);
    if (signal.aborted) {
      release();
      return;
    }

    const begun = await resumeOrStart(file.id, doc.count);
    if (signal.aborted) return;
    const { presentation = null, link = null, shareFailure = null } = begun;
    const key = presentation?.id ?? localKey();
    const display = nativeHost?.display;
    ways.windows = openPresentationChannel(key, display);
    const startedAt = Date.parse(presentation?.startedAt ?? '');
    change({
      phase: 'presenting',
      doc,
      presentation,
      link,
      shareFailure,
      key,
      notes: presentation?.notes ?? slides.notes,
      ...(presentation && { state: whereItWas(presentation.state, doc.count) }),
      ...(startedAt > 0 && { since: startedAt }),
    });
    const onPhoneDisplay = {
      onConnected: (isOnPhoneDisplay: boolean) => {
        change({ isOnPhoneDisplay });
        if (isOnPhoneDisplay) telling.tellState();
      },
      onShown: telling.tellState,
    };
    releases.push(
      display ? showOnPhoneDisplay(display, { bytes: slides.bytes, key }, onPhoneDisplay) : keepAwake(),
    );
    if (presentation) {
      // What was allowed before is not any more.
      if (begun.isResumed) saver.now();
      void look();
      every(LOOK_EVERY_MS, () => void look());
      every(HEARTBEAT_EVERY_MS, beat);
    }
    every(STATE_EVERY_MS, telling.repeatState);
    if (presentation) await enterRoom(presentation);
  }

  /** It can be called again: whatever came since is given back too. */
  function release(): void {
    leaving.abort();
    saver.close();
    for (const end of releases.splice(0)) end();
    const { room, windows } = ways;
    Object.assign(ways, { room: null, windows: null });
    windows?.close();
    if (room) setTimeout(room.close, isEnded ? LAST_WORDS_MS : 0);
  }

  void open();

  return {
    store: store as Readable<Presenting>,
    audience,
    release,
    present,
    /** Which part of the slide shows. `isOver`: nobody moves it any more. */
    lookAt: (view: PresentationState['view'] | null, isOver: boolean): void => {
      if (isOver) present({ t: 'view', slide: stateOf().slide, view });
      else moveView(view);
    },
    openMic,
    goToSlide: (index: number) => {
      const { doc, state } = store.get();
      const slide = Math.max(0, Math.min((doc?.count ?? 1) - 1, index));
      if (doc && slide !== state.slide) present({ t: 'slide', slide });
    },
    allowCopy: (isAllowed: boolean) => {
      telling.tell({ t: 'copy', allowed: isAllowed });
      allow({ copyAllowed: isAllowed });
    },
    /** A window opens that shows the slides, and hears nothing until it is there. */
    tellOpeningWindow: () => {
      for (const ms of WINDOW_OPENS_MS) setTimeout(telling.tellWindows, ms);
    },
    /** Ends it for everyone. Fails when the server does not. */
    end: async (): Promise<void> => {
      const id = idOf();
      if (id) {
        await endForEveryone(id).catch((error: unknown) => {
          if (!isOver(error)) throw error;
        });
      }
      forget();
      telling.tell({ t: 'ended' });
    },
    /** The slides with what was drawn on them. */
    markedUpCopy: async (): Promise<File> => {
      const { doc, state } = store.get();
      if (!doc || !bytes) throw new UserError(translate('The marked-up copy could not be saved.'));
      const { markedUpSlides } = await import('#web/files/public/pages/write-marks.ts');
      return markedUpSlides(bytes.slice(0), doc, state, file.name);
    },
  };
}

const localKey = () => `local-${Math.random().toString(36).slice(2, 12).padEnd(10, '0')}`;
