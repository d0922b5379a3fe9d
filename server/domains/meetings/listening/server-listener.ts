/**
 * Listens for hosts whose devices cannot: a page of this computer's browser joins as Sibbo itself, and runs the same code as theirs would.
 * It gets to this server by a key of its own, and stands for the host there. While the server starts anew, it listens on.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { memberById } from '#server/core/accounts.ts';
import { fromNow } from '#server/core/clock.ts';
import { all, sql, update, write } from '#server/core/database.ts';
import { findBrowser } from '#server/core/files/browser.ts';
import { keyedRoutes } from '#server/core/keyed-routes.ts';
import { hashOf, newKey } from '#server/core/keys.ts';
import { Refusal } from '#server/core/refusal.ts';
import type { CallSibboState, ServerListening } from '#shared/records/listening.ts';
import {
  type AddSibboRequest,
  heardPieceHeaders,
  listenBeatRule,
  listenSessionRule,
} from '#shared/rules/meetings.ts';
import { MINUTE_MS } from '#shared/vocabulary/durations.ts';
import { takeHeard } from './heard.ts';
import { addSibbo, announced, beat, listen, restWithoutPage } from './life.ts';
import { forgetPage, hasPage, openPage } from './listening-page.ts';
import { type Place, placeRules } from './places.ts';
import { type Listening, listeningWhere, placeOf, sibboIn, stateFor } from './presence.ts';

/** Each takes up 200 MB, and a fifth of a processor. */
const MOST_AT_ONCE = 2;
/** Once Sibbo is gone, its page sends what was said last. */
const LAST_WORDS_MS = 10 * MINUTE_MS;
const AGAIN_AFTER_MS = 3000;
const LOOKS_EACH_MS = 1000;
/** A page asks for something every few seconds. */
const HANGS_AFTER_MS = MINUTE_MS;

/** The meetings for which this server listens. */
let running = new Set<string>();
/** For how long their pages have asked for nothing. A computer that sleeps does not count that. */
const quietFor = new Map<string, number>();
let stopping = new AbortController();

/** For whom one is about to begin, by the places where. */
const coming = new Set<string>();

/** Before anybody is told that Sibbo comes. Nobody else takes its place until `coming` lets go of it. */
async function keepListenerFor({ id }: Place): Promise<void> {
  if (!(await findBrowser())) {
    throw new Refusal(409, 'unavailable', 'Sibbo cannot listen on this device. Add it from a computer.');
  }
  if (coming.has(id)) return;
  if (running.size + coming.size < MOST_AT_ONCE) {
    coming.add(id);
    return;
  }
  throw new Refusal(
    409,
    'busy',
    'Sibbo already listens for two others whose devices cannot. Try again later, or add it from a computer.',
  );
}

/** Returns at once. It goes on for as long as Sibbo is there. */
function listenHere({ id }: Pick<Listening, 'id'>): void {
  const here = running;
  if (here.has(id)) return;
  here.add(id);
  void keepListening(id, stopping.signal)
    .catch(console.error)
    .finally(() => here.delete(id));
}

function isWanted(meetingId: string): boolean {
  const hasSound = sql`pageHash is not null and endedAt > ${fromNow(-LAST_WORDS_MS)}`;
  return listeningWhere(sql`meetingId = ${meetingId} and (endedAt is null or ${hasSound})`) !== undefined;
}

/** When the server stops, the page goes on, and so does the next server with it. */
async function keepListening(meetingId: string, stopped: AbortSignal): Promise<void> {
  for (;;) {
    if (hasPage(meetingId)) await untilGone(meetingId, stopped);
    else await openNewPage(meetingId).catch(console.error);
    if (stopped.aborted) return;
    if (!isWanted(meetingId)) break;
    tellThatItIsGone(meetingId);
    await wait(AGAIN_AFTER_MS, undefined, { ref: false });
  }
  await forgetPage(meetingId);
}

async function untilGone(meetingId: string, stopped: AbortSignal): Promise<void> {
  while (!stopped.aborted && hasPage(meetingId)) await wait(LOOKS_EACH_MS, undefined, { ref: false });
}

