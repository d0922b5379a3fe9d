/* oxlint-disable unicorn/prefer-add-event-listener -- streams of the phone app know these two callbacks only */
/** Keeps the stream of a board open, and gives its store what it tells. */
import type { BoardEvent } from '#shared/records/boards.ts';
import { nativeHost } from '#web/foundation/host.ts';
import { noticeSilence } from '#web/foundation/live/notice-silence.ts';
import { boardAddress } from '../board-client.ts';
import type { BoardStore } from './board-store.ts';

const boardReconnectingDelayMs = 3000;
const streamRetryDelay = (tries: number) => Math.min(10_000, 1000 * 2 ** tries);

type Handlers = {
  onStatus: (status: 'live' | 'reconnecting') => void;
  onReset: () => void;
  /** The server would not have it. */
  onRefused: () => void;
  onEvent: (event: BoardEvent) => void;
};

type OpenStream = { close: () => void };

/** `readSeq`: the last change that the page has, so that the server goes on from there. */
export function openBoardStream(
  key: string,
  readSeq: () => number,
  { onStatus, onReset, onRefused, onEvent }: Handlers,
): OpenStream {
  if (!nativeHost && typeof EventSource === 'undefined') return { close: () => {} };
  let close = () => {};
  let tries = 0;
  let notice: ReturnType<typeof setTimeout> | undefined;
  let nextTry: ReturnType<typeof setTimeout> | undefined;

  const open = () => {
    const seq = readSeq();
    const address = boardAddress(key, `/stream?tf=1${seq > 0 ? `&lastEventId=${seq}` : ''}`);
    const stream = nativeHost ? nativeHost.openStream(address) : new EventSource(address);
    const stopWatching = noticeSilence(stream, () => {
      stream.close();
      open();
    });
    close = () => {
      stopWatching();
      stream.close();
    };
    stream.onopen = () => {
      clearTimeout(notice);
      notice = undefined;
      tries = 0;
      onStatus('live');
    };
    stream.onerror = () => {
      // Most losses are over before anyone notices.
      notice ??= setTimeout(() => onStatus('reconnecting'), boardReconnectingDelayMs);
      if (!('readyState' in stream) || stream.readyState !== EventSource.CLOSED) return;
      close();
      clearTimeout(nextTry);
      nextTry = setTimeout(open, streamRetryDelay(tries));
      tries += 1;
      onRefused();
    };
    stream.addEventListener('reset', onReset);
    stream.addEventListener('board', ({ data }: { data: string }) => {
      const event = parsed(data);
      if (event) onEvent(event);
    });
  };

  open();
  return {
    close: () => {
      clearTimeout(notice);
      clearTimeout(nextTry);
      close();
    },
  };
}

function parsed(data: string): BoardEvent | undefined {
  try {
    return JSON.parse(data) as BoardEvent;
  } catch {
    return undefined;
  }
}

/**
 * Opens the stream once the board is there. A browser has six connections to a server, and each stream holds one, so
 * tabs that nobody looks at close theirs and catch up later.
 */
export function connectBoardStream(store: BoardStore, key: string): OpenStream {
  let stream: OpenStream | undefined;

  const follow = () => {
    const { board, status } = store.getState();
    const isWanted = board !== null && status !== 'removed' && !document.hidden;
    if (isWanted && !stream) {
      stream = openBoardStream(key, () => store.getState().seq, {
        onStatus: store.setStatus,
        onReset: () => void store.load(),
        // Loading tells why.
        onRefused: () => void store.load(),
        onEvent: (event) => tell(store, event),
      });
    } else if (!isWanted && stream) {
      stream.close();
      stream = undefined;
    }
  };

  const forget = store.subscribe(follow);
  document.addEventListener('visibilitychange', follow);
  follow();
  return {
    close: () => {
      forget();
      document.removeEventListener('visibilitychange', follow);
      stream?.close();
    },
  };
}

function tell(store: BoardStore, event: BoardEvent): void {
  switch (event.type) {
    case 'op':
      store.onOp(event);
      break;
    case 'board':
      store.onBoard(event.board);
      break;
    case 'people':
      store.onPeople(event.people);
      break;
    case 'removed':
      store.onRemoved(event.deleted);
      break;
    case 'followers':
      store.onFollowers(event.count);
      break;
    case 'live':
      store.onLive(event);
      break;
    default:
    // A newer server may tell more.
  }
}
