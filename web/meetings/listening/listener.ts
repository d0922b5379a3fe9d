/**
 * Listens for Sibbo on this device: says aloud that it does, hears each microphone on its own, and sends what is said. It hears nothing
 * before everybody was told, and nothing from the moment at which its host presses "Pause" or "Remove"; after that it goes on only by the
 * server's word. Without the server it goes on as it stood, as the call does.
 */
import type { CallSibboState, ListeningBeat, ListeningBegun } from '#shared/records/listening.ts';
import { LISTEN_RATE, listenSettings } from '#shared/vocabulary/listening.ts';
import { pcmToWav, waveHead } from '#shared/vocabulary/wave-file.ts';
import { ApiError, wasRefused } from '#web/foundation/api.ts';
import { askAgain } from '#web/foundation/ask-again.ts';
import { sleep } from '#web/foundation/sleep.ts';
import { holdMeeting } from '../recorder/hold-meeting.ts';
import { type ListenRoom, playAnnouncementInRoom } from './announcement.ts';
import { type KeptPause, keepPause, keptPause } from './kept-pause.ts';
import { listenApi } from './queries.ts';
import { createListenCapture } from './sound/capture.ts';
import { createSpeechSegmenter, type SpeechSegment } from './sound/segmenter.ts';
import { createListenQueue, type HeardPiece, type Sent } from './sound/sending.ts';

export type ListenerStatus = 'starting' | 'announcing' | 'listening' | 'paused' | 'stopped' | 'failed';

export type SibboListener = ReturnType<typeof createSibboListener>;

type Options = {
  /** Of the target. */
  path: string;
  meetingId: string;
  /** Null while there is no connection. */
  room: () => ListenRoom | null;
  onStatus: (status: ListenerStatus) => void;
};

/** People come, go, and change their microphones. */
const LOOKS_EACH_MS = 1000;
/** The server does not answer, and somebody waits for its word. */
const ASKS_AGAIN_MS = 3000;
const IS_OVER: readonly number[] = [403, 404];

