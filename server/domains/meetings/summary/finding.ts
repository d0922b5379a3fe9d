/** Finds what was said and written in meetings: all of the person's own, and of others the summaries that were posted for them. */
import type { Member } from '#server/core/accounts.ts';
import { all, anyOf, sql } from '#server/core/database.ts';
import { clockTimeAt, dayAt, daysAfter, startOfDay } from '#server/core/days.ts';
import { nameOfConversation } from '#server/domains/chat/public/conversation.ts';
import type { FoundMeeting, SibboDay } from '#shared/records/sibbo.ts';
import type { LookupArgs, LookupData } from '#shared/rules/sibbo-lookups.ts';
import { sharedMeetings } from './promises.ts';

/**
 * Taken from the lookup's own result type, so a change to its shape shows up here as a type error.
 */
type Hit = LookupData<'meetings.search'>['hits'][number];
type Row = Pick<Hit, 'meetingId' | 'part' | 'seq' | 'who' | 'text'> & {
  at: string | null;
  heldAt: string;
  /** How many of the words are there. */
  score: number;
};

/** People look for what was said lately. */
const MOST_MEETINGS = 100;
/**
 * Words after the eighth are ignored, which bounds the counting done for each text.
 */
const MOST_WORDS = 8;
const LONGEST = { text: 600, who: 80 };

export function searchMeetings(
  member: Member,
  { words, from, to, limit }: LookupArgs<'meetings.search'>,
  zone: string,
): LookupData<'meetings.search'> {
  // A day begins at midnight in the person's zone, and is turned into UTC to compare with the
  // stored times as text.
  const startOf = (day: string) => new Date(startOfDay(day, zone)).toISOString();
  // Only runs of two or more letters or digits count, so 'Van 2' searches for 'van' alone. If
  // nothing is left, every score is 0 and there are no hits.
  const sought = words.toLowerCase().match(/[\p{L}\p{N}]{2,}/gu) ?? [];
  const list = JSON.stringify(sought.slice(0, MOST_WORDS));
  const isMine = sql`hostId = ${member.membershipId}`;
  // The hundred newest meetings in the range are taken first, then their texts are scored by how
  // many sought words they contain, also inside longer words. Lines and notes come only from
  // meetings the member hosted; from others only approved summaries count. `json_tree` makes each
  // text in a body a row of its own, without the owners. `to` is included, since the limit is the
  // start of the day after it. Without dates the bounds are '' and '9', and times starting with 2
  // sort between them.
  const rows = all<Row>(
    sql`with held as (
          select id, hostId, coalesce(announcedAt, createdAt) as heldAt from meetings
          where ${sharedMeetings(member)} and coalesce(announcedAt, createdAt) >= ${from ? startOf(from) : ''}
            and coalesce(announcedAt, createdAt) < ${to ? startOf(daysAfter(to, 1)) : '9'}
          order by createdAt desc limit ${MOST_MEETINGS}
        ), told as (
          select held.id as meetingId, heldAt, 'line' as part, seq, at, coalesce(displayName, label) as who, text
            from held join meetingLines on meetingId = held.id
              left join memberships on memberships.id = personId left join users on users.id = userId
            where ${isMine}
          union all
          select held.id, heldAt, 'note', lineSeq, at, null, text
            from held join meetingNotes on meetingId = held.id where ${isMine}
          union all
          select held.id, heldAt, 'summary', null, null, null, atom
            from held join meetingSummaries on meetingId = held.id, json_tree(body)
            where type = 'text' and key is not 'owner' and (${isMine} or status = 'approved')
        )
        select *, (select count(*) from json_each(${list}) where instr(lower(text), value) > 0) as score
        from told where score > 0 order by score desc, part = 'summary' desc, heldAt desc, seq limit ${limit}`,
  );
  // What only shares a "the" with the question is no answer to it.
  const best = rows[0]?.score ?? 0;
  // A hit needs more than half of the best score: with a best of 4 it takes 3, with a best of 2 it
  // takes both words. The rows are sorted by score, so the first one holds the best.
  const fitting = rows.filter(({ score }) => score * 2 > best);
  return {
    hits: fitting.map(({ meetingId, part, seq, who, text, at, heldAt }) => {
      // The day is worked out in the person's zone, so a meeting late in the evening in UTC may
      // carry the next date.
      const on = dayAt(Date.parse(heldAt), zone);
      return {
        meetingId,
        title: `Meeting on ${on}`,
        on,
        part,
        seq,
        minute: at && clockTimeAt(Date.parse(at), zone).slice(11),
        who: who && who.slice(0, LONGEST.who).toWellFormed(),
        text: text.slice(0, LONGEST.text).toWellFormed(),
      };
    }),
  };
}

/** Each meeting once, with the words that fit best. */
export function foundMeetings(member: Member, hits: LookupData<'meetings.search'>['hits']): FoundMeeting[] {
  // A later entry replaces an earlier one in a Map. Turned round, the first hit of each meeting is
  // set last and stays.
  const best = new Map(hits.toReversed().map((hit) => [hit.meetingId, hit]));
  // Access is checked again here, because the hits come from the caller. The place is given only
  // once the summary was posted.
  const rows = all<{ id: string; hostId: string; placeId: string | null; clients: string | null }>(
    sql`select meetings.id, hostId, iif(postedAt is null, null, placeId) as placeId, clients
        from meetings left join meetingSummaries on meetingId = meetings.id
        where meetings.id in ${anyOf([...best.keys()])} and ${sharedMeetings(member)}`,
  );
  // The query returns rows in no set order, so the order of the hits is kept apart. A Set keeps
  // the first appearance of each id.
  const order = [...new Set(hits.map(({ meetingId }) => meetingId))];
  return order.flatMap((id): FoundMeeting[] => {
    const [row, hit] = [rows.find((one) => one.id === id), best.get(id)];
    // A meeting that the query did not return, for instance because it is not shared with this
    // member, is left out without an error.
    if (!row || !hit) return [];
    // A meeting without a summary has null here because of the left join, and counts as having no
    // clients.
    const clients = JSON.parse(row.clients ?? '[]') as { name: string }[];
    return [
      {
        meetingId: id,
        on: hit.on,
        text: hit.text,
        place: row.placeId && (nameOfConversation(member, row.placeId) || null),
        clients: clients.map(({ name }) => name),
        mine: row.hostId === member.membershipId,
      },
    ];
  });
}

/** For "Your day", the oldest first. */
export const waitingSummaries = ({ membershipId }: Member): SibboDay['meetings'] =>
  all<{ meetingId: string; at: string; clients: string }>(
    sql`select meetings.id as meetingId, coalesce(announcedAt, meetings.createdAt) as at, clients
        from meetings join meetingSummaries on meetingId = meetings.id
        where hostId = ${membershipId} and summaryStatus = 'draft' and not sample and not hiddenFromDay
        order by endedAt limit 5`,
  ).map(({ clients, ...meeting }) => ({
    ...meeting,
    clients: (JSON.parse(clients) as { name: string }[]).map(({ name }) => name),
  }));
