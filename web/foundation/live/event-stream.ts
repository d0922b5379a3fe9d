/* oxlint-disable unicorn/prefer-add-event-listener -- streams of the phone app know these two callbacks only */
/** Keeps one stream of live events open. */
import { nativeHost } from '../host.ts';
import { noticeSilence } from './notice-silence.ts';

/** `reconnecting` only once a loss has lasted for a while: most are over before anyone notices. */
export type LiveStatus = 'connecting' | 'live' | 'reconnecting';

export type StreamOwner = {
  onStatus: (status: LiveStatus) => void;
  onOpen: () => void;
  /** An event of the stream, as JSON. */
  onEvent: (text: string) => void;
  /**
   * How far the stream has been heard: another one can go on from there. A page that had not come as far as the stream was
   * `before` has missed something.
   */
  onPlace: (id: string, before?: string) => void;
  /** Events may have been missed, so nothing that the page has read can be trusted any more. */
  onMissed: () => void;
  /** The sign-in may have ended, or another page of this browser chose another organization. */
  onDoubt: () => void;
};

/** The phone app's stream tells no ids: it resumes by itself. */
type Heard = { data: string; lastEventId?: string };

const PATH = '/api/v1/events';
const reconnectingNoticeDelayMs = 5000;
const delayBeforeTry = (number: number) => Math.min(30_000, 3000 * 2 ** number);

/** `place`: how far the page has heard, where the stream goes on. Returns what closes it. */
export function keepStreamOpen(owner: StreamOwner, place = ''): () => void {
  if (!nativeHost && typeof EventSource === 'undefined') return () => {};
  let tries = 0;
  let close = () => {};
  let notice: ReturnType<typeof setTimeout> | undefined;
  let nextTry: ReturnType<typeof setTimeout> | undefined;

  const noticeLoss = () => {
    notice ??= setTimeout(() => {
      notice = undefined;
      owner.onStatus('reconnecting');
    }, reconnectingNoticeDelayMs);
  };
  const hearPlace = (id?: string) => {
    if (!id) return;
    place = id;
    owner.onPlace(id);
  };

  const open = (isAnew: boolean) => {
    const path = place && !isAnew ? `${PATH}?after=${encodeURIComponent(place)}` : PATH;
    const stream = nativeHost ? nativeHost.openStream(path) : new EventSource(path);
    const stopWatching = noticeSilence(stream, () => {
      stream.close();
      noticeLoss();
      open(false);
    });
    close = () => {
      stopWatching();
      stream.close();
    };
    let hasMissed = isAnew;
    stream.onopen = () => {
      clearTimeout(notice);
      notice = undefined;
      tries = 0;
      owner.onStatus('live');
      owner.onOpen();
      if (hasMissed) owner.onMissed();
      // When the stream reconnects by itself, the server tells what was missed.
      hasMissed = false;
    };
    stream.onerror = () => {
      noticeLoss();
      if (!('readyState' in stream) || stream.readyState !== EventSource.CLOSED) return;
      close();
      clearTimeout(nextTry);
      nextTry = setTimeout(() => open(true), delayBeforeTry(tries));
      tries += 1;
      owner.onDoubt();
    };
    stream.addEventListener('reset', () => {
      owner.onMissed();
      owner.onDoubt();
    });
    stream.addEventListener('varno', ({ data, lastEventId }: Heard) => {
      owner.onEvent(data);
      hearPlace(lastEventId);
    });
    stream.addEventListener('place', ({ lastEventId }: Heard) => hearPlace(lastEventId));
  };

  open(false);
  return () => {
    clearTimeout(notice);
    clearTimeout(nextTry);
    close();
  };
}
