/** The line over which a page hears who is in its room and finds the others. It may break: what is connected stays so. */
import type { RoomEvent, RoomSignal } from '#shared/records/media-rooms.ts';
import { keepStream } from '#web/foundation/live/kept-stream.ts';
import { untilNextTry } from '#web/foundation/next-try.ts';

export type SignalLine = {
  /** Keeps trying while the server does not answer. */
  say: (to: number, signal: RoomSignal) => void;
  close: () => void;
};

type Hearer = {
  onEvent: (event: RoomEvent) => void;
  onStatus: (isOpen: boolean) => void;
  /** The server does not know this place any more. */
  onRefused: () => void;
};

const RETRY_MS = 1000;
/** A request that hangs would hold back all that follow. */
const ANSWER_WITHIN_MS = 10_000;

export function openSignalLine(address: string, { onEvent, onStatus, onRefused }: Hearer): SignalLine {
  const leaving = new AbortController();
  /** The last signal that came. A line that takes the place of a dead one goes on from there. */
  let heard = '';

  /** A proxy may answer in place of a server that starts anew. */
  const askWhy = async () => {
    const status = await statusOf(address.replace(/\/signals$/, ''));
    if (status === 403 && !leaving.signal.aborted) onRefused();
  };
  const closeStream = keepStream({
    address: () => (heard ? `${address}?after=${heard}` : address),
    hear: {
      room: ({ data, lastEventId }) => {
        if (leaving.signal.aborted) return;
        heard = lastEventId || heard;
        onEvent(JSON.parse(data) as RoomEvent);
      },
    },
    onOpen: () => onStatus(true),
    onLost: () => {
      onStatus(false);
      // Not every stream tells by itself that it was refused.
      void askWhy();
    },
    onRefused: () => {},
    lostAfterMs: 0,
    firstWaitMs: RETRY_MS,
    longestWaitMs: RETRY_MS,
  });

  /** For each page what it has not been told yet. One request after the other, so that nothing comes out of order. */
  const unsaid = new Map<number, RoomSignal[]>();
  let isSaying = false;
  const sayAll = async () => {
    if (isSaying) return;
    isSaying = true;
    for (;;) {
      const [next] = unsaid;
      if (!next || leaving.signal.aborted) break;
      const [to, signals] = next;
      unsaid.delete(to);
      const isSaid = await post(address, { to, signals });
      if (isSaid) continue;
      const since = unsaid.get(to) ?? [];
      const latest = Math.max(...[...signals, ...since].map(({ attempt }) => attempt));
      unsaid.set(
        to,
        [...signals, ...since].filter(({ attempt }) => attempt === latest),
      );
      await untilNextTry(0, { firstMs: RETRY_MS, signal: leaving.signal });
    }
    isSaying = false;
  };

  return {
    say: (to, signal) => {
      unsaid.set(to, [...(unsaid.get(to) ?? []), signal]);
      void sayAll();
    },
    close: () => {
      leaving.abort();
      closeStream();
    },
  };
}

/** Whether the server has taken it, or never will. */
async function post(address: string, body: object): Promise<boolean> {
  const headers = { 'X-Ketto-Request': '1', 'Content-Type': 'application/json' };
  const status = await statusOf(address, { method: 'POST', headers, body: JSON.stringify(body) });
  return status > 0 && status < 500;
}

/** 0 without an answer. */
const statusOf = (address: string, request: RequestInit = {}): Promise<number> =>
  fetch(address, {
    ...request,
    credentials: 'omit',
    signal: AbortSignal.timeout(ANSWER_WITHIN_MS),
  }).then(
    ({ status }) => status,
    () => 0,
  );