async function openNewPage(meetingId: string): Promise<void> {
  const key = newKey();
  write(() => update('listenings', { pageHash: hashOf(key) }, sql`meetingId = ${meetingId}`));
  quietFor.set(meetingId, 0);
  const hanging = new AbortController();
  const watching = setInterval(() => {
    const quiet = (quietFor.get(meetingId) ?? 0) + LOOKS_EACH_MS;
    quietFor.set(meetingId, quiet);
    if (quiet > HANGS_AFTER_MS) hanging.abort();
  }, LOOKS_EACH_MS).unref();
  try {
    await openPage(meetingId, key, hanging.signal);
  } finally {
    clearInterval(watching);
    quietFor.delete(meetingId);
  }
}

function tellThatItIsGone(meetingId: string): void {
  const sibbo = listeningWhere(sql`meetingId = ${meetingId}`);
  if (sibbo) write(() => restWithoutPage(sibbo));
}

/** What the server did when it stopped goes on. Returns what ends it. */
export function goOnListening(): () => void {
  running = new Set();
  const own = new AbortController();
  stopping = own;
  const left = all<{ id: string }>(
    sql`select meetingId as id from listenings join meetings on meetings.id = meetingId
        where listen = 'server' and (endedAt is null or pageHash is not null)`,
  );
  for (const { id } of left) {
    // It ended with the server, or has waited for too long.
    if (!hasPage(id)) tellThatItIsGone(id);
    listenHere({ id });
  }
  return () => own.abort();
}

/** Somebody adds Sibbo, or its host has gone on with the call on a device that cannot listen. */
export async function bringSibbo(place: Place, asked: AddSibboRequest): Promise<CallSibboState> {
  const { membershipId } = place.member;
  placeRules[place.kind].needToDecide(place);
  const before = sibboIn(place);
  const isToCome = !before || (before.hostId === membershipId && before.listen === 'app');
  if (!asked.canListen && isToCome) await keepListenerFor(place);
  try {
    await addSibbo(place, asked);
    const sibbo = sibboIn(place);
    if (!asked.canListen && sibbo?.hostId === membershipId) {
      write(() => update('listenings', { listen: 'server' }, sql`meetingId = ${sibbo.id}`));
      listenHere(sibbo);
    }
  } finally {
    coming.delete(place.id);
  }
  return stateFor(place);
}

type Listener = { sibbo: Listening; place: Place };

/** The server may have started anew since it opened the page. */
function listenerOfKey(key: string): Listener {
  const sibbo = listeningWhere(sql`pageHash = ${hashOf(key)}`);
  const member = sibbo && memberById(sibbo.hostId);
  if (!member) throw new Refusal(403, 'not_listening', 'Nobody listens here any more.');
  quietFor.set(sibbo.id, 0);
  return { sibbo, place: { ...placeOf(sibbo), member } };
}

const keyedRoute = keyedRoutes('/api/sibbo-listener', listenerOfKey);

export const serverListenerRoutes = [
  keyedRoute('GET', '', {}, async ({ person: { sibbo, place } }): Promise<ServerListening> => {
    const live = sibbo.endedAt === null ? await placeRules[place.kind].letAssistantIn(place.id) : null;
    return { meetingId: sibbo.id, live };
  }),
  keyedRoute('POST', '/listen', {}, ({ person }) => listen(person.place)),
  keyedRoute('POST', '/announced', { body: listenSessionRule }, ({ person }) => announced(person.place)),
  keyedRoute('POST', '/beat', { body: listenBeatRule }, ({ person, body }) => beat(person.place, body)),
  keyedRoute('POST', '/audio', { headers: heardPieceHeaders }, ({ person, headers, request }) =>
    takeHeard(person.place, headers, request),
  ),
  /** Everything has arrived, and it closes itself. */
  keyedRoute('POST', '/done', {}, ({ person: { sibbo } }) => {
    write(() => update('listenings', { pageHash: null }, sql`meetingId = ${sibbo.id}`));
  }),
];
