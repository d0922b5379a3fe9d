/** How a meeting begins, pauses and ends. Whatever its host presses counts for when they pressed it. */
import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { now, nowInMs } from '#server/core/clock.ts';
import { all, get, insert, run, sql, update, write } from '#server/core/database.ts';
import { dueJob, schedule } from '#server/core/jobs.ts';
import { Refusal } from '#server/core/refusal.ts';
import { readableConversation } from '#server/domains/chat/public/access.ts';
import { needQimo } from '#server/domains/qimo/public/access.ts';
import { timezoneOf } from '#server/domains/settings/public/vavado-settings.ts';
import { isWrittenDown } from '#server/domains/voice/public/sound.ts';
import type { ChangedMeeting, SibboMeeting, SummaryPlace } from '#shared/records/meetings.ts';
import type { Pressed } from '#shared/rules/meetings.ts';
import { type MeetingEnd, type MeetingVia, meetingAnnouncementText } from '#shared/vocabulary/meetings.ts';
import { comingEnd, LONGEST_MS, lastSoundAt, SILENCE_MS } from './coming-end.ts';
import { countedSeconds, type MeetingRow, meetingFor, rowOf, tellOfMeeting } from './meetings.ts';
import { countMinutes, needMinutes, startCheckFor } from './minutes.ts';
import { tellOfMinutes } from './news.ts';
import { LATE_MS, momentAgo, type Pause, type Span } from './recorded-time.ts';
import { writeDownSoon } from './waking.ts';

const hasEnded = () => new Refusal(409, 'conflict', 'This meeting has ended.');

type NewMeeting = {
  place: SummaryPlace | null;
  /** The same one begins one meeting, however often it comes. */
  clientKey?: string;
  source?: SibboMeeting['source'];
  announcement?: string;
};

/** Before somebody has Sibbo take notes. */
export async function needNoteTaker(member: Member): Promise<void> {
  needQimo(member);
  if (await isWrittenDown()) return;
  throw new Refusal(409, 'unavailable', 'Nobody can write meetings down on this server.');
}

export async function startMeeting(
  member: Member,
  { place, clientKey }: Pick<NewMeeting, 'place'> & { clientKey: string },
): Promise<ChangedMeeting> {
  await needNoteTaker(member);
  return write(() => {
    const same = get<{ id: string }>(
      sql`select id from meetings where hostId = ${member.membershipId} and clientKey = ${clientKey}`,
    );
    return { meeting: meetingFor(same?.id ?? beginMeeting(member, { place, clientKey })) };
  });
}

/** Part of a write. Answers its id. */
export function beginMeeting(
  member: Member,
  { place, clientKey, source = 'in_person', announcement = meetingAnnouncementText }: NewMeeting,
): string {
  const { organizationId, membershipId: hostId } = member;
  needMinutes(organizationId);
  if (place) readableConversation(place.id, member);
  const id = randomUUID();
  const startCheck = startCheckFor(organizationId);
  insert('meetings', {
    id,
    organizationId,
    hostId,
    clientKey,
    placeKind: place?.kind,
    placeId: place?.id,
    source,
    announcement,
    createdAt: now(),
    timeZone: timezoneOf(organizationId),
    startCheck: startCheck && JSON.stringify(startCheck),
  });
  return id;
}

/** Everybody in the room has heard it: from now on what is recorded counts. */
export function announce({ id }: MeetingRow): ChangedMeeting {
  return write(() => {
    const meeting = rowOf(id);
    if (meeting.endedAt) throw hasEnded();
    if (!meeting.announcedAt) {
      const at = now();
      update('meetings', { announcedAt: at, goingOnAt: at }, sql`id = ${id}`);
      mind(id);
    }
    return changed(meeting);
  });
}

/** Part of a write. */
const changed = (meeting: MeetingRow): ChangedMeeting => {
  tellOfMeeting(meeting);
  // Nothing follows the last piece now, so the rest of it can be written down.
  writeDownSoon(meeting.id);
  return { meeting: meetingFor(meeting.id) };
};

/** `on`: the device on which it was pressed, where that records the meeting. `byItself`: that device stopped, and nobody pressed anything. */
type Who = { by: string; via: MeetingVia; on?: string | undefined; byItself?: boolean | undefined };

/**
 * Part of a write. Of two pauses at once the one that began earlier counts, and what began before somebody went on is over: it was told
 * late, or twice. Pauses after that stay as they are.
 */
