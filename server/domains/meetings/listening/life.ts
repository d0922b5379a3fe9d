/**
 * What its host does with Sibbo where it listens. Everybody there reads that nothing is heard only once whoever listens has stopped: the
 * host's own page, by a pause or because the call is on hold, or else a page of this server.
 */
import { setTimeout } from 'node:timers/promises';
import { now, nowInMs } from '#server/core/clock.ts';
import { get, insert, sql, update, write } from '#server/core/database.ts';
import { callRow, personIn } from '#server/domains/calls/public/in-calls.ts';
import type { CallSibboState, ListeningBeat, ListeningBegun } from '#shared/records/listening.ts';
import type { AddSibboRequest } from '#shared/rules/meetings.ts';
import { listenSettings } from '#shared/vocabulary/listening.ts';
import { announce, beginMeeting, endAt, needNoteTaker, pauseAt, resumeMeeting } from '../life.ts';
import { tellOfMeeting } from '../meetings.ts';
import { momentAgo } from '../recorded-time.ts';
import { type Place, placeRules } from './places.ts';
import {
  isToPause,
  type Listening,
  ownSibbo,
  pausedSince,
  placeOf,
  presenceOf,
  sibboIn,
  stateFor,
} from './presence.ts';
import {
  beginSession,
  brokeDownAt,
  endSession,
  lastHeardOf,
  noteBeat,
  noteSeen,
  ownSession,
  type Session,
  standingOf,
} from './sessions.ts';

/** Part of a write. */
function tell(sibbo: Listening): void {
  const { kind, id } = placeOf(sibbo);
  const now = sibboIn({ kind, id });
  placeRules[kind].tell(id, now ? presenceOf(now) : null);
  tellOfMeeting(sibbo);
}

const change = (
  sibbo: Pick<Listening, 'id'>,
  changes: { quietSince?: string | null; awaitsWord?: boolean },
) => update('listenings', changes, sql`meetingId = ${sibbo.id}`);

/** Asked twice, or by two people at once, it comes once. */
export async function addSibbo(place: Place, { canListen }: AddSibboRequest): Promise<CallSibboState> {
  const { kind, id, member } = place;
  const { needToDecide, announcement, summaryPlace, tell: tellPlace } = placeRules[kind];
  needToDecide(place);
  await needNoteTaker(member);
  write(() => {
    if (sibboIn(place)) return;
    const about = { source: 'varno_call', announcement, place: summaryPlace(place) } as const;
    const meetingId = beginMeeting(member, about);
    insert('listenings', {
      meetingId,
      callId: kind === 'call' ? id : null,
      presentationId: kind === 'presentation' ? id : null,
      listen: canListen ? 'app' : 'server',
    });
    tellPlace(id, 'joining');
  });
  return stateFor(place);
}

/** A page of this server costs no line, and its host waits for what they pressed. */
const HERE_MS = 1000;

/** A device begins to listen. Where not everybody was told yet, it says so aloud first. */
export function listen(place: Place): ListeningBegun {
  return write(() => {
    const sibbo = ownSibbo(place);
    const { awaitsWord, announcedAt } = sibbo;
    // After a hold it goes on by itself; a pause ends when the host says so.
    const goesOn = awaitsWord === 1 && (announcedAt === null || isToPause(sibbo));
    const lostAt = isToPause(sibbo) ? undefined : brokeDownAt(sibbo);
    if (lostAt) noteLost(sibbo, lostAt, now());
    return {
      ...beginSession(sibbo),
      notice: place.kind,
      announced: !goesOn,
      state: goesOn || !isToPause(sibbo) ? 'live' : 'paused',
      beatMs: sibbo.listen === 'server' ? HERE_MS : listenSettings.beatMs,
    };
  });
}

/** Everybody has heard it. */
export function announced(place: Place): Promise<CallSibboState> {
  write(() => {
    const sibbo = ownSibbo(place);
    if (sibbo.awaitsWord === 0) return;
    announce(sibbo);
    letGoOn(sibbo);
  });
  return stateFor(place);
}

