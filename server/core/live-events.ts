/**
 * Tells open pages what changed. An area calls `emit` inside its `write`; the event leaves once the change is
 * safe on disk. Every open page holds one stream of server-sent events.
 */
import { AsyncLocalStorage } from 'node:async_hooks';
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
  send: (text: string) => void;
  /** Whether something that was sent still waits for the page to read it. */
  isBehind: () => boolean;
  wasBehind: boolean;
  end: (failure?: Error) => void;
};
type Sent = { number: number; at: number; audience: Audience; text: string };

/**
 * What a page that lost its connection is told when it comes back. One that missed more starts afresh; so does one
 * that was away for long, or old calls would ring and old notifications pop up as if they were new.
 */
const REMEMBERED_EVENTS = 2000;
const REMEMBERED_MS = 5 * 60_000;
const KEEP_ALIVE_MS = 20_000;

const COMMENT = ':\n\n';
const RESET = 'event: reset\ndata: \n\n';

const encoder = new TextEncoder();
const run = randomUUID().slice(0, 8);
const streams = new Set<Stream>();
let sent: Sent[] = [];
let lastNumber = 0;

/** The request that is being answered, under the name that its page gave it. */
const requests = new AsyncLocalStorage<{ change: string | null }>();

/** What `answer` changes is told under the name of the change: the page that asked for it knows its own news. */
export async function namingChange<Answer>(
  change: string | null,
  answer: () => Promise<Answer>,
): Promise<Answer> {
  const request = { change: change && /^\w{1,64}$/.test(change) ? change : null };
  try {
    return await requests.run(request, answer);
  } finally {
    // What the request set going for later is not in its answer.
    request.change = null;
  }
}

export function emit(audience: Audience, event: LiveEvent): void {
  whenWritten(() => {
    const change = requests.getStore()?.change;
    const text = `event: varno\ndata: ${JSON.stringify({ ...event, ...(change && { change }) })}\n\n`;
    // Who types is news for seconds: no page is told of it later.
    const isPassing = event.type === 'typing';
    if (!isPassing) remember(audience, text);
    for (const { listener, send } of streams) {
      if (hears(listener, audience)) send(isPassing ? text : idLine(listener, lastNumber) + text);
    }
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
          send: (text) => controller.enqueue(encoder.encode(text)),
          isBehind: () => (controller.desiredSize ?? 0) < 0,
          wasBehind: false,
          end: (failure) => {
            if (failure) controller.error(failure);
            else controller.close();
            forget();
          },
        };
        for (const text of missedSince(lastEventId, listener)) stream.send(text);
        stream.send(`${idLine(listener, lastNumber)}\n`);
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

function remember(audience: Audience, text: string): void {
  lastNumber += 1;
  sent.push({ number: lastNumber, at: nowInMs(), audience, text });
  if (sent.length > REMEMBERED_EVENTS * 2) sent = sent.slice(-REMEMBERED_EVENTS);
}

function missedSince(lastEventId: string | null, listener: Listener): string[] {
  if (lastEventId === null) return [];
  const [itsRun, itsNumber, membershipId] = lastEventId.split('.');
  const heard = Number(itsNumber);
  const oldest = sent[0]?.number ?? lastNumber + 1;
  const isKnown = itsRun === run && heard >= oldest - 1 && heard <= lastNumber;
  if (!isKnown || membershipId !== listener.membershipId) return [RESET];
  const missed = sent.filter(({ number, audience }) => number > heard && hears(listener, audience));
  const isOld = (missed[0]?.at ?? Number.POSITIVE_INFINITY) < nowInMs() - REMEMBERED_MS;
  return isOld ? [RESET] : missed.map(({ number, text }) => idLine(listener, number) + text);
}

/**
 * An id also names the run of this server, since numbers begin anew with each, and who heard it: another page of
 * the same browser may meanwhile have signed in somebody else or chosen another organization.
 */
const idLine = ({ membershipId }: Listener, number: number) => `id: ${run}.${number}.${membershipId}\n`;

function hears(listener: Listener, audience: Audience): boolean {
  if ('organizationId' in audience) {
    return listener.organizationId === audience.organizationId && !listener.guest;
  }
  if ('userId' in audience) return listener.userId === audience.userId;
  return audience.membershipIds.includes(listener.membershipId);
}
