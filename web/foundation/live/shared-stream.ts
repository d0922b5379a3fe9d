/**
 * Browsers open few connections to a server, and every page of a person hears the same events. So one of them holds the
 * stream and passes on what it hears; when it closes, the next one goes on from there.
 */
import { nativeHost } from '../host.ts';
import { keepStreamOpen, type LiveStatus, type StreamOwner } from './event-stream.ts';

/** A call of the stream's owner, as the other pages hear of it. */
type News = { [Name in keyof StreamOwner]: [Name, ...Parameters<StreamOwner[Name]>] }[keyof StreamOwner];
/** A page asks how the stream is doing. */
const QUESTION = ['?'] as const;

/** A page without an answer after this time stands still, as phones do with those that are not on the screen. */
export const LONGEST_SILENCE_MS = 3000;

/** How far this page has heard. It outlives the stream, which begins anew with another language. */
let place = '';

/**
 * Whether something may have happened between two places. They hold the run of the server, the number of an event and who
 * heard it; only those of one run and person can be compared.
 */
function isBeyond(one: string, other: string): boolean {
  const [run, number, person] = one.split('.');
  const [otherRun, otherNumber, otherPerson] = other.split('.');
  return run !== otherRun || person !== otherPerson || Number(number) > Number(otherNumber);
}

const personAt = (place: string) => place.split('.')[2];

/**
 * `listener` names who hears the events, since pages may belong to different ones for a moment; `since` is where they were
 * before the page read anything. Returns what ends it.
 */
export function shareStream(listener: string, since: string, page: Omit<StreamOwner, 'onPlace'>): () => void {
  // Whoever comes back to the frame still shows what they read before: for that the stream goes on where they left it.
  if (personAt(since) !== personAt(place)) place = since;
  let status: LiveStatus | undefined;
  const owner: StreamOwner = {
    ...page,
    onPlace: (id, before = place) => {
      const hasMissed = isBeyond(before, place);
      place = id;
      if (hasMissed) page.onMissed();
    },
    onStatus: (now) => {
      status = now;
      page.onStatus(now);
    },
  };
  if (nativeHost || !navigator.locks || typeof BroadcastChannel === 'undefined') {
    return keepStreamOpen(owner, place);
  }
  const name = `varno.events.${listener}`;
  const others = new BroadcastChannel(name);
  const leaving = new AbortController();
  let close: (() => void) | undefined;
  /** This page's requests for the lock that were granted, and not taken away again. */
  const granted = new Set<object>();
  let silence: ReturnType<typeof setTimeout> | undefined;

  const hear = ([call, ...given]: News) => (owner[call] as (...all: unknown[]) => void)(...given);
  // oxlint-disable-next-line unicorn/require-post-message-target-origin -- a channel has one origin
  const pass = (news: News | typeof QUESTION) => others.postMessage(news);
  const tell = (...news: News) => {
    hear(news);
    pass(news);
  };
  const forAll: StreamOwner = {
    onStatus: (now) => tell('onStatus', now),
    onOpen: () => tell('onOpen'),
    onEvent: (text) => tell('onEvent', text),
    onPlace: (id) => tell('onPlace', id, place),
    onMissed: () => tell('onMissed'),
    onDoubt: () => tell('onDoubt'),
  };

  /** `steal`: from a page that stands still. */
  const hold = (steal: boolean) => {
    const request = {};
    const options = steal ? { steal } : { signal: leaving.signal };
    const held = navigator.locks.request(name, options, async () => {
      if (leaving.signal.aborted) return;
      clearTimeout(silence);
      granted.add(request);
      close ??= keepStreamOpen(forAll, place);
      await new Promise((resolve) => leaving.signal.addEventListener('abort', resolve));
    });
    held.catch(() => {
      if (leaving.signal.aborted) return;
      granted.delete(request);
      // A page that begins slowly takes itself for one that stands still, and steals from itself.
      if (granted.size > 0) return;
      if (close) {
        // Another page has taken it.
        close();
        close = undefined;
        hold(false);
      } else close = keepStreamOpen(owner, place);
    });
  };
  const ask = () => {
    if (document.hidden || close) return;
    pass(QUESTION);
    clearTimeout(silence);
    silence = setTimeout(() => close || hold(true), LONGEST_SILENCE_MS);
  };
  others.addEventListener('message', ({ data }: MessageEvent<News | typeof QUESTION>) => {
    clearTimeout(silence);
    if (data[0] !== '?') hear(data);
    else if (close) {
      pass(['onPlace', place, place]);
      if (status) pass(['onStatus', status]);
    }
  });

  hold(false);
  ask();
  document.addEventListener('visibilitychange', ask, { signal: leaving.signal });
  return () => {
    clearTimeout(silence);
    close?.();
    leaving.abort();
    others.close();
  };
}
