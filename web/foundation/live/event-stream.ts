/** The stream of live events, which goes on where the page has heard the last one. */
import { type Heard, keepStream } from './kept-stream.ts';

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

const PATH = '/api/v1/events';
const reconnectingNoticeDelayMs = 5000;

/** `place`: how far the page has heard, where the stream goes on. Returns what closes it. */
export function keepStreamOpen(owner: StreamOwner, place = ''): () => void {
  const hearPlace = ({ lastEventId }: Heard) => {
    if (!lastEventId) return;
    place = lastEventId;
    owner.onPlace(lastEventId);
  };
  return keepStream({
    address: (isAnew) => (place && !isAnew ? `${PATH}?after=${encodeURIComponent(place)}` : PATH),
    hear: {
      varno: (event) => {
        owner.onEvent(event.data);
        hearPlace(event);
      },
      place: hearPlace,
      reset: () => {
        owner.onMissed();
        owner.onDoubt();
      },
    },
    onOpen: (isAnew) => {
      owner.onStatus('live');
      owner.onOpen();
      // When the stream reconnects by itself, the server tells what was missed.
      if (isAnew) owner.onMissed();
    },
    onLost: () => owner.onStatus('reconnecting'),
    onRefused: owner.onDoubt,
    lostAfterMs: reconnectingNoticeDelayMs,
    firstWaitMs: 3000,
    longestWaitMs: 30_000,
  });
}
