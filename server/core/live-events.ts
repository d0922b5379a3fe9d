/**
 * Tells open pages what changed. An area calls `emit` inside its `write`; the event leaves once the change is
 * safe on disk. The open pages of a browser share one stream of server-sent events.
 */
import { AsyncLocalStorage } from 'node:async_hooks';
import { randomUUID } from 'node:crypto';
import type { LiveEvent } from '#shared/records/live-events.ts';
import type { Member } from './accounts.ts';
import { nowInMs } from './clock.ts';
import { whenWritten } from './database.ts';
import { BEAT, type EventStream, eventStream, RESET_EVENT } from './event-streams.ts';

/**
 * Whose pages hear an event. The whole organization means its members, not its guests. A person hears it whichever of their
 * organizations they work in; `devices`: only in their desktop apps with these names.
 */
export type Audience =
  | { organizationId: string }
  | { membershipIds: readonly string[] }
  | { userIds: readonly string[]; devices?: readonly string[] };

type Listener = Pick<Member, 'sessionId' | 'userId' | 'organizationId' | 'membershipId' | 'guest'> & {
  /** The name of the desktop app that listens. */
  device?: string | null;
};
type Page = { listener: Listener; stream: EventStream };
type Sent = { number: number; at: number; audience: Audience; text: string };

/**
 * What a page that lost its connection is told when it comes back. One that missed more starts afresh; so does one
 * that was away for long, or old calls would ring and old notifications pop up as if they were new.
 */
const REMEMBERED_EVENTS = 2000;
const REMEMBERED_MS = 5 * 60_000;

const run = randomUUID().slice(0, 8);
const pages = new Set<Page>();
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
    for (const { listener, stream } of pages) {
      if (hears(listener, audience)) stream.send(isPassing ? text : idLine(listener, lastNumber) + text);
    }
  });
}

/** For a change of what people may see at all: their pages read everything again. */
export function resetPages(audience: Audience): void {
  whenWritten(() => {
    remember(audience, RESET_EVENT);
    for (const { listener, stream } of pages) {
      if (hears(listener, audience)) stream.send(idLine(listener, lastNumber) + RESET_EVENT);
    }
  });
}

/**
 * Answers one page's stream. `lastEventId` is how far the page has heard or read before.
 * `whileOpen` runs once the page listens; what it returns runs when the stream has ended, however that came.
 */
export function openStream(
  listener: Listener,
  lastEventId: string | null,
  whileOpen: () => () => void,
): Response {
  return eventStream(listener.sessionId, (stream) => {
    for (const text of missedSince(lastEventId, listener)) stream.send(text);
    // Pages learn only from an event how far they are.
    stream.send(`${idLine(listener, lastNumber)}event: place\ndata: \n\n`);
    // From now on they miss it when it stays away.
    stream.send(BEAT);
    const page = { listener, stream };
    pages.add(page);
    const hasEnded = whileOpen();
    return () => {
      pages.delete(page);
      hasEnded();
    };
  });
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
  if (!isKnown || membershipId !== listener.membershipId) return [RESET_EVENT];
  const missed = sent.filter(({ number, audience }) => number > heard && hears(listener, audience));
  const isOld = (missed[0]?.at ?? Number.POSITIVE_INFINITY) < nowInMs() - REMEMBERED_MS;
  return isOld ? [RESET_EVENT] : missed.map(({ number, text }) => idLine(listener, number) + text);
}

/** How far the events are: what is read from here on holds all that they told. */
export const liveNow = (): string => `${run}.${lastNumber}`;

/**
 * How far the events are for this person. It also names the run of this server, since numbers begin anew with each, and
 * who heard it: another page of the same browser may meanwhile have signed in somebody else or chosen another organization.
 */
export const livePlace = ({ membershipId }: Pick<Member, 'membershipId'>, number = lastNumber): string =>
  `${run}.${number}.${membershipId}`;

/** The desktop apps that are open now, by their names. */
export const openApps = (): ReadonlySet<string> =>
  new Set([...pages].flatMap(({ listener }) => listener.device ?? []));

const idLine = (listener: Listener, number: number) => `id: ${livePlace(listener, number)}\n`;

function hears(listener: Listener, audience: Audience): boolean {
  if ('organizationId' in audience) {
    return listener.organizationId === audience.organizationId && !listener.guest;
  }
  if ('membershipIds' in audience) return audience.membershipIds.includes(listener.membershipId);
  const { userIds, devices } = audience;
  return userIds.includes(listener.userId) && (!devices || devices.includes(listener.device ?? ''));
}
