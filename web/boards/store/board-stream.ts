/** Keeps the stream of a board open, and gives its store what it tells. */
import type { BoardEvent } from '#shared/records/boards.ts';
import { keepStream } from '#web/foundation/live/kept-stream.ts';
import { boardAddress } from '../board-client.ts';
import type { BoardStore } from './board-store.ts';

const boardReconnectingDelayMs = 3000;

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
  const close = keepStream({
    address: () => {
      const seq = readSeq();
      return boardAddress(key, `/stream?tf=1${seq > 0 ? `&lastEventId=${seq}` : ''}`);
    },
    hear: {
      reset: onReset,
      board: ({ data }) => {
        const event = parsed(data);
        if (event) onEvent(event);
      },
    },
    onOpen: () => onStatus('live'),
    onLost: () => onStatus('reconnecting'),
    onRefused,
    lostAfterMs: boardReconnectingDelayMs,
    firstWaitMs: 1000,
    longestWaitMs: 10_000,
  });
  return { close };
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