/** It starts at once. */
export function createSibboListener({ path, meetingId, room, onStatus }: Options) {
  let status: ListenerStatus = 'starting';
  let session: string | undefined;
  /** Null until everybody was told that it listens. */
  let begun: ListeningBegun | null = null;
  /** When its session began, by this device's clock. */
  let begunAt = 0;
  let nextSeq = 0;
  /** `isLeaving`: its host has pressed "Remove", and the server may not know yet. */
  let [isHearing, isLeaving, isOver, isPageGone] = [false, false, false, false];
  /** Counts what is pressed here: what the server answered before that counts no more. */
  let presses = 0;
  /** It is paused here, and the server does not know yet. */
  let untoldPause = keptPause(meetingId);
  let looking: ReturnType<typeof setInterval> | undefined;
  let beating: ReturnType<typeof setTimeout> | undefined;
  let asking = Promise.resolve();
  /** When something of each speaker was last heard. */
  const heardAt = new Map<string, number>();
  const names = new Map<string, string>();

  const setUntoldPause = (pause: KeptPause | null) => {
    untoldPause = pause;
    keepPause(meetingId, pause);
  };

  const setStatus = (next: ListenerStatus) => {
    if (next === status || (isOver && next !== 'stopped' && next !== 'failed')) return;
    status = next;
    onStatus(next);
  };

  const queue = createListenQueue({ onSent: takeAnswer });
  const segmenter = createSpeechSegmenter(listenSettings.piece, keep);
  const capture = createListenCapture({
    onSound: (identity, samples) => {
      // Whoever has put the call on hold talks with somebody else from that moment.
      if (!isHearing || !room()) return;
      heardAt.set(identity, Date.now());
      segmenter.push(identity, samples);
    },
  });
  const holding: ReturnType<typeof holdMeeting>[] = [];

  function keep({ identity, pcm, ms, agoMs }: SpeechSegment): void {
    if (!begun || !isHearing) return;
    const to = (heardAt.get(identity) ?? Date.now()) - agoMs;
    const from = Math.max(begunAt, to - ms);
    const about = { speaker: identity, name: names.get(identity) ?? '' };
    const heard = { path, session: begun.session, ...about, at: (from - begunAt) / 1000 };
    const piece: HeardPiece = { meetingId, seq: nextSeq, from, to: from + ms, type: 'audio/wav', heard };
    nextSeq += 1;
    if (isPageGone) queue.leave(piece, [waveHead(pcm, LISTEN_RATE), pcm.buffer]);
    else queue.push(piece, pcmToWav(pcm, LISTEN_RATE));
  }

  function takeAnswer(sent: Sent): void {
    if (sent === 'over') stop();
    else if (sent !== 'given up' && sent !== 'live') look();
  }

  async function lookAround(): Promise<void> {
    if (!isHearing) return;
    // Without a connection nobody is there; whoever comes back is heard again.
    const voices = room()?.tracks() ?? [];
    for (const { identity, name } of voices) names.set(identity, name);
    const gone = await capture.sync(voices).catch(() => []);
    for (const identity of gone) segmenter.flush(identity);
  }

  function hear(): void {
    if (isHearing || isLeaving || isOver || !begun || untoldPause) return;
    isHearing = true;
    setStatus('listening');
    void lookAround();
    looking = setInterval(() => void lookAround(), LOOKS_EACH_MS);
  }

  /** What somebody was saying until then still counts. */
  function stopHearing(secondsAgo = 0): void {
    clearInterval(looking);
    segmenter.flush(undefined, secondsAgo * 1000);
    isHearing = false;
    segmenter.drop();
    capture.stop();
  }

  /** Tries until the server has answered. */
  async function insist<Answer>(ask: () => Promise<Answer>): Promise<Answer> {
    for (;;) {
      try {
        return await askAgain(ask);
      } catch (error) {
        if (isOver || wasRefused(error)) throw error;
      }
      await sleep(ASKS_AGAIN_MS);
    }
  }

  async function roomOnceThere(): Promise<ListenRoom> {
    for (;;) {
      const there = room();
      if (there) return there;
      if (isOver) throw new Error('no room');
      await sleep(LOOKS_EACH_MS / 2);
    }
  }

  /** Once more, where the way to the others was lost meanwhile: not all of them have heard it. */
  async function announce(kind: ListeningBegun['notice']): Promise<void> {
    const there = await roomOnceThere();
    const isStillThere = () => room()?.publishSound === there.publishSound;
    setStatus('announcing');
    try {
      await playAnnouncementInRoom(there, kind);
    } catch (error) {
      if (isOver || isStillThere()) throw error;
    }
    if (!isStillThere()) await announce(kind);
  }

  async function begin(): Promise<void> {
    begun = null;
    try {
      await roomOnceThere();
      // Before the server hears that somebody listens again.
      if (untoldPause) await insist(tellPause);
      const answer = await insist(() => listenApi.listen(path));
      if (isOver) return;
      [session, begunAt, nextSeq] = [answer.session, Date.now(), answer.nextSeq];
      // Otherwise other pages would send what it hears, too.
      holding.push(holdMeeting(session));
      if (!answer.announced) {
        await announce(answer.notice);
        if (isOver) return;
        await insist(() => listenApi.announced(path, answer.session));
        if (isOver) return;
      }
      begun = answer;
      if (answer.state === 'live') hear();
      if (!isHearing) setStatus('paused');
      // "Pause" was pressed while it was said aloud.
      if (!untoldPause) beatIn(answer.beatMs);
      else look();
    } catch {
      if (isOver) return;
      end();
      setStatus('failed');
    }
  }

  function beatIn(ms: number): void {
    clearTimeout(beating);
    if (!isOver) beating = setTimeout(look, ms);
  }

  /** Tells the server that it is there, and does what that says. */
  function look(): void {
    asking = asking.then(beat);
  }

  async function beat(): Promise<void> {
    if (isOver || !begun) return;
    const { session, beatMs } = begun;
    const before = presses;
    try {
      await tellPause();
      const answer = await listenApi.beat(path, { session, quiet: !isHearing });
      if (isOver) return;
      queue.hurry();
      beatIn(beatMs);
      if (before === presses && status !== 'announcing') follow(answer);
    } catch (error) {
      // A proxy in between cannot speak for the server.
      if (error instanceof ApiError && error.code !== 'internal' && IS_OVER.includes(error.status)) stop();
      else {
        // Nothing is heard before the server has said how it stands.
        if (!isHearing) setStatus('paused');
        beatIn(isHearing ? beatMs : ASKS_AGAIN_MS);
      }
    }
  }

  function follow({ state, ago }: ListeningBeat): void {
    if (state === 'stop') stop();
    else if (state === 'live') hear();
    else if (state === 'again') {
      stopHearing();
      clearTimeout(beating);
      void begin();
    } else {
      const wasHearing = isHearing;
      if (wasHearing) stopHearing(ago);
      // There it goes on, so nobody may read here that nothing is heard.
      setStatus(state === 'elsewhere' ? 'starting' : 'paused');
      // Everybody reads that nothing is heard once the server knows.
      if (wasHearing) look();
    }
  }

  async function tellPause(): Promise<CallSibboState | undefined> {
    const pause = untoldPause;
    const from = begun?.session ?? pause?.session;
    if (!pause || !from) return undefined;
    const forget = () => {
      if (untoldPause === pause) setUntoldPause(null);
    };
    try {
      const answer = await listenApi.pause(path, pause.at, from);
      forget();
      return answer;
    } catch (error) {
      // There is nothing to pause any more. Otherwise it is told again.
      if (wasRefused(error)) forget();
      throw error;
    }
  }

  /** Somebody loads the page anew, or closes it, with a word on other people's lips. Everybody reads that nobody listens. */
  function leavePage(): void {
    isPageGone = true;
    if (isHearing) stopHearing();
    // Browsers may bring it back as it was.
    isPageGone = false;
    if (session) tellThatItIsOver(session);
  }

  const tellThatItIsOver = (session: string) =>
    void listenApi.beat(path, { session, over: true }, { keepalive: true }).catch(() => {});

  function end(): void {
    if (isHearing) stopHearing();
    isOver = true;
    removeEventListener('pagehide', leavePage);
    clearTimeout(beating);
    void letGoOnceSent();
  }

  async function letGoOnceSent(): Promise<void> {
    await queue.finished();
    for (const letGo of await Promise.all(holding)) letGo?.();
  }

  /** What was said until now is still sent. */
  function stop(): void {
    if (isOver) return;
    end();
    if (session) tellThatItIsOver(session);
    setStatus('stopped');
  }

  addEventListener('pagehide', leavePage);
  void begin();

  return {
    /**
     * The host presses "Pause". It hears nothing from this moment, also where the server cannot be told yet, and what was said before that
     * counts. Fails where the server says no, and then goes on.
     */
    pause: async (): Promise<CallSibboState | undefined> => {
      presses += 1;
      stopHearing();
      setUntoldPause({ at: Date.now(), session: begun?.session });
      setStatus('paused');
      try {
        return await askAgain(tellPause);
      } catch (error) {
        if (!wasRefused(error)) return undefined;
        look();
        throw error;
      } finally {
        beatIn(begun?.beatMs ?? ASKS_AGAIN_MS);
      }
    },
    /** Everybody hears it again, and only then it may go on. Fails where they did not. */
    beforeResume: async (): Promise<void> => {
      presses += 1;
      try {
        await tellPause();
        if (begun) await announce(begun.notice);
      } finally {
        setStatus('paused');
      }
    },
    /** The host presses "Remove". Resolves once all that was said has arrived, or cannot now. */
    hush: async (): Promise<void> => {
      presses += 1;
      isLeaving = true;
      stopHearing();
      await queue.drained();
    },
    /** It could not be removed: it hears again as soon as the server says that it is still there. */
    goOn: (): void => {
      isLeaving = false;
      look();
    },
    /** Does what the server says now. */
    look,
    stop,
    /** All that was said has arrived. */
    finished: queue.finished,
    session: () => begun?.session,
    status: () => status,
  };
}
