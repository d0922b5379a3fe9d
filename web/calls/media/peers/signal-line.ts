/* oxlint-disable unicorn/prefer-add-event-listener -- streams of the phone app know these two callbacks only */
/** The line over which a page hears who is in its room and finds the others. It may break: what is connected stays so. */
import type { RoomEvent, RoomSignal } from '#shared/records/media-rooms.ts';
import type { PhoneStream } from '#web/foundation/host/phone-host.ts';
import { nativeHost } from '#web/foundation/host.ts';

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

export function openSignalLine(address: string, hearer: Hearer): SignalLine {
  let isClosed = false;
  let stream: EventSource | PhoneStream;
  let reopening: ReturnType<typeof setTimeout> | undefined;

  const open = () => {
    stream = nativeHost ? nativeHost.openStream(address) : new EventSource(address);
    stream.onopen = () => hearer.onStatus(true);
    stream.addEventListener('room', ({ data }: { data: string }) => {
      if (!isClosed) hearer.onEvent(JSON.parse(data) as RoomEvent);
    });
    stream.onerror = () => {
      if (isClosed) return;
      hearer.onStatus(false);
      // It tries again by itself, unless a browser got an answer that is no stream.
      if (!('readyState' in stream)) void askWhy(false);
      else if (stream.readyState === EventSource.CLOSED) void askWhy(true);
    };
  };
  /** A proxy may answer in place of a server that starts anew. */
  const askWhy = async (isOver: boolean) => {
    const status = await statusOf(address.replace(/\/signals$/, ''));
    if (isClosed) return;
    if (status === 403) hearer.onRefused();
    else if (isOver) reopening = setTimeout(open, RETRY_MS);
  };

  /** For each page what it has not been told yet. One request after the other, so that nothing comes out of order. */
  const unsaid = new Map<number, RoomSignal[]>();
  let isSaying = false;
  const sayAll = async () => {
    if (isSaying) return;
    isSaying = true;
    for (;;) {
      const [next] = unsaid;
      if (!next || isClosed) break;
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
      await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
    }
    isSaying = false;
  };

  open();
  return {
    say: (to, signal) => {
      unsaid.set(to, [...(unsaid.get(to) ?? []), signal]);
      void sayAll();
    },
    close: () => {
      isClosed = true;
      clearTimeout(reopening);
      stream.close();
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
