/**
 * The phone's own client of server-sent events: the web view's would neither reach the server nor bring the token along. It
 * goes on by itself after each loss, and rests while the app is in the background.
 */
import type { PhoneStream } from '#web/foundation/host/phone-host.ts';
import { phoneFetch } from './phone-fetch.ts';

export type StreamEvent = { event: string; data: string; lastEventId: string };

/** The server says something at least three times as often. */
const STALL_MS = 60_000;
const RECONNECT_MS = 3000;

/** Reads a stream piece by piece, wherever it was cut. `tell` hears each whole event. */
export function eventParser(tell: (event: StreamEvent) => void) {
  let rest = '';
  let event = '';
  let data: string[] = [];
  const told: { lastEventId: string; retryMs?: number } = { lastEventId: '' };

  function takeLine(line: string): void {
    const [, name, value = ''] = /^([^:]*)(?:: ?(.*))?$/s.exec(line) ?? [];
    if (line === '') {
      const { lastEventId } = told;
      if (data.length > 0) tell({ event: event || 'message', data: data.join('\n'), lastEventId });
      event = '';
      data = [];
    } else if (name === 'event') event = value;
    else if (name === 'data') data.push(value);
    else if (name === 'id' && !value.includes('\0')) told.lastEventId = value;
    else if (name === 'retry' && /^\d+$/.test(value)) told.retryMs = Number(value);
  }

  return {
    told,
    take: (text: string): void => {
      rest += text;
      // A carriage return at the very end may be the first half of a line's end.
      const lines = rest.split(/\r\n|\r(?!$)|\n/);
      rest = lines.pop() ?? '';
      for (const line of lines) takeLine(line);
    },
  };
}

type Rests = { pause: () => void; resume: () => void };

const open = new Set<Rests>();
export const pauseStreams = (): void => open.forEach((stream) => stream.pause());
export const resumeStreams = (): void => open.forEach((stream) => stream.resume());

export function openStream(path: string): PhoneStream {
  const listeners = new Map<string, Set<(event: StreamEvent) => void>>();
  let lastEventId = '';
  let reconnectMs = RECONNECT_MS;
  let isPaused = false;
  /** The one connection that counts. */
  let current: AbortController | undefined;
  let stalling: ReturnType<typeof setTimeout> | undefined;
  let reconnecting: ReturnType<typeof setTimeout> | undefined;

  const stop = () => {
    clearTimeout(stalling);
    clearTimeout(reconnecting);
    const ended = current;
    current = undefined;
    ended?.abort();
  };

  async function connect(): Promise<void> {
    const connection = new AbortController();
    current = connection;
    const isSignedOut = await follow(connection).catch(() => false);
    if (current !== connection) return;
    stop();
    if (isSignedOut) open.delete(rests);
    stream.onerror?.();
    if (!isSignedOut) reconnecting = setTimeout(() => void connect(), reconnectMs);
  }

  /** Ends when the connection does. Answers whether nobody is signed in any more. */
  async function follow(connection: AbortController): Promise<boolean> {
    const hear = () => {
      clearTimeout(stalling);
      stalling = setTimeout(() => connection.abort(), STALL_MS);
    };
    hear();
    const headers = { Accept: 'text/event-stream', ...(lastEventId && { 'Last-Event-ID': lastEventId }) };
    const answer = await phoneFetch(path, { headers, cache: 'no-store', signal: connection.signal });
    if (current !== connection || answer.status === 401) return answer.status === 401;
    if (!answer.ok || !answer.body) return false;
    stream.onopen?.();
    const { take, told } = eventParser((event) => {
      for (const listener of listeners.get(event.event) ?? []) listener(event);
    });
    const reader = answer.body.pipeThrough(new TextDecoderStream()).getReader();
    for (;;) {
      hear();
      const { value, done } = await reader.read();
      if (done || current !== connection) return false;
      take(value);
      lastEventId = told.lastEventId || lastEventId;
      reconnectMs = told.retryMs ?? reconnectMs;
    }
  }

  const stream: PhoneStream = {
    onopen: null,
    onerror: null,
    addEventListener: (type, listener) => {
      listeners.set(type, (listeners.get(type) ?? new Set()).add(listener));
    },
    close: () => {
      open.delete(rests);
      stop();
    },
  };
  const rests: Rests = {
    pause: () => {
      isPaused = true;
      stop();
    },
    resume: () => {
      if (!isPaused) return;
      isPaused = false;
      void connect();
    },
  };
  open.add(rests);
  void connect();
  return stream;
}
