/** Meetings as they stand in the database, and as their host gets them. */
import type { Account, Member } from '#server/core/accounts.ts';
import { all, get, type Sql, sql } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { recordOf } from '#server/core/records.ts';
import { notFound } from '#server/core/refusal.ts';
import { nameOfConversation } from '#server/domains/chat/public/conversation.ts';
import type {
  LiveNotes,
  MeetingListRow,
  MeetingLive,
  MeetingSummary,
  SibboMeeting,
  SummaryPlace,
} from '#shared/records/meetings.ts';
import type { MeetingEnd, PieceCommand, SummaryState } from '#shared/vocabulary/meetings.ts';
import { comingEnd } from './coming-end.ts';

/**
 * A row as SQLite gives it: times are text, and so is the JSON in `startCheck`, which
 * `meetingFrom` parses.
 */
export type MeetingRow = {
  id: string;
  organizationId: string;
  hostId: string;
  source: SibboMeeting['source'];
  /**
   * A place needs both its kind and its id; `placeFor` takes either one missing as no place.
   */
  placeKind: SummaryPlace['kind'] | null;
  placeId: string | null;
  announcement: string;
  /**
   * Null until the announcement. Until then no audio is accepted, and `meetingsOf` leaves the
   * meeting out.
   */
  announcedAt: string | null;
  createdAt: string;
  endedAt: string | null;
  endedBy: MeetingEnd | null;
  endedOn: string | null;
  heardAt: string | null;
  pieceAt: string | null;
  goingOnAt: string | null;
  timeZone: string | null;
  startCheck: string | null;
  /**
   * Null until `countMinutes` writes it, which also turns `minutesRecord` from 'none' to 'local'.
   */
  billedMinutes: number | null;
  summaryStatus: SummaryState;
  audioDeletedAt: string | null;
  transcriptDeletedAt: string | null;
  postedAt: string | null;
  hiddenFromDay: number;
  toldCommand: PieceCommand | null;
};

/** Only its host reads a meeting. Others find what was posted where they read. */
export const ownMeeting = recordOf<MeetingRow>(
  sql`meetings`,
  ({ membershipId }) => sql`hostId = ${membershipId}`,
  'This meeting is not here any more.',
);

/** The same for the person, whichever organization they work in now. */
export function meetingOfPerson(id: string, { userId }: Pick<Account, 'userId'>): MeetingRow {
  // `hostId` names a membership, not a person, so the join finds the meeting through any
  // membership of this user. Selecting only `meetings.*` keeps the member's `id` from replacing
  // the meeting's.
  const row = get<MeetingRow>(
    sql`select meetings.* from meetings join members on members.id = hostId
        where meetings.id = ${id} and userId = ${userId}`,
  );
  // Somebody else's meeting and one that does not exist get the same answer.
  if (!row) throw notFound('This meeting is not here any more.');
  return row;
}

/**
 * Does not ask who wants it, so callers must have settled that the meeting may be read.
 */
export function rowOf(meetingId: string): MeetingRow {
  const row = get<MeetingRow>(sql`select * from meetings where id = ${meetingId}`);
  if (!row) throw notFound('This meeting is not here any more.');
  return row;
}

/**
 * The event carries only the id and goes to the host alone; whoever hears it has to read the
 * meeting again.
 */
export const tellOfMeeting = ({ id, hostId }: Pick<MeetingRow, 'id' | 'hostId'>): void =>
  emit({ membershipIds: [hostId] }, { type: 'meeting', meetingId: id });

/** What many meetings are listed with, read at once. */
type WholeRow = MeetingRow & {
  /**
   * JSON text, oldest pause first. Without pauses it is an empty array, never null, so it can be
   * parsed as it is.
   */
  pauses: string;
  seconds: number;
  /**
   * Null when no piece waits.
   */
  waitingTo: string | null;
  /**
   * Waiting pieces that have not failed yet; those that have are in `retrying`, so no piece is in
   * both.
   */
  pending: number;
  retrying: number;
  /**
   * Holds at most 100 pieces, however many have failed.
   */
  failedPieces: string;
  troubles: string;
};

/**
 * A null `nextTryAt` means that it was given up. With a time and a reason it waits, and with a
 * time but no reason it is simply being tried again.
 */
type Trouble = {
  kind: string;
  reason: SibboMeeting['processing']['failed'][number]['reason'];
  error: string;
  attempts: number;
  since: string;
  nextTryAt: string | null;
};

/** What several devices, or several people in a call, recorded at once counts once. */
export const countedSeconds = sql`total(max(0, seconds - doubleSeconds))`;

/**
 * Ties a subquery to the outer row, so it works only within a select from `meetings` under that
 * name.
 */
const ofThis = sql`meetingId = meetings.id`;
/**
 * Each part is a subquery of its own, because joining pauses and pieces together would multiply
 * the seconds. Dropped pieces do not count towards them. `byItself` goes through `json()` so that
 * it arrives as a boolean and not as the text 'true'. `which` may name the columns of `meetings`
 * directly.
 */
