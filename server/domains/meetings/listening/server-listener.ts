/**
 * Listens for hosts whose devices cannot: a page of this computer's browser joins as Sibbo itself, and runs the same code as theirs would.
 * It gets to this server by a key of its own, and stands for the host there.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { memberById } from '#server/core/accounts.ts';
import { fromNow } from '#server/core/clock.ts';
import { all, sql, update, write } from '#server/core/database.ts';
import { BROWSER_PARAMETERS, findBrowser, withBrowserFolder } from '#server/core/files/browser.ts';
import { runProgram } from '#server/core/files/programs.ts';
import { keyedRoutes } from '#server/core/keyed-routes.ts';
import { newKey } from '#server/core/keys.ts';
import { Refusal } from '#server/core/refusal.ts';
import { settings } from '#server/core/settings.ts';
import type { CallSibboState, ServerListening } from '#shared/records/listening.ts';
import {
  type AddSibboRequest,
  heardPieceHeaders,
  listenBeatRule,
  listenSessionRule,
} from '#shared/rules/meetings.ts';
import { LONGEST_MS } from '../coming-end.ts';
import { takeHeard } from './heard.ts';
import { addSibbo, announced, beat, listen, restWithoutPage } from './life.ts';
import { type Place, placeRules } from './places.ts';
import { type Listening, listeningWhere, placeOf, sibboIn, stateFor } from './presence.ts';

/** Each takes up 200 MB, and a fifth of a processor. */
const MOST_AT_ONCE = 2;
/** It sends what was said last. */
const LAST_WORDS_MS = 30_000;
const AGAIN_AFTER_MS = 3000;

type Running = { meetingId: string; place: Place; ending: AbortController };
/** By their keys. */
const running = new Map<string, Running>();
const isRunning = (meetingId: string) => [...running.values()].some((one) => one.meetingId === meetingId);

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
function listenHere(sibbo: Listening): void {
  if (isRunning(sibbo.id)) return;
  const place = hostsPlace(sibbo);
  if (!place) return;
  const key = newKey();
  const ending = new AbortController();
  running.set(key, { meetingId: sibbo.id, place, ending });
  // It tells when it has sent everything. One that hangs is ended all the same.
  const watching = setInterval(() => {
    const isLong = sql`meetingId = ${sibbo.id} and endedAt < ${fromNow(-LAST_WORDS_MS)}`;
    if (listeningWhere(isLong)) ending.abort();
  }, LAST_WORDS_MS).unref();
  void keepListening(key, sibbo.id, ending.signal).finally(() => {
    clearInterval(watching);
    running.delete(key);
  });
}

function hostsPlace(sibbo: Listening): Place | undefined {
  const member = memberById(sibbo.hostId);
  return member && { ...placeOf(sibbo), member };
}

async function keepListening(key: string, meetingId: string, signal: AbortSignal): Promise<void> {
  const isThere = () => !signal.aborted && listeningWhere(sql`meetingId = ${meetingId}`)?.endedAt === null;
  while (isThere()) {
    await openPage(key, signal).catch((error: unknown) => signal.aborted || console.error(error));
    if (!isThere()) break;
    tellThatItIsGone(meetingId);
    await wait(AGAIN_AFTER_MS, undefined, { ref: false });
  }
}

function tellThatItIsGone(meetingId: string): void {
  const sibbo = listeningWhere(sql`meetingId = ${meetingId}`);
  if (sibbo) write(() => restWithoutPage(sibbo));
}

async function openPage(key: string, signal: AbortSignal): Promise<void> {
  const browser = await findBrowser();
  if (!browser) return;
  const address = settings.here;
  await withBrowserFolder((folder) =>
    runProgram(
      browser,
      [
        ...BROWSER_PARAMETERS,
        '--mute-audio',
        '--autoplay-policy=no-user-gesture-required',
        // The others have to find it, and it has no camera by which it would be trusted with addresses.
        '--disable-features=WebRtcHideLocalIpsWithMdns',
        `--unsafely-treat-insecure-origin-as-secure=${address}`,
        ...(settings.http2 ? ['--ignore-certificate-errors'] : []),
        // Or it ends as soon as it has loaded.
        '--remote-debugging-port=0',
        `--user-data-dir=${folder}/profile`,
        `${address}/listener.html#${key}`,
      ],
      { most: LONGEST_MS, signal, folder, isAwaited: true },
    ),
  );
}

/** What the server did when it stopped goes on. Returns what ends it. */
export function goOnListening(): () => void {
  const waiting = all<{ id: string }>(
    sql`select meetingId as id from listenings join meetings on meetings.id = meetingId
        where listen = 'server' and endedAt is null`,
  );
  for (const { id } of waiting) {
    tellThatItIsGone(id);
    const sibbo = listeningWhere(sql`meetingId = ${id}`);
    if (sibbo) listenHere(sibbo);
  }
  return () => {
    for (const { ending } of running.values()) ending.abort();
  };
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

function listenerOfKey(key: string): Running {
  const one = running.get(key);
  if (one) return one;
  throw new Refusal(403, 'not_listening', 'Nobody listens here any more.');
}

const keyedRoute = keyedRoutes('/api/sibbo-listener', listenerOfKey);

export const serverListenerRoutes = [
  keyedRoute('GET', '', {}, async ({ person: { meetingId, place } }): Promise<ServerListening> => {
    const live = await placeRules[place.kind].letAssistantIn(place.id);
    return { meetingId, live };
  }),
  keyedRoute('POST', '/listen', {}, ({ person }) => listen(person.place)),
  keyedRoute('POST', '/announced', { body: listenSessionRule }, ({ person }) => announced(person.place)),
  keyedRoute('POST', '/beat', { body: listenBeatRule }, ({ person, body }) => beat(person.place, body)),
  keyedRoute('POST', '/audio', { headers: heardPieceHeaders }, ({ person, headers, request }) =>
    takeHeard(person.place, headers, request),
  ),
  /** Everything has arrived. */
  keyedRoute('POST', '/done', {}, ({ person }) => person.ending.abort()),
];
