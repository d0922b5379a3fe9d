/**
 * One presentation, from its file to its end, as the presenter's page leads it. It belongs to no screen: what comes late, or from
 * a timer, always meets the newest state.
 *
 * Each change takes the same way: it is applied here, told to everyone who follows, and saved for those without a place in the
 * room.
 */
import type { FileInfo } from '#shared/records/files.ts';
import type { NamedPerson } from '#shared/records/people.ts';
import type { Presentation } from '#shared/records/presentations.ts';
import type { SlideMark } from '#shared/rules/marks.ts';
import { convertedKinds } from '#shared/vocabulary/files.ts';
import {
  applyPresentationMessage,
  initialPresentationState,
  type PresentationMessage,
  type PresentationState,
} from '#shared/vocabulary/presentation-model.ts';
import { MOST_LISTENERS } from '#shared/vocabulary/presentations.ts';
import type { PdfPages } from '#web/files/public/pages/pdf.ts';
import { ApiError, wasRefused } from '#web/foundation/api.ts';
import { keepAwake } from '#web/foundation/device/keep-awake.ts';
import { fetchWhole } from '#web/foundation/fetch-whole.ts';
import { nativeHost } from '#web/foundation/host.ts';
import { createStore, type Readable } from '#web/foundation/store.ts';
import { UserError } from '#web/foundation/ui/errors.ts';
import { translate } from '#web/foundation/words.ts';
import { openPresentationChannel } from '../display-channel.ts';
import type { LiveRoom } from '../live/live-room.ts';
import {
  endForEveryone,
  prepareSlides,
  readPeople,
  readPresentation,
  saveState,
  sendHeartbeat,
  slidesUrl,
  startPresentation,
} from '../queries.ts';
import { remember, rememberedFor } from './remembered.ts';
import { createStateSaver } from './state-saver.ts';

export type PresentedFile = Pick<FileInfo, 'id' | 'name' | 'kind'>;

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
  /** Everyone who was invited. */
  people: readonly NamedPerson[];
};

type SessionOptions = {
  /** It is over, whatever the presenter did. */
  onOver: (message: string) => void;
};

export type PresenterSession = ReturnType<typeof openPresenterSession>;

const PREPARING_EVERY_MS = 2000;
const HEARTBEAT_EVERY_MS = 30_000;
const PEOPLE_EVERY_MS = 60_000;
const STATE_EVERY_MS = 10_000;
/** What was said last is still on its way to the others. */
const LAST_WORDS_MS = 3000;

