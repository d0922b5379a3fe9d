/** What people promised in meetings. It counts once the summary is approved, and shows to whoever can read that. */
import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { all, get, insert, type Sql, sql, type TableChanges, update } from '#server/core/database.ts';
import { dayAt } from '#server/core/days.ts';
import { emit } from '#server/core/live-events.ts';
import { recordOf } from '#server/core/records.ts';
import { readableMessages } from '#server/domains/chat/public/access.ts';
import { membersCalled } from '#server/domains/people/public/members.ts';
import { timezoneOf, todayOf } from '#server/domains/settings/public/vavado-settings.ts';
import { visibleTicket } from '#server/domains/tickets/public/access.ts';
import type { PromiseChange } from '#shared/rules/meetings.ts';
import type { LookupArgs, LookupData } from '#shared/rules/sibbo-lookups.ts';
import { type MeetingRow, summaryOf } from '../meetings.ts';

/**
 * A promise goes with its meeting or organization, but outlives the person and the ticket: those
 * columns turn null, and `owner` still holds the name as it was told. With both `keptAt` and
 * `droppedAt` null, it is open.
 */
export const promiseTables: TableChanges = {
  'what people promised in meetings': `
  create table meetingPromises (
    id text primary key,
    organizationId text not null references organizations on delete cascade,
    meetingId text not null references meetings on delete cascade,
    personId text references memberships on delete set null,      -- null: somebody else, or nobody knows who
    owner text,
    text text not null,
    dueOn text,
    ticketId text references tickets (id) on delete set null,
    keptAt text,
    droppedAt text
  ) strict, without rowid;
  create index promisesOfMeeting on meetingPromises (meetingId);
  create index promisesOfPerson on meetingPromises (personId);`,
};

/** Part of the write in which a summary is approved. */
export function keepPromises({ id: meetingId, organizationId, hostId }: MeetingRow): void {
  const promises = summaryOf(meetingId)?.promises ?? [];
  // Looks up all names in one call; promises without an owner add none.
  const people = membersCalled(
    organizationId,
    promises.flatMap(({ owner }) => owner ?? []),
  );
  for (const { owner, text, due } of promises) {
    // The lookup below relies on names in lower case without spaces around them.
    const known = owner?.trim().toLowerCase() ?? '';
    // " You " becomes "you" and means the host, whatever names the team has. A name that is not
    // found leaves the promise without a person: it then shows under "anyone", but in nobody's own
    // list.
    const personId = known === 'you' ? hostId : people.get(known);
    insert('meetingPromises', {
      id: randomUUID(),
      organizationId,
      meetingId,
      personId,
      owner,
      text,
      dueOn: due,
    });
  }
}

/** A condition on the table `meetings`: the person's own, and those whose summary was posted where they read it, and still stands there. */
export const sharedMeetings = (member: Member): Sql =>
  sql`meetings.organizationId = ${member.organizationId} and (meetings.hostId = ${member.membershipId}
      or exists (select 1 from messages where messages.id = postedMessageId and messages.deletedAt is null
        and ${readableMessages(member)}))`;

type FoundPromise = LookupData<'promises.open'>['promises'][number];
/**
 * `at` and `keptAt` are read only to work out the day and the state; `promisesFor` leaves them out
 * of its results.
 */
type Row = Pick<FoundPromise, 'id' | 'meetingId' | 'text' | 'owner' | 'dueOn'> & {
  at: string;
  keptAt: string | null;
};

const MOST = 200;

/**
 * Only `who` has to be given. "all" adds the kept promises, but not the dropped ones.
 */
type Wanted = Pick<LookupArgs<'promises.open'>, 'who'> &
  Partial<LookupArgs<'promises.open'>> & { state?: 'open' | 'all' };

export function promisesFor(
  member: Member,
  { who, state = 'open', clientId = null, limit = MOST }: Wanted,
  which: Sql = sql`true`,
): FoundPromise[] {
  // `clients` is a JSON list, opened here into one row for each mention. Using `exists` keeps a
  // promise from coming up twice when the client was mentioned twice.
  const ofClient = sql`exists (select 1 from meetingSummaries, json_each(clients)
      where meetingSummaries.meetingId = meetings.id and value ->> 'clientId' = ${clientId})`;
  // Each filter that is not wanted turns true as a whole, so one query serves all cases. `which`
  // can only narrow what `sharedMeetings` allows, never widen it. Promises with a day come first,
  // the earliest on top; `dueOn is null` puts those without one last. Within the same day, and
  // among those without one, the newest meeting leads.
  const rows = all<Row>(
    sql`select meetingPromises.id, meetingId, text, owner, dueOn, keptAt, coalesce(announcedAt, createdAt) as at
        from meetingPromises join meetings on meetings.id = meetingId
        where ${sharedMeetings(member)} and droppedAt is null and ${which}
          and (${who === 'anyone'} or personId = ${member.membershipId})
          and (${state === 'all'} or keptAt is null) and (${clientId === null} or ${ofClient})
        order by dueOn is null, dueOn, at desc limit ${limit}`,
  );
  const [zone, today] = [timezoneOf(member.organizationId), todayOf(member.organizationId)];
  // Kept wins over late: what was kept after its day is not late any more. A promise that is due
  // today is still open and turns late the day after, by the organization's own calendar.
  return rows.map(({ at, keptAt, ...promise }) => ({
    ...promise,
    on: dayAt(Date.parse(at), zone),
    state: keptAt ? 'kept' : promise.dueOn !== null && promise.dueOn < today ? 'late' : 'open',
    client: null,
  }));
}

/** Whoever promised it may change it, and the meeting's host. */
export const ownPromise = recordOf<{ meetingId: string; personId: string | null }>(
  sql`meetingPromises`,
  (member) => sql`exists (select 1 from meetings where meetings.id = meetingId and ${sharedMeetings(member)}
      and (meetings.hostId = ${member.membershipId} or personId = ${member.membershipId}))`,
  'This promise is not here any more.',
);

/** Part of a write. */
export function changePromise(
  member: Member,
  { id, meetingId, personId }: ReturnType<typeof ownPromise>,
  { kept, dropped, ticketId }: PromiseChange,
): FoundPromise | null {
  // The result is not used: the call is there to check the ticket for this member before it is
  // linked. Taking a ticket off, with null, needs no such check.
  if (ticketId) visibleTicket(ticketId, member);
  // Tells three cases apart: true gives the time, false gives null and so opens the promise again,
  // and what was not mentioned stays undefined.
  const since = (isSo: boolean | undefined) => (isSo === undefined ? undefined : isSo ? now() : null);
  update('meetingPromises', { keptAt: since(kept), droppedAt: since(dropped), ticketId }, sql`id = ${id}`);
  // The host and whoever promised are told. If they are the same person, the set keeps one of
  // them, and a promise without a person reaches the host alone.
  const host = get<{ hostId: string }>(sql`select hostId from meetings where id = ${meetingId}`);
  emit(
    { membershipIds: [...new Set([host?.hostId, personId].flatMap((one) => one ?? []))] },
    { type: 'sibbo' },
  );
  // Read back through the same query, so the answer has the same form as in the lists. "all" is
  // needed to find a promise that was just kept; one that was just dropped is not found, which
  // gives null.
  return promisesFor(member, { who: 'anyone', state: 'all' }, sql`meetingPromises.id = ${id}`)[0] ?? null;
}
