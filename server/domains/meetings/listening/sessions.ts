/**
 * The devices that listen for Sibbo, one turn after the other. Where its host is there with two of them, the newer one counts; when
 * that is gone, the other goes on. Beats live in memory: they are not worth a write, and after a restart everybody gets the time to
 * tell again. That none came proves nothing: calls go on without the server, and so does listening.
 */
import { randomUUID } from 'node:crypto';
import { fromNow, now, nowInMs } from '#server/core/clock.ts';
import { get, insert, run, sql, update } from '#server/core/database.ts';
import { notFound } from '#server/core/refusal.ts';
import type { ListeningBegun } from '#shared/records/listening.ts';
import { listenSettings } from '#shared/vocabulary/listening.ts';
import type { Place } from './places.ts';
import { type Listening, listeningWhere, placeOf } from './presence.ts';

export type Session = {
  id: number;
  meetingId: string;
  startedAt: string;
  endedAt: string | null;
  seenAt: string | null;
};

/** More pieces than one device sends. Theirs wait beside each other on a device that lost its page. */
const PIECES_EACH = 1_000_000;

let beats = new Map<string, number>();
let begun = nowInMs();

/** The server starts. */
export function beginBeats(): void {
  beats = new Map();
  begun = nowInMs();
}

export const noteBeat = (session: string): void => void beats.set(session, nowInMs());

/** Often enough for a transcript to tell from when on something may be missing. */
const SEEN_EACH_MS = 5000;

/** Part of a write: a page of this server listens, and ends when the server does. */
export const noteSeen = (session: string): number =>
  run(
    sql`update listeningSessions set seenAt = ${now()}
        where session = ${session} and (seenAt is null or seenAt < ${fromNow(-SEEN_EACH_MS)})`,
  );

/** When whoever listened was last there. */
export function lastHeardOf({ id, announcedAt }: Listening): string {
  const latest = latestAt(id);
  const { soundAt, resumedAt } = get<Record<'soundAt' | 'resumedAt', string | null>>(
    sql`select (select max(toAt) from meetingPieces where meetingId = ${id}) as soundAt,
               (select max(toAt) from meetingPauses where meetingId = ${id}) as resumedAt`,
  ) ?? { soundAt: null, resumedAt: null };
  const times = [announcedAt, latest?.startedAt, latest?.seenAt, soundAt, resumedAt];
  return (
    times
      .map((time) => time ?? '')
      .toSorted()
      .at(-1) ?? ''
  );
}

/** When the latest device was last there, where it is gone and never said so. One beat may be lost. */
export function brokeDownAt(sibbo: Listening): string | undefined {
  const latest = latestAt(sibbo.id);
  if (!latest || latest.endedAt !== null) return undefined;
  const beatAt = beats.get(latest.session) ?? begun;
  if (beatAt > nowInMs() - 2 * listenSettings.beatMs) return undefined;
  const [last] = [new Date(beatAt).toISOString(), lastHeardOf(sibbo)].toSorted().toReversed();
  return last;
}

/** Part of a write. */
export function beginSession({ id: meetingId }: Listening): Pick<ListeningBegun, 'session' | 'nextSeq'> {
  const session = randomUUID();
  const { count } = get<{ count: number }>(
    sql`select count(*) as count from listeningSessions where meetingId = ${meetingId}`,
  ) ?? { count: 0 };
  insert('listeningSessions', { meetingId, session, startedAt: now() });
  noteBeat(session);
  return { session, nextSeq: count * PIECES_EACH };
}

/** Part of a write: its device has stopped for good. */
export function endSession(session: string): void {
  update('listeningSessions', { endedAt: now() }, sql`session = ${session} and endedAt is null`);
  beats.delete(session);
}

/** With the meeting that it belongs to, which may be over. Only its host has it. */
export function ownSession({ id, member }: Place, session: string): { turn: Session; sibbo: Listening } {
  const turn = get<Session>(sql`select * from listeningSessions where session = ${session}`);
  const sibbo = turn && listeningWhere(sql`meetingId = ${turn.meetingId}`);
  const isTheirs = sibbo?.hostId === member.membershipId && placeOf(sibbo).id === id;
  if (turn && sibbo && isTheirs) return { turn, sibbo };
  throw notFound('Sibbo is not here any more.');
}

/** The one that counts at a moment; by default now. */
const latestAt = (meetingId: string, moment = now()) =>
  get<Session & { session: string }>(
    sql`select * from listeningSessions where meetingId = ${meetingId} and startedAt <= ${moment}
        order by id desc limit 1`,
  );

export const countsAt = ({ id, meetingId }: Session, moment: string): boolean =>
  latestAt(meetingId, moment)?.id === id;

/** Whether another device has taken over, and whether it is gone again. */
export function standingOf({ id, meetingId }: Session): 'latest' | 'elsewhere' | 'again' {
  const latest = latestAt(meetingId);
  if (!latest || latest.id === id) return 'latest';
  const isThere = latest.endedAt === null && (beats.get(latest.session) ?? begun) > nowInMs() - LOST_MS;
  return isThere ? 'elsewhere' : 'again';
}

const LOST_MS = listenSettings.lostMs;