export const ENDED = () => translate('This presentation has ended.');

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
export function openPresenterSession(file: PresentedFile, { onOver }: SessionOptions) {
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
    people: [],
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

  const idOf = () => store.get().presentation?.id;
  const every = (ms: number, work: () => void) => {
    const timer = setInterval(work, ms);
    releases.push(() => clearInterval(timer));
  };

  function closeAsEnded(message: string): void {
    if (isEnded || signal.aborted) return;
    isEnded = true;
    remember(file.id, null);
    onOver(message);
  }
  /** Whether the server said that it is over. */
  const isOver = (error: unknown) => error instanceof ApiError && error.status === 404;

  const saver = createStateSaver(async () => {
    const id = idOf();
    if (!id || isEnded || newest.get(file.id) !== signal) return true;
    try {
      await saveState(id, store.get().state);
      return true;
    } catch (error) {
      if (isOver(error)) closeAsEnded(ENDED());
      return wasRefused(error);
    }
  });

  const publish = (message: PresentationMessage, isReliable = true) => {
    channel?.post(message);
    room?.publish(message, isReliable);
  };

  function publishFullState(): void {
    const { state } = store.get();
    toldState = state;
    publish({ t: 'state', state });
  }

  /** Other windows may have been opened since; in the room everybody has heard of each change. */
  function repeatState(): void {
    const { state } = store.get();
    if (state !== toldState) publishFullState();
    else channel?.post({ t: 'state', state });
  }

  /**
   * `passing`: part of a gesture that still goes on. The next one takes its place, so it may get lost, and it is not saved. Ink,
   * and shapes that are being drawn, show here by themselves.
   */
  function present(given: PresentationMessage, { passing = false } = {}): void {
    const message = withShortNumbers(given);
    const isSeenElsewhere = message.t === 'ink' || message.t === 'laser' || (message.t === 'mark' && passing);
    if (!isSeenElsewhere) change({ state: applyPresentationMessage(store.get().state, message) });
    const isFleeting = message.t === 'ink' || message.t === 'laser' || (message.t === 'view' && passing);
    publish(message, !isFleeting);
    const saves = passing ? undefined : SAVES[message.t];
    if (saves) saver[saves]();
  }

  async function loadPeople(): Promise<void> {
    const id = idOf();
    if (!id || isEnded) return;
    // It is asked again soon.
    const answer = await readPeople(id).catch(() => null);
    if (answer && !signal.aborted) change({ people: answer.people });
  }

  async function beat(): Promise<void> {
    const id = idOf();
    if (!id || isEnded) return;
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
      if (!signal.aborted) change({ room: 'lost', listeners: 0 });
    };
    try {
      const { connectLive } = await import('../live/live-room.ts');
      const joined = await connectLive({
        ...live,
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
      change({ room: 'joined' });
      publishFullState();
    } catch {
      lose();
    }
  }

  async function open(): Promise<void> {
    let doc: PdfPages;
    let prepared: readonly string[];
    try {
      prepared = await prepare(file, signal, () => change({ phase: 'preparing' }));
      const pdf = await fetchSlides(file.id, signal);
      const { openPdfPages } = await import('#web/files/public/pages/pdf.ts');
      bytes = pdf.slice(0);
      doc = await openPdfPages(pdf);
    } catch (error) {
      if (signal.aborted) return;
      const isWritten = error instanceof ApiError || error instanceof UserError;
      const failure = isWritten ? error.message : translate('The slides could not be opened.');
      change({ phase: 'failed', failure });
      return;
    }
    releases.push(doc.destroy);
    if (signal.aborted) {
      release();
      return;
    }

    const begun = await resumeOrStart(file.id, doc.count);
    if (signal.aborted) return;
    const { presentation = null, link = null, shareFailure = null } = begun;
    channel = openPresentationChannel(presentation?.id ?? localKey(), nativeHost?.display);
    releases.push(keepAwake());
    const startedAt = Date.parse(presentation?.startedAt ?? '');
    change({
      phase: 'presenting',
      doc,
      presentation,
      link,
      shareFailure,
      notes: presentation?.notes ?? prepared,
      ...(presentation && { state: whereItWas(presentation.state, doc.count) }),
      ...(startedAt > 0 && { since: startedAt }),
    });
    if (presentation) {
      // What was allowed before is not any more.
      if (begun.isResumed) saver.now();
      void loadPeople();
      every(PEOPLE_EVERY_MS, () => void loadPeople());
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
    release,
    loadPeople,
    present,
    goToSlide: (index: number) => {
      const { doc, state } = store.get();
      const slide = Math.max(0, Math.min((doc?.count ?? 1) - 1, index));
      if (doc && slide !== state.slide) present({ t: 'slide', slide });
    },
    /** Ends it for everyone. Fails when the server does not. */
    end: async (): Promise<void> => {
      const id = idOf();
      if (id) {
        await endForEveryone(id).catch((error: unknown) => {
          if (!isOver(error)) throw error;
        });
      }
      isEnded = true;
      remember(file.id, null);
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

/** The server makes a PDF of what is none. Answers what the speaker wrote. */
async function prepare(
  { id, kind }: PresentedFile,
  signal: AbortSignal,
  onWait: () => void,
): Promise<readonly string[]> {
  if (!convertedKinds.includes(kind)) return [];
  for (let lost = 0; !signal.aborted; ) {
    try {
      // oxlint-disable-next-line no-await-in-loop -- it is asked until it is ready
      const { status, notes = [] } = await prepareSlides(id);
      if (status === 'ready') return notes;
      lost = 0;
    } catch (error) {
      lost += 1;
      // A long wait does not end with one answer that got lost.
      if (wasRefused(error) || lost > MOST_LOST) throw error;
    }
    onWait();
    // oxlint-disable-next-line no-await-in-loop
    await new Promise((resolve) => setTimeout(resolve, PREPARING_EVERY_MS));
  }
  return [];
}
const MOST_LOST = 2;

async function fetchSlides(fileId: string, signal: AbortSignal): Promise<ArrayBuffer> {
  const address = slidesUrl(fileId);
  const url = (await nativeHost?.localUrl(address)) ?? address;
  const answer = await fetchWhole(url, { signal, credentials: 'same-origin' }).catch(() => null);
  if (answer?.status === 200) return answer.bytes;
  throw new UserError(translate('The file could not be fetched.'));
}

type Begun = {
  presentation?: Presentation;
  link?: string | null;
  isResumed?: boolean;
  shareFailure?: string;
};

/** Also when nobody waits for it any more: it is remembered, and not begun a second time. */
async function resumeOrStart(fileId: string, pages: number): Promise<Begun> {
  const before = rememberedFor(fileId);
  if (before) {
    // People follow it under its code: one lost answer is no reason to begin another.
    const resume = () => readPresentation(before.id);
    const presentation = await resume()
      .catch((error: unknown) => (wasRefused(error) ? null : resume()))
      .catch(() => null);
    if (presentation) return { presentation, link: before.link, isResumed: true };
  }
  try {
    const presentation = await startPresentation(fileId, pages);
    const { id, link = null } = presentation;
    remember(fileId, { id, link });
    return { presentation, link };
  } catch (error) {
    const shareFailure =
      error instanceof ApiError ? error.message : translate('Live sharing could not be started.');
    return { shareFailure };
  }
}

/** Each time the presenter begins with the whole slide, and allows downloads anew. */
const whereItWas = (
  { slide, black, marks, openMic }: PresentationState,
  pages: number,
): PresentationState => ({
  slide: Math.min(slide, pages - 1),
  black,
  marks,
  ...(openMic && { openMic }),
});

const localKey = () => `local-${Math.random().toString(36).slice(2, 12).padEnd(10, '0')}`;

/** More than a hundredth of a unit nobody sees, and it makes strokes three times as long. */
function withShortNumbers(message: PresentationMessage): PresentationMessage {
  const short = <Mark extends Pick<SlideMark, 'pts'>>(mark: Mark): Mark => ({
    ...mark,
    pts: mark.pts.map((value) => Math.round(value * 100) / 100),
  });
  if (message.t === 'ink') return short(message);
  return message.t === 'mark' ? { ...message, mark: short(message.mark) } : message;
}