export function pauseAt(meeting: MeetingRow, moment: number, { by, via, on, byItself = false }: Who): void {
  const { id, announcedAt, endedAt } = meeting;
  if (!announcedAt || endedAt) return;
  const from = new Date(Math.max(moment, Date.parse(announcedAt))).toISOString();
  const same = get<{ rowKey: number; fromAt: string }>(
    sql`select rowKey, fromAt from meetingPauses
        where meetingId = ${id} and (toAt is null or toAt > ${from} or fromAt = ${from}) order by toAt is null, toAt`,
  );
  const pause = { fromAt: from, pausedVia: via, pausedOn: on ?? null, byItself };
  if (!same) insert('meetingPauses', { meetingId: id, pausedById: by, ...pause });
  else if (from < same.fromAt) update('meetingPauses', pause, sql`rowKey = ${same.rowKey}`);
  tellOfMeeting(meeting);
}

export const pauseMeeting = (
  { id, hostId }: MeetingRow,
  { ago, device, byItself }: Pressed,
): ChangedMeeting =>
  write(() => {
    const meeting = rowOf(id);
    const moment = momentAgo(nowInMs(), ago);
    if (!byItself || !goesOnElsewhere(id, moment, device))
      pauseAt(meeting, moment, { by: hostId, via: 'button', on: device, byItself });
    return changed(meeting);
  });

/** A piece takes ten seconds, and then a moment to get here. */
const LATEST_PIECE_MS = 15_000;

/** Where two devices record a meeting, one of them may leave. */
const goesOnElsewhere = (meetingId: string, moment: number, device: string | undefined): boolean =>
  get(
    sql`select 1 from meetingPieces where meetingId = ${meetingId} and device is not ${device ?? null}
        and toAt > ${new Date(moment - LATEST_PIECE_MS).toISOString()}`,
  ) !== undefined;

/** Part of a write: this device has recorded something, so a pause that nobody pressed begins after that. */
export function goOnInPauses(
  meetingId: string,
  span: Span,
  { device, isGoingOn }: { device: string | null; isGoingOn: boolean },
): void {
  const [from, to] = [new Date(span.from).toISOString(), new Date(span.to).toISOString()];
  const inMeeting = sql`meetingId = ${meetingId} and byItself and pausedOn is not ${device}`;
  run(
    sql`update meetingPauses set fromAt = min(${to}, coalesce(toAt, ${to}))
        where ${inMeeting} and fromAt < ${to} and coalesce(toAt, ${to}) > ${from}`,
  );
  run(
    sql`delete from meetingPauses where ${inMeeting} and (toAt <= fromAt or (toAt is null and ${isGoingOn}))`,
  );
}

export const resumeMeeting = ({ id, hostId }: MeetingRow, { ago }: Pressed): ChangedMeeting =>
  write(() => {
    const meeting = rowOf(id);
    const to = new Date(momentAgo(nowInMs(), ago)).toISOString();
    // Without a line it may have been pressed long before the end, and what was recorded since then counts.
    if (meeting.endedAt && to >= meeting.endedAt) throw hasEnded();
    run(
      sql`update meetingPauses set toAt = max(fromAt, ${to}), resumedById = ${hostId}, resumedVia = 'button'
          where meetingId = ${id} and toAt is null`,
    );
    update('meetings', { goingOnAt: now() }, sql`id = ${id}`);
    return changed(meeting);
  });

export const endMeeting = ({ id }: MeetingRow, { ago, device }: Pressed): ChangedMeeting =>
  write(() => {
    const meeting = rowOf(id);
    if (!meeting.endedAt) endAt(meeting, momentAgo(nowInMs(), ago), 'host', device);
    return changed(meeting);
  });

/** Part of a write. */
export function endAt(
  meeting: MeetingRow,
  moment: number,
  endedBy: MeetingEnd,
  endedOn: string | null = null,
): void {
  const { id, announcedAt, createdAt } = meeting;
  const endedAt = new Date(Math.max(moment, Date.parse(announcedAt ?? createdAt))).toISOString();
  update('meetings', { endedAt, endedBy, endedOn }, sql`id = ${id}`);
  countSound(id);
  writeDownSoon(id);
  tellOfMeeting(meeting);
}

/**
 * Part of a write: a meeting that has ended, or of which more sound has come since, has a summary to come, unless nothing was
 * recorded or its host has changed or approved the one that there is.
 */
export function countSound(meetingId: string): void {
  const meeting = rowOf(meetingId);
  if (!meeting.endedAt) return;
  const { seconds = 0 } =
    get<{ seconds: number }>(
      sql`select ${countedSeconds} as seconds from meetingPieces where meetingId = ${meetingId} and state <> 'dropped'`,
    ) ?? {};
  if (seconds === 0) return;
  countMinutes(meeting, seconds);
  tellOfMinutes(meeting);
  const isTheHosts = get(
    sql`select 1 from meetingSummaries where meetingId = ${meetingId} and (editedByHost or status = 'approved')`,
  );
  if (!isTheHosts) update('meetings', { summaryStatus: 'pending' }, sql`id = ${meetingId}`);
}

