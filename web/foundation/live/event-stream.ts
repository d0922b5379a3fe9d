/* oxlint-disable unicorn/prefer-add-event-listener -- streams of the phone app know these two callbacks only */
/** Keeps one stream of live events open. */
import { nativeHost } from '../host.ts';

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

/** `place`: where to go on from. Returns what closes the stream. */
export function keepStreamOpen(owner: StreamOwner, place = ''): () => void {
  if (!nativeHost && typeof EventSource === 'undefined') return () => {};
  let tries = 0;
  let close = () => {};
  let notice: ReturnType<typeof setTimeout> | undefined;
  let nextTry: ReturnType<typeof setTimeout> | undefined;

  const open = (isAnew: boolean) => {
    const path = place && !isAnew ? `${PATH}?after=${encodeURIComponent(place)}` : PATH;
    const stream = nativeHost ? nativeHost.openStream(path) : new EventSource(path);
    close = () => stream.close();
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
      notice ??= setTimeout(() => {
        notice = undefined;
        owner.onStatus('reconnecting');
      }, reconnectingNoticeDelayMs);
      if (!('readyState' in stream) || stream.readyState !== EventSource.CLOSED) return;
      stream.close();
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
      if (lastEventId) owner.onPlace(lastEventId);
    });
    stream.addEventListener('place', ({ lastEventId }: Heard) => lastEventId && owner.onPlace(lastEventId));
  };

  open(false);
  return () => {
    clearTimeout(notice);
    clearTimeout(nextTry);
    close();
  };
}
