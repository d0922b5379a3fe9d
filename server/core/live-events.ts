/**
 * Tells open pages what changed. An area calls `emit` inside its `write`; the event leaves once the change is
 * safe on disk. Every open page holds one stream of server-sent events.
 */
import { randomUUID } from 'node:crypto';
import type { LiveEvent } from '#shared/records/live-events.ts';
import type { Member } from './accounts.ts';
import { whenWritten } from './database.ts';

/** Whose pages hear an event. The whole organization means its members, not its guests. */
export type Audience = { organizationId: string } | { membershipIds: readonly string[] } | { userId: string };

type Listener = Pick<Member, 'sessionId' | 'userId' | 'organizationId' | 'membershipId' | 'guest'>;
type Stream = { listener: Listener; send: (bytes: Uint8Array) => void; close: () => void };
type Sent = { number: number; audience: Audience; bytes: Uint8Array };

/** How many events a page that lost its connection can be told afterwards; one that missed more starts afresh. */
const REMEMBERED_EVENTS = 2000;
const KEEP_ALIVE_MS = 20_000;
/** A page that reads this much slower than we write is cut off; it comes back and catches up. */
const MOST_UNREAD_CHUNKS = 1000;

const run = randomUUID().slice(0, 8);
const streams = new Set<Stream>();
const encoder = new TextEncoder();
let sent: Sent[] = [];
let lastNumber = 0;

export function emit(audience: Audience, event: LiveEvent): void {
  whenWritten(() => {
    lastNumber += 1;
    const bytes = encoder.encode(
      `id: ${run}.${lastNumber}\nevent: varno\ndata: ${JSON.stringify(event)}\n\n`,
    );
    sent.push({ number: lastNumber, audience, bytes });
    if (sent.length > REMEMBERED_EVENTS * 2) sent = sent.slice(-REMEMBERED_EVENTS);
    for (const stream of streams) if (hears(stream.listener, audience)) stream.send(bytes);
  });
}

/** Answers one page's stream. `lastEventId` is what the page heard last, when its browser reconnects by itself. */
export function openStream(listener: Listener, lastEventId: string | null): Response {
  let stream: Stream;
  const body = new ReadableStream<Uint8Array>(
    {
      start(controller) {
        const close = () => {
          if (!streams.delete(stream)) return;
          controller.close();
        };
        const send = (bytes: Uint8Array) => {
          if ((controller.desiredSize ?? 0) < -MOST_UNREAD_CHUNKS) close();
          else controller.enqueue(bytes);
        };
        stream = { listener, send, close };
        streams.add(stream);
        for (const bytes of missedSince(lastEventId, listener)) send(bytes);
        send(encoder.encode(`id: ${run}.${lastNumber}\n\n`));
      },
      cancel() {
        streams.delete(stream);
      },
    },
    { highWaterMark: 1 },
  );
  const headers = {
    'content-type': 'text/event-stream',
    'cache-control': 'no-store',
    'x-accel-buffering': 'no',
  };
  return new Response(body, { headers });
}

/** Ends the streams of a session that was signed out. */
export function closeStreamsOf(sessionId: string): void {
  for (const stream of streams) if (stream.listener.sessionId === sessionId) stream.close();
}

/** Comments that keep proxies from ending quiet streams. Returns what stops them and closes every stream. */
export function startKeepAlive(): () => void {
  const comment = encoder.encode(':\n\n');
  const timer = setInterval(() => {
    for (const stream of streams) stream.send(comment);
  }, KEEP_ALIVE_MS);
  return () => {
    clearInterval(timer);
    for (const stream of streams) stream.close();
  };
}

function missedSince(lastEventId: string | null, listener: Listener): Uint8Array[] {
  if (lastEventId === null) return [];
  const [itsRun, itsNumber] = lastEventId.split('.');
  const heard = Number(itsNumber);
  const oldest = sent[0]?.number ?? lastNumber + 1;
  if (itsRun !== run || !(heard >= oldest - 1 && heard <= lastNumber)) {
    return [encoder.encode('event: reset\ndata: \n\n')];
  }
  return sent
    .filter(({ number, audience }) => number > heard && hears(listener, audience))
    .map(({ bytes }) => bytes);
}

function hears(listener: Listener, audience: Audience): boolean {
  if ('organizationId' in audience) {
    return listener.organizationId === audience.organizationId && !listener.guest;
  }
  if ('userId' in audience) return listener.userId === audience.userId;
  return audience.membershipIds.includes(listener.membershipId);
}
