/**
 * Tells open pages what changed. An area calls `emit` inside its `write`; the event leaves once the change is
 * safe on disk. Every open page holds one stream of server-sent events.
 */
import { randomUUID } from 'node:crypto';
import type { LiveEvent } from '#shared/records/live-events.ts';
import type { Member } from './accounts.ts';
import { nowInMs } from './clock.ts';
import { whenWritten } from './database.ts';

/** Whose pages hear an event. The whole organization means its members, not its guests. */
export type Audience = { organizationId: string } | { membershipIds: readonly string[] } | { userId: string };

type Listener = Pick<Member, 'sessionId' | 'userId' | 'organizationId' | 'membershipId' | 'guest'>;
type Stream = {
  listener: Listener;
  send: (bytes: Uint8Array) => void;
  /** Whether something that was sent still waits for the page to read it. */
  isBehind: () => boolean;
  wasBehind: boolean;
  end: (failure?: Error) => void;
};
type Sent = { number: number; at: number; audience: Audience; bytes: Uint8Array };

/**
 * What a page that lost its connection is told when it comes back. One that missed more starts afresh; so does one
 * that was away for long, or old calls would ring and old notifications pop up as if they were new.
 */
const REMEMBERED_EVENTS = 2000;
const REMEMBERED_MS = 5 * 60_000;
const KEEP_ALIVE_MS = 20_000;

const encoder = new TextEncoder();
const COMMENT = encoder.encode(':\n\n');
const RESET = encoder.encode('event: reset\ndata: \n\n');

const run = randomUUID().slice(0, 8);
const streams = new Set<Stream>();
let sent: Sent[] = [];
let lastNumber = 0;

export function emit(audience: Audience, event: LiveEvent): void {
  whenWritten(() => {
    const text = `event: varno\ndata: ${JSON.stringify(event)}\n\n`;
    // Who types is news for seconds: no page is told of it later.
    const bytes = event.type === 'typing' ? encoder.encode(text) : remember(audience, text);
    for (const stream of streams) if (hears(stream.listener, audience)) stream.send(bytes);
  });
}

/**
 * Answers one page's stream. `lastEventId` is what the page heard last, when its browser reconnects by itself.
 * `whileOpen` runs once the page listens; what it returns runs when the stream has ended, however that came.
 */
export function openStream(
  listener: Listener,
  lastEventId: string | null,
  whileOpen: () => () => void,
): Response {
  let hasEnded: () => void;
  let stream: Stream;
  const forget = () => {
    if (streams.delete(stream)) hasEnded();
  };
  const body = new ReadableStream<Uint8Array>(
    {
      start(controller) {
        stream = {
          listener,
          send: (bytes) => controller.enqueue(bytes),
          isBehind: () => (controller.desiredSize ?? 0) < 0,
          wasBehind: false,
          end: (failure) => {
            if (failure) controller.error(failure);
            else controller.close();
            forget();
          },
        };
        for (const bytes of missedSince(lastEventId, listener)) stream.send(bytes);
        stream.send(encoder.encode(`${idLine(lastNumber)}\n`));
        streams.add(stream);
        hasEnded = whileOpen();
      },
      cancel: forget,
    },
    { highWaterMark: 0 },
  );
  const headers = {
    'content-type': 'text/event-stream',
    'cache-control': 'no-store',
    'x-accel-buffering': 'no',
  };
  return new Response(body, { headers });
}

/** Ends the streams of a session that is over; their pages ask again and learn that they are signed out. */
export function closeStreamsOf(sessionId: string): void {
  for (const stream of streams) if (stream.listener.sessionId === sessionId) stream.end();
}

/**
 * Sends the comments that keep proxies from ending quiet streams, and cuts off pages that read nothing between two
 * of them, so that nothing piles up for them here. Returns what stops all this and ends every stream.
 */
export function startKeepAlive(): () => void {
  const timer = setInterval(() => {
    for (const stream of streams) {
      const isBehind = stream.isBehind();
      if (isBehind && stream.wasBehind) stream.end(new Error('A page stopped reading its live events.'));
      else stream.send(COMMENT);
      stream.wasBehind = isBehind;
    }
  }, KEEP_ALIVE_MS);
  return () => {
    clearInterval(timer);
    for (const stream of streams) stream.end();
  };
}

function remember(audience: Audience, text: string): Uint8Array {
  lastNumber += 1;
  const bytes = encoder.encode(idLine(lastNumber) + text);
  sent.push({ number: lastNumber, at: nowInMs(), audience, bytes });
  if (sent.length > REMEMBERED_EVENTS * 2) sent = sent.slice(-REMEMBERED_EVENTS);
  return bytes;
}

function missedSince(lastEventId: string | null, listener: Listener): Uint8Array[] {
  if (lastEventId === null) return [];
  const [itsRun, itsNumber] = lastEventId.split('.');
  const heard = Number(itsNumber);
  const oldest = sent[0]?.number ?? lastNumber + 1;
  if (itsRun !== run || !(heard >= oldest - 1 && heard <= lastNumber)) return [RESET];
  const missed = sent.filter(({ number, audience }) => number > heard && hears(listener, audience));
  const isOld = (missed[0]?.at ?? Number.POSITIVE_INFINITY) < nowInMs() - REMEMBERED_MS;
  return isOld ? [RESET] : missed.map(({ bytes }) => bytes);
}

/** An id names the run of this server too: after a restart the numbers begin anew. */
const idLine = (number: number) => `id: ${run}.${number}\n`;

function hears(listener: Listener, audience: Audience): boolean {
  if ('organizationId' in audience) {
    return listener.organizationId === audience.organizationId && !listener.guest;
  }
  if ('userId' in audience) return listener.userId === audience.userId;
  return audience.membershipIds.includes(listener.membershipId);
}