/** Part of a write. */
function letGoOn(sibbo: Listening): void {
  resumeMeeting(sibbo, { ago: 0 });
  change(sibbo, { quietSince: null, awaitsWord: false });
  tell(sibbo);
}

/** Whoever listens hears of what was pressed elsewhere with their next beat. */
const DONE_WITHIN_MS = 10_000;
const LOOKS_EACH_MS = 100;

/** Resolves once Sibbo is paused there, or not any more, or has gone. */
async function untilPaused(place: Place, isPaused: boolean): Promise<void> {
  for (let waited = 0; waited < DONE_WITHIN_MS; waited += LOOKS_EACH_MS) {
    const sibbo = sibboIn(place);
    if (!sibbo || (sibbo.quietSince !== null) === isPaused) return;
    await setTimeout(LOOKS_EACH_MS);
  }
}

const isFromListener = (place: Place, session: string | undefined): boolean =>
  session !== undefined && standingOf(ownSession(place, session).turn) === 'latest';

type Pausing = { ago: number; session?: string | undefined };

export async function pauseSibbo(place: Place, { ago, session }: Pausing): Promise<CallSibboState> {
  write(() => {
    const sibbo = ownSibbo(place);
    const isHere = isFromListener(place, session);
    const on = isHere ? session : undefined;
    pauseAt(sibbo, momentAgo(nowInMs(), ago), { by: sibbo.hostId, via: 'button', on });
    // It does not go on by itself any more, as after a hold.
    if (sibbo.announcedAt !== null) change(sibbo, { awaitsWord: false });
    if (isHere) noteQuiet(sibbo);
    tell(sibbo);
  });
  await untilPaused(place, true);
  return stateFor(place);
}

/** Part of a write: whoever listens has stopped. */
function noteQuiet(sibbo: Listening): void {
  if (sibbo.quietSince !== null || !isToPause(sibbo)) return;
  change(sibbo, { quietSince: now() });
  tell(sibbo);
}

export async function resumeSibbo(place: Place, session: string | undefined): Promise<CallSibboState> {
  write(() => {
    const sibbo = ownSibbo(place);
    if (sibbo.announcedAt === null) return;
    if (isFromListener(place, session)) letGoOn(sibbo);
    // Whoever listens says it aloud first.
    else if (isToPause(sibbo)) change(sibbo, { awaitsWord: true });
  });
  await untilPaused(place, false);
  return stateFor(place);
}

/** The words before it are written down a moment later, and belong to it then. The same client key is one mark. */
export function markSibbo(place: Place, clientKey?: string): Promise<CallSibboState> {
  write(() => {
    const { id: meetingId, ...sibbo } = ownSibbo(place);
    const marked = sql`meetingId = ${meetingId} and clientKey = ${clientKey}`;
    if (get(sql`select 1 from meetingNotes where ${marked}`)) return;
    const { n, text } = get<{ n: number; text: string | null }>(
      sql`select coalesce(max(n), 0) + 1 as n, (select substr(text, 1, 2000) from meetingLines
            where meetingId = ${meetingId} order by at desc limit 1) as text
          from meetingNotes where meetingId = ${meetingId}`,
    ) ?? { n: 1, text: null };
    insert('meetingNotes', { meetingId, n, label: 'marked', text: text ?? '', at: now(), clientKey });
    tellOfMeeting({ id: meetingId, hostId: sibbo.hostId });
  });
  return stateFor(place);
}

export function endSibbo(place: Place, secondsAgo: number): Promise<CallSibboState> {
  write(() => {
    const sibbo = sibboIn(place);
    // Asked again, because the first answer was lost.
    if (sibbo) end(ownSibbo(place), momentAgo(nowInMs(), secondsAgo), 'host');
  });
  return stateFor(place);
}

/** Part of a write. */
function end(sibbo: Listening, moment: number, by: 'host' | 'call_ended' | 'silence'): void {
  endAt(sibbo, moment, by);
  leave(sibbo);
}

