/** What an Owner takes along of their own meetings. Those of others are nobody else's to read, here too; what was posted is in team chat. */
import type { Member } from '#server/core/accounts.ts';
import { type Sql, sql } from '#server/core/database.ts';
import { memberName } from '#server/domains/people/public/members.ts';

/**
 * Meetings that were never announced stay out, with all that hangs on them. `organizationId`
 * carries its table's name because `meetingPromises` has such a column too, and the bare name
 * would be ambiguous in that join.
 */
const own = ({ membershipId, organizationId }: Member): Sql =>
  sql`hostId = ${membershipId} and meetings.organizationId = ${organizationId} and announcedAt is not null`;

/**
 * Tables without a host of their own are joined to `meetings`, so that `own` can limit them; a new
 * export needs the same join. Lists in a summary become one cell with a line for each entry: a
 * next step of Ann's with the text "Call Bob" reads "Ann: Call Bob", one without an owner just
 * "Call Bob", and an empty list gives null.
 */
export const meetingExports: Readonly<Record<string, (reader: Member) => Sql>> = {
  Meetings: (reader) =>
    sql`select id, source, announcedAt as startedAt, endedAt, billedMinutes as minutes, summaryStatus as summary, postedAt
        from meetings where ${own(reader)} order by announcedAt`,
  'Lines of meetings': (reader) =>
    sql`select meetingId as meeting, at, coalesce(${memberName(sql`personId`)}, label) as who, text
        from meetingLines join meetings on meetings.id = meetingId where ${own(reader)} order by meetingId, at, seq`,
  'Notes of meetings': (reader) =>
    sql`select meetingId as meeting, at, label, text
        from meetingNotes join meetings on meetings.id = meetingId where ${own(reader)} order by meetingId, n`,
  'Summaries of meetings': (reader) =>
    sql`select meetingId as meeting, status, body ->> 'overview' as overview,
          (select group_concat(value, char(10)) from json_each(body, '$.decisions')) as decisions,
          (select group_concat(iif(value ->> 'owner' is null, '', (value ->> 'owner') || ': ') || (value ->> 'text'), char(10))
            from json_each(body, '$.nextSteps')) as nextSteps,
          (select group_concat(value, char(10)) from json_each(body, '$.openQuestions')) as openQuestions, approvedAt
        from meetingSummaries join meetings on meetings.id = meetingId where ${own(reader)} order by announcedAt`,
  'Promises from meetings': (reader) =>
    sql`select meetingPromises.id, meetingId as meeting, owner, text, dueOn, keptAt, droppedAt
        from meetingPromises join meetings on meetings.id = meetingId where ${own(reader)} order by announcedAt`,
};