const wholeMeetings = (which: Sql): Sql => sql`
  select meetings.*,
    (select json_group_array(json_object('from', fromAt, 'to', toAt, 'pausedBy', pausedById, 'pausedVia', pausedVia,
        'resumedBy', resumedById, 'resumedVia', resumedVia, 'byItself', json(iif(byItself, 'true', 'false'))) order by fromAt)
      from meetingPauses where ${ofThis}) as pauses,
    (select ${countedSeconds} from meetingPieces where ${ofThis} and state <> 'dropped') as seconds,
    (select max(toAt) from meetingPieces where ${ofThis} and state = 'waiting') as waitingTo,
    (select count(*) from meetingPieces where ${ofThis} and state = 'waiting' and failures = 0) as pending,
    (select count(*) from meetingPieces where ${ofThis} and state = 'waiting' and failures > 0) as retrying,
    (select json_group_array(json_object('kind', 'transcript', 'audioSeq', seq, 'attempts', failures, 'error', error,
        'reason', reason, 'failedAt', failedAt) order by seq)
      from (select * from meetingPieces where ${ofThis} and state = 'failed' limit 100)) as failedPieces,
    (select json_group_array(json_object('kind', kind, 'reason', reason, 'error', error, 'attempts', attempts,
        'since', since, 'nextTryAt', nextTryAt))
      from meetingTroubles where ${ofThis}) as troubles
  from meetings where ${which}`;

function meetingFrom(row: WholeRow): SibboMeeting {
  const pauses = JSON.parse(row.pauses) as SibboMeeting['pauses'];
  const troubles = JSON.parse(row.troubles) as Trouble[];
  // A pause without an end is still going on.
  const isPaused = pauses.some(({ to }) => to === null);
  // Every trouble falls into one of three groups, and those being retried are what is left over.
  // Of three troubles, one given up and one waiting, 3 - 1 - 1 = 1 is being retried.
  const givenUp = troubles.filter(({ nextTryAt }) => nextTryAt === null);
  const waiting = troubles.filter(({ nextTryAt, reason }) => nextTryAt !== null && reason !== null);
  // An end outweighs an open pause, so a meeting that ended while paused is 'ended'. A pending
  // summary adds one to `pending`, unless a trouble is waiting: with no waiting pieces, `pending`
  // is 1 without such a trouble and 0 with one, which is then listed under `waiting` instead.
  return {
    id: row.id,
    source: row.source,
    state: row.endedAt ? 'ended' : isPaused ? 'paused' : 'live',
    host: row.hostId,
    announcement: { text: row.announcement, announcedAt: row.announcedAt },
    acceptingAudio: row.announcedAt !== null && row.endedAt === null && !isPaused,
    createdAt: row.createdAt,
    endedAt: row.endedAt,
    pauses,
    billableSeconds: Math.round(row.seconds),
    billedMinutes: row.billedMinutes,
    summaryStatus: row.summaryStatus,
    timeZone: row.timeZone,
    endedBy: row.endedBy,
    autoEnd: comingEnd(row, { pauses, waitingTo: row.waitingTo }),
    audioDeletedAt: row.audioDeletedAt,
    transcriptDeletedAt: row.transcriptDeletedAt,
    processing: {
      pending: row.pending + (row.summaryStatus === 'pending' && waiting.length === 0 ? 1 : 0),
      retrying: row.retrying + troubles.length - givenUp.length - waiting.length,
      waiting: waiting.map(({ kind, nextTryAt }) => ({
        kind,
        reason: 'halvo_qimo_spending_limit',
        nextTryAt: nextTryAt ?? '',
      })),
      failed: [
        ...(JSON.parse(row.failedPieces) as SibboMeeting['processing']['failed']),
        ...givenUp.map(({ kind, reason, error, attempts, since }) => ({
          kind,
          audioSeq: null,
          attempts,
          error,
          reason,
          failedAt: since,
        })),
      ],
    },
    startCheck: row.startCheck === null ? null : (JSON.parse(row.startCheck) as SibboMeeting['startCheck']),
    minutesRecord: row.billedMinutes === null ? 'none' : 'local',
  };
}

/**
 * Like `rowOf`, it leaves the question of who may read the meeting to its callers.
 */
export function meetingFor(meetingId: string): SibboMeeting {
  const row = get<WholeRow>(wholeMeetings(sql`id = ${meetingId}`));
  if (!row) throw notFound('This meeting is not here any more.');
  return meetingFrom(row);
}

/** The most that are listed; drafts that wait for the host are always among them. */
const MOST_LISTED = 200;