/** Part of a write. */
function leave(sibbo: Listening): void {
  const { kind, id } = placeOf(sibbo);
  if (sibbo.listen === 'server') placeRules[kind].takeAssistantOut(id);
  tell(sibbo);
}

type Beat = { session: string; quiet: boolean; over: boolean };

export function beat(place: Place, { session, quiet, over }: Beat): ListeningBeat {
  const { sibbo, turn } = ownSession(place, session);
  if (over) {
    write(() => {
      const wasLatest = standingOf(turn) === 'latest';
      endSession(session);
      if (wasLatest && sibbo.listen === 'app') rest(sibbo);
      // The meeting has ended by itself, and those who are there do not know yet.
      if (sibbo.endedBy === 'max_length') leave(sibbo);
    });
    return { state: 'stop' };
  }
  noteBeat(session);
  if (sibbo.listen === 'server') write(() => noteSeen(session));
  const answer = beatFor(sibbo, turn);
  if (quiet && answer.state === 'paused' && sibbo.quietSince === null) write(() => noteQuiet(sibbo));
  return answer;
}

/** What a device that listens has to do now. */
export function beatFor(sibbo: Listening, turn: Session): ListeningBeat {
  if (sibbo.endedAt !== null) return { state: 'stop' };
  const standing = standingOf(turn);
  if (standing !== 'latest') return { state: standing };
  const since = pausedSince(sibbo);
  if (since === null) return { state: 'live' };
  const { kind, id } = placeOf(sibbo);
  const goesOn = sibbo.awaitsWord === 1 && placeRules[kind].isHostThere(id, sibbo.hostId);
  return goesOn ? { state: 'again' } : { state: 'paused', ago: (nowInMs() - Date.parse(since)) / 1000 };
}

/** Part of a write: from then on nobody listened, and it is known only now. */
const noteLost = ({ id: meetingId, hostId }: Listening, fromAt: string, toAt: string | null = null) =>
  insert('meetingPauses', {
    meetingId,
    fromAt,
    toAt,
    noticedAt: now(),
    pausedById: hostId,
    pausedVia: 'button',
  });

/**
 * Part of a write: the page with which the server listened is gone. What was said since is lost, and everybody reads so until a new one
 * has told them that it listens.
 */
export function restWithoutPage(sibbo: Listening): void {
  if (sibbo.announcedAt === null || sibbo.endedAt !== null) return;
  if (!isToPause(sibbo)) {
    noteLost(sibbo, lastHeardOf(sibbo));
    change(sibbo, { awaitsWord: true });
  }
  noteQuiet(sibbo);
}

/** Part of a write: people have come to a call or left it, or it is over. Without its host, Sibbo goes too. */
export function followCall(callId: string): void {
  const sibbo = sibboIn({ kind: 'call', id: callId });
  if (!sibbo) return;
  const host = personIn(callId, sibbo.hostId);
  if (host?.state !== 'joined' || callRow(callId)?.endedAt !== null) {
    // Where only their line to this server is gone, they talk on, and what they say comes later.
    end(sibbo, nowInMs(), host?.state === 'missed' ? 'silence' : 'call_ended');
    return;
  }
  // Their page has let go of the call before it told so.
  if (host.held === 1) rest(sibbo);
}

/** Part of a write: nobody listens until the host is back. Then everybody hears again that Sibbo does. */
function rest(sibbo: Listening): void {
  if (sibbo.announcedAt === null || sibbo.endedAt !== null || isToPause(sibbo)) return;
  pauseAt(sibbo, nowInMs(), { by: sibbo.hostId, via: 'button' });
  change(sibbo, { awaitsWord: true });
  if (sibbo.listen === 'app') noteQuiet(sibbo);
}

/** Part of a write. */
export function endWithPresentation({ presentationId }: { presentationId: string }): void {
  const sibbo = sibboIn({ kind: 'presentation', id: presentationId });
  if (sibbo) end(sibbo, nowInMs(), 'call_ended');
}
