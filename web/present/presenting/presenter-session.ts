/**
 * One presentation, from its file to its end, as the presenter's page leads it. It belongs to no screen: what comes late, or from
 * a timer, always meets the newest state.
 *
 * Each change takes the same way: it is applied here, told to everyone who follows, and saved for those without a place in the
 * room.
 */
import type { Presentation } from '#shared/records/presentations.ts';
import {
  applyPresentationMessage,
  initialPresentationState,
  type PresentationMessage,
  type PresentationState,
} from '#shared/vocabulary/presentation-model.ts';
import { MOST_LISTENERS, MOST_SLIDE_MARKS } from '#shared/vocabulary/presentations.ts';
import type { PdfPages } from '#web/files/public/pages/pdf.ts';
import { ApiError, wasRefused } from '#web/foundation/api.ts';
import { keepAwake } from '#web/foundation/device/keep-awake.ts';
import { nativeHost } from '#web/foundation/host.ts';
import { createStore, type Readable } from '#web/foundation/store.ts';
import { UserError } from '#web/foundation/ui/errors.ts';
import type { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { createAudience } from '../audience/audience.ts';
import { createOpenMic } from '../audience/open-mic.ts';
import { openPresentationChannel } from '../display-channel.ts';
import type { LiveRoom } from '../live/live-room.ts';
import { endForEveryone, saveState, sendHeartbeat } from '../queries.ts';
import { showOnPhoneDisplay } from '../second-screen/phone-display.ts';
import { fetchSlides, type PresentedFile, prepare, resumeOrStart, whereItWas } from './opening.ts';
import { remember } from './remembered.ts';
import { createStateSaver } from './state-saver.ts';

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
const PEOPLE_EVERY_MS = 60_000;
const STATE_EVERY_MS = 10_000;
const VIEW_EVERY_MS = 50;
/** A window that opens has to load the slides first. */
const WINDOW_OPENS_MS = [800, 2000, 4000];
/** What was said last is still on its way to the others. */
const LAST_WORDS_MS = 3000;

const ENDED = () => translate('This presentation has ended.');

/** The newest session of each file: what an older one still saves must not turn its slides back. */
const newest = new Map<string, AbortSignal>();

/** How each change is kept: at once, or together with others that come right after it. */
const SAVES: { [Kind in PresentationMessage['t']]?: 'now' | 'soon' } = {
  slide: 'now',
  mark: 'now',
  clear: 'now',
  black: 'soon',
  erase: 'soon',
  view: 'soon',
};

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
    endedBecause: null,
    key: null,
    isOnPhoneDisplay: false,
  });
  const change = (part: Partial<Presenting>) => store.set((old) => ({ ...old, ...part }));
  const releases: (() => void)[] = [];
  const leaving = new AbortController();
  const { signal } = leaving;
  newest.set(file.id, signal);
  let bytes: ArrayBuffer | null = null;
  let room: LiveRoom | null = null;
  let channel: ReturnType<typeof openPresentationChannel> | null = null;
  let isEnded = false;
  /** What everybody in the room was told as a whole. */
  let toldState: PresentationState | null = null;
  /** Something is being drawn. It is in no state yet, and would vanish wherever one arrives. */
  let isDrawing = false;
  let owesState = false;
  let viewToldAt = Number.NEGATIVE_INFINITY;
  /** The mark for which a slide had no room. */
  let refusedMark: string | null = null;
  let wasSaveRefused = false;

  const idOf = () => (isEnded ? undefined : store.get().presentation?.id);
  const every = (ms: number, work: () => void) => {
    const timer = setInterval(work, ms);
    releases.push(() => clearInterval(timer));
  };
  const audience = createAudience({ idOf, say });
  releases.push(audience.release);

  function closeAsEnded(message: string): void {
    if (isEnded || signal.aborted) return;
    forget();
    room?.close();
    room = null;
    audience.leave();
    const hasMarks = Object.keys(store.get().state.marks).length > 0;
    const endedBecause = hasMarks ? message : null;
    change({ presentation: null, shareFailure: message, room: 'none', listeners: 0, endedBecause });
    if (!hasMarks) onOver(message);
  }
  function forget(): void {
    audience.forgetWords();
    isEnded = true;
    remember(file.id, null);
  }
  /** Whether the server said that it is over. */
  const isOver = (error: unknown) => error instanceof ApiError && error.status === 404;

  const saver = createStateSaver(async () => {
    const id = idOf();
    if (!id || newest.get(file.id) !== signal) return true;
    try {
      await saveState(id, store.get().state);
      wasSaveRefused = false;
      return true;
    } catch (error) {
      if (isOver(error)) closeAsEnded(ENDED());
      else if (wasRefused(error) && !wasSaveRefused) {
        wasSaveRefused = true;
        say(translate('What you draw is not saved any more. Clear a slide to go on.'), 'error');
      }
      return wasRefused(error);
    }
  });

  const publish = (message: PresentationMessage, isReliable = true) => {
    channel?.post(message);
    room?.publish(message, isReliable);
  };

  function publishFullState(): void {
    owesState = isDrawing;
    if (isDrawing) return;
    const { state } = store.get();
    toldState = state;
    publish({ t: 'state', state });
  }

  function tellWindows(): void {
    if (isDrawing) owesState = true;
    else channel?.post({ t: 'state', state: store.get().state });
  }

  /** Other windows may have been opened since; in the room everybody has heard of each change. */
  function repeatState(): void {
    if (store.get().state === toldState) tellWindows();
    else publishFullState();
  }

  /** Of all that is drawn only that on the slide where somebody draws is copied. */
  function apply(message: PresentationMessage): void {
    const { state } = store.get();
    const { marks } = state;
    if (message.t !== 'mark' && message.t !== 'erase' && message.t !== 'clear') {
      change({ state: { ...applyPresentationMessage({ ...state, marks: {} }, message), marks } });
      return;
    }
    const { [message.slide]: its, ...others } = marks;
    const applied = applyPresentationMessage(
      { ...state, marks: its ? { [message.slide]: its } : {} },
      message,
    );
    change({ state: { ...applied, marks: { ...others, ...applied.marks } } });
  }

  /** The server keeps so many on a slide. One more is not drawn anywhere. */
  function hasRoomFor(message: PresentationMessage): boolean {
    if (message.t !== 'ink' && message.t !== 'mark') return true;
    const { id } = message.t === 'ink' ? message : message.mark;
    const { [message.slide]: marks = [] } = store.get().state.marks;
    if (marks.length < MOST_SLIDE_MARKS || marks.some((mark) => mark.id === id)) return true;
    if (refusedMark !== id) {
      const text = translate('This slide holds no more marks. Clear it to go on drawing.');
      say(text, 'error', undefined, 'full slide');
    }
    refusedMark = id;
    return false;
  }

  /**
   * `passing`: part of a gesture that still goes on. The next one takes its place, and it is not saved. What is being drawn shows
   * here by itself.
   */
  function present(message: PresentationMessage, { passing = false } = {}): void {
    if (!hasRoomFor(message)) return;
    const isFast = message.t === 'ink' || message.t === 'laser';
    if (!isFast && !passing) apply(message);
    // Nothing comes after the last word of the laser pointer: lost, its dot would stay on the slide.
    const isLast = message.t === 'laser' && message.x === null;
    publish(message, !isFast || isLast);
    const saves = passing ? undefined : SAVES[message.t];
    if (saves) saver[saves]();
    isDrawing = message.t === 'ink' || (message.t === 'mark' && passing);
    if (owesState) publishFullState();
  }

  /** Which part of the slide shows. While somebody still moves it (`isOver`: no more), others hear of it now and then. */
  function lookAt(view: PresentationState['view'] | null, isOver: boolean): void {
    const message: PresentationMessage = { t: 'view', slide: store.get().state.slide, view };
    if (isOver) {
      present(message);
      return;
    }
    apply(message);
    if (Date.now() - viewToldAt < VIEW_EVERY_MS) return;
    viewToldAt = Date.now();
    publish(message, false);
  }

  /** What everybody may do is part of the state, and reaches them with the whole of it. */
  function allow(part: Pick<PresentationState, 'openMic' | 'copyAllowed'>): void {
    change({ state: { ...store.get().state, ...part } });
    publishFullState();
    saver.now();
  }

  const openMic = createOpenMic({
    idOf,
    say,
    isOn: () => store.get().state.openMic === true,
    show: (isOn) => allow({ openMic: isOn }),
    signal,
  });

  async function beat(): Promise<void> {
    const id = idOf();
    if (!id) return;
    try {
      const { ended, reason } = await sendHeartbeat(id, Math.min(store.get().listeners, MOST_LISTENERS));
      if (!ended) return;
      closeAsEnded(
        reason === 'quota'
          ? translate('This vavado has used its live presentation minutes for this month.')
          : ENDED(),
      );
    } catch (error) {
      if (isOver(error)) closeAsEnded(ENDED());
    }
  }

  async function enterRoom({ live }: Presentation): Promise<void> {
    if (!live) return;
    const lose = () => {
      room = null;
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
        onReach: (identity) => room?.publishTo({ t: 'state', state: store.get().state }, [identity]),
        onLost: (why) => {
          lose();
          // Ended from elsewhere, or for another reason that the server knows.
          if (why === 'ended') void beat();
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
      room = joined;
      audience.enter(joined);
      change({ room: 'joined' });
      publishFullState();
    } catch {
      lose();
    }
  }

  async function open(): Promise<void> {
    let doc: PdfPages;
    let prepared: readonly string[];
    let pdf: ArrayBuffer;
    try {
      prepared = await prepare(file, signal, () => change({ phase: 'preparing' }));
      pdf = await fetchSlides(file.id, signal);
      const { openPdfPages } = await import('#web/files/public/pages/pdf.ts');
      // The renderer keeps what it gets.
      doc = await openPdfPages(pdf.slice(0));
    } catch (error) {
      if (signal.aborted) return;
      const isWritten = error instanceof ApiError || error instanceof UserError;
      const failure = isWritten ? error.message : translate('The slides could not be opened.');
      change({ phase: 'failed', failure });
      return;
    }
    bytes = pdf;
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
    channel = openPresentationChannel(key, display);
    const startedAt = Date.parse(presentation?.startedAt ?? '');
    change({
      phase: 'presenting',
      doc,
      presentation,
      link,
      shareFailure,
      key,
      notes: presentation?.notes ?? prepared,
      ...(presentation && { state: whereItWas(presentation.state, doc.count) }),
      ...(startedAt > 0 && { since: startedAt }),
    });
    const onPhoneDisplay = {
      onConnected: (isOnPhoneDisplay: boolean) => {
        change({ isOnPhoneDisplay });
        if (isOnPhoneDisplay) publishFullState();
      },
      onShown: publishFullState,
    };
    releases.push(display ? showOnPhoneDisplay(display, { bytes: pdf, key }, onPhoneDisplay) : keepAwake());
    if (presentation) {
      // What was allowed before is not any more.
      if (begun.isResumed) saver.now();
      void audience.loadPeople();
      every(PEOPLE_EVERY_MS, () => void audience.loadPeople());
      every(HEARTBEAT_EVERY_MS, () => void beat());
    }
    every(STATE_EVERY_MS, repeatState);
    if (presentation) await enterRoom(presentation);
  }

  /** It can be called again: whatever came since is given back too. */
  function release(): void {
    leaving.abort();
    saver.close();
    for (const end of releases.splice(0)) end();
    channel?.close();
    channel = null;
    const left = room;
    room = null;
    if (left) setTimeout(left.close, isEnded ? LAST_WORDS_MS : 0);
  }

  void open();

  return {
    store: store as Readable<Presenting>,
    audience,
    release,
    present,
    lookAt,
    openMic,
    goToSlide: (index: number) => {
      const { doc, state } = store.get();
      const slide = Math.max(0, Math.min((doc?.count ?? 1) - 1, index));
      if (doc && slide !== state.slide) present({ t: 'slide', slide });
    },
    allowCopy: (isAllowed: boolean) => {
      publish({ t: 'copy', allowed: isAllowed });
      allow({ copyAllowed: isAllowed });
    },
    /** A window opens that shows the slides, and hears nothing until it is there. */
    tellOpeningWindow: () => {
      for (const ms of WINDOW_OPENS_MS) setTimeout(tellWindows, ms);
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
      publish({ t: 'ended' });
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