export function meetingsOf(member: Member): MeetingListRow[] {
  const mine = sql`hostId = ${member.membershipId} and announcedAt is not null`;
  // Used only as a set of ids, so its order decides which meetings are in, not how they are
  // listed.
  const latest = sql`select id from meetings where ${mine} order by createdAt desc limit ${MOST_LISTED}`;
  // Drafts come on top of the latest ones, so there can be more than the limit: with 250 announced
  // meetings of which only the oldest is a draft, 201 are listed. The outer select gives each
  // whole row the name by which its summary's clients are looked up.
  const rows = all<WholeRow & { clients: string | null }>(
    sql`select whole.*, (select clients from meetingSummaries where meetingId = whole.id) as clients
        from (${wholeMeetings(sql`${mine} and (summaryStatus = 'draft' or id in (${latest}))`)}) as whole
        order by createdAt desc`,
  );
  // `clients` is null where a meeting has no summary, and then counts as an empty list. Of each
  // client only the name is passed on.
  return rows.map((row) => ({
    meeting: meetingFrom(row),
    place: placeFor(member, row),
    posted: row.postedAt !== null,
    clients: (JSON.parse(row.clients ?? '[]') as { name: string }[]).map(({ name }) => ({ name })),
    heardFromAt: row.goingOnAt ?? row.pieceAt,
  }));
}

/**
 * Drops one leading `#` from the name, so '#sales' becomes 'sales'.
 */
function placeFor(member: Member, { placeKind: kind, placeId: id }: MeetingRow): MeetingLive['place'] {
  if (!kind || !id) return null;
  return { kind, id, title: nameOfConversation(member, id).replace(/^#/, '') };
}

export function liveFor(member: Member, meetingId: string): MeetingLive {
  // Throws for a missing meeting before anything else is read.
  const row = rowOf(meetingId);
  return {
    meeting: meetingFor(meetingId),
    summary: summaryOf(meetingId),
    notes: notesOf(row),
    place: placeFor(member, row),
    posted: row.postedAt !== null,
  };
}

/**
 * `body`, `numbers`, `promises` and `clients` are JSON text, which `summaryOf` parses.
 */
type SummaryRow = Record<
  'id' | 'body' | 'numbers' | 'promises' | 'clients' | 'engine' | 'createdAt',
  string
> & {
  status: MeetingSummary['status'];
  /**
   * 0 or 1, as is `editedByHost`, since SQLite has no booleans.
   */
  sample: number;
  editedByHost: number;
  revision: number;
  approvedAt: string | null;
};

/**
 * Null until there is a summary. One made from a sample is never `postable`.
 */
export function summaryOf(meetingId: string): MeetingSummary | null {
  const row = get<SummaryRow>(sql`select * from meetingSummaries where meetingId = ${meetingId}`);
  if (!row) return null;
  const { id, status, engine, revision, approvedAt, createdAt } = row;
  return {
    id,
    meetingId,
    status,
    body: JSON.parse(row.body) as MeetingSummary['body'],
    engine: { name: engine, sample: row.sample === 1 },
    editedByHost: row.editedByHost === 1,
    revision,
    approvedAt,
    postable: row.sample === 0,
    createdAt,
    numbers: JSON.parse(row.numbers) as MeetingSummary['numbers'],
    promises: JSON.parse(row.promises) as MeetingSummary['promises'],
    clients: JSON.parse(row.clients) as MeetingSummary['clients'],
  };
}

/** More of them than anybody reads are not sent with each look at the meeting. */
const MOST_NOTES = 500;

function notesOf({ id, endedAt, createdAt }: MeetingRow): LiveNotes | null {
  // The inner select takes the newest notes and the outer one puts them back in order: of notes 1
  // to 620, those from 121 to 620 are sent, lowest first. The left join keeps a note whose line is
  // not found, with a null `seq`.
  const notes = all<LiveNotes['items'][number] & { sample: number }>(
    sql`select * from (
          select notes.n, notes.label, notes.text, lines.pieceSeq as seq, notes.at, notes.sample
          from meetingNotes as notes left join meetingLines as lines on lines.meetingId = ${id} and lines.seq = lineSeq
          where notes.meetingId = ${id} order by notes.n desc limit ${MOST_NOTES})
        order by n`,
  );
  // No notes at all are null, not an empty list.
  if (notes.length === 0) return null;
  // A single sample note marks them all as a sample.
  const sample = notes.some((note) => note.sample === 1);
  // A note without a line counts as 0 for `upToSeq`, so pieces 3, null and 7 give 7. `createdAt`
  // is the time of the last note, and `items` leaves out the `sample` column.
  return {
    id,
    kind: endedAt ? 'final' : 'live',
    upToSeq: Math.max(0, ...notes.map(({ seq }) => seq ?? 0)),
    points: notes.map(({ text }) => text),
    engine: { name: sample ? 'sample notes' : 'Halvo Qimo', sample },
    createdAt: notes.at(-1)?.at ?? createdAt,
    items: notes.map(({ n, label, text, seq, at }) => ({ n, label, text, seq, at })),
  };
}