/** A recorder sends a piece every ten seconds. */
const STILL_THERE_MS = 60_000;

/** Part of a write: words came from a time at which the meeting seemed to be over. */
export function hearLate(meeting: MeetingRow, heardAt: string): void {
  const { id, endedAt, endedBy, goingOnAt } = meeting;
  if (!endedAt || endedBy !== 'silence' || heardAt <= endedAt) return;
  if (Date.parse(goingOnAt ?? '') > nowInMs() - STILL_THERE_MS) goOn(meeting);
  else update('meetings', { endedAt: heardAt }, sql`id = ${id}`);
  tellOfMeeting(meeting);
}

/**
 * Part of a write: sound comes from a recorder that has gone on all the time. Where nothing had come since the end, the line was gone,
 * not the people.
 */
export function goOnAfterSilence(meeting: MeetingRow): void {
  const { endedAt, endedBy, pieceAt } = meeting;
  if (!endedAt || endedBy !== 'silence') return;
  const heardSince = Date.parse(pieceAt ?? endedAt) - Date.parse(endedAt);
  if (heardSince < SILENCE_MS / 2) goOn(meeting);
}

function goOn({ id }: MeetingRow): void {
  const summaryStatus = get(sql`select 1 from meetingSummaries where meetingId = ${id}`) ? undefined : 'none';
  update('meetings', { endedAt: null, endedBy: null, summaryStatus }, sql`id = ${id}`);
  // What came late was said before now.
  update('meetings', { heardAt: now() }, sql`id = ${id}`);
  mind(id);
}

type Kept = Record<'toAt' | 'pausedOn' | 'noticedAt', string | null> & {
  fromAt: string;
  pausedVia: MeetingVia;
};

/** `device`: of which there is sound. */
export const pausesOf = (meetingId: string, device: string | null = null): Pause[] =>
  all<Kept>(sql`select * from meetingPauses where meetingId = ${meetingId} order by fromAt`).map(
    ({ fromAt, toAt, pausedVia, pausedOn, noticedAt }) => ({
      from: Date.parse(noticedAt ?? fromAt),
      to: toAt === null ? null : Date.parse(toAt),
      late: pausedVia === 'voice' ? LATE_MS.spoken : latenessOf(pausedOn, device),
    }),
  );

/** `pressedOn`: where somebody paused the meeting, or ended it. */
export const latenessOf = (pressedOn: string | null, device: string | null): number =>
  pressedOn !== null && pressedOn === device ? LATE_MS.own : LATE_MS.pressed;

/** Looks whether a meeting is over that nobody has ended. One at a time waits for each meeting. */
const endByItself = dueJob('end-meeting-by-itself', ({ meetingId }: { meetingId: string }) => {
  const row = get<MeetingRow>(sql`select * from meetings where id = ${meetingId}`);
  if (!row || row.endedAt) return;
  const end = whenItEnds(row);
  if (Date.parse(end.at) > nowInMs()) mind(meetingId);
  // The quiet time is not counted.
  else if (end.reason === 'silence') endAt(row, end.lastSound, 'silence');
  else endAt(row, Date.parse(row.announcedAt ?? '') + LONGEST_MS, 'max_length');
});

/** Somebody may go on after a pause, so it looks again at the latest after this time. */
const LOOKS_EACH_MS = 15 * 60_000;

/** Part of a write. */
function mind(meetingId: string): void {
  const end = Date.parse(whenItEnds(rowOf(meetingId)).at);
  const at = Math.min(end, nowInMs() + LOOKS_EACH_MS);
  schedule(endByItself, new Date(at).toISOString(), { meetingId });
}

function whenItEnds(row: MeetingRow): { at: string; reason: 'silence' | 'max_length'; lastSound: number } {
  const pauses = all<{ to: string | null }>(
    sql`select toAt as "to" from meetingPauses where meetingId = ${row.id}`,
  );
  const waiting = get<{ waitingTo: string | null }>(
    sql`select max(toAt) as waitingTo from meetingPieces where meetingId = ${row.id} and state = 'waiting'`,
  );
  const known = { pauses, waitingTo: waiting?.waitingTo ?? null };
  const end = comingEnd(row, known);
  if (!end) throw new Error(`The meeting ${row.id} is not going on.`);
  return { ...end, lastSound: lastSoundAt(row, known) };
}

/** Part of a write. Where it was posted it stays: its tasks follow it there. */
export function changePlace(member: Member, { id }: MeetingRow, place: SummaryPlace | null): void {
  if (place) readableConversation(place.id, member);
  update(
    'meetings',
    { placeKind: place?.kind ?? null, placeId: place?.id ?? null },
    sql`id = ${id} and postedAt is null`,
  );
}
