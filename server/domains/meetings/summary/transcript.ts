/** All that was said, for the host. */
import type { Member } from '#server/core/accounts.ts';
import { all, sql } from '#server/core/database.ts';
import { memberName } from '#server/domains/people/public/members.ts';
import type { TranscriptView } from '#shared/records/meetings.ts';
import { MEETING_LIMITS as limits } from '#shared/vocabulary/meetings.ts';
import type { MeetingRow } from '../meetings.ts';
import { momentsOf } from './moments.ts';

/**
 * A row as SQLite gives it, so `sample` is the number 0 or 1. Deleting a membership empties
 * `personId`, and `label` still names the speaker then.
 */
type Line = {
  seq: number;
  text: string;
  at: string;
  label: string;
  personId: string | null;
  name: string | null;
  sample: number;
};

/**
 * A pause with `noticedAt` begins where the last sound kept before that moment ended: paused at
 * 10:00, a piece up to 10:02, noticed at 10:05 gives 10:02. Without `noticedAt` the inner query
 * finds nothing and `fromAt` stands.
 */
export function transcriptFor({ membershipId }: Member, meeting: MeetingRow): TranscriptView {
  const { id, transcriptDeletedAt: deletedAt } = meeting;
  // Sorted by time, since late sound gets a higher `seq` for earlier words; `findLast` below needs
  // this order.
  const lines = deletedAt
    ? []
    : all<Line>(
        sql`select seq, text, at, label, personId, ${memberName(sql`personId`)} as name, sample
            from meetingLines where meetingId = ${id} order by at, seq limit ${limits.lines}`,
      );
  // Of a device that was gone, some sound may have come later.
  const gaps = all<{ from: string; to: string | null; isLost: number }>(
    sql`select max(fromAt, coalesce((select max(toAt) from meetingPieces
              where meetingId = ${id} and state <> 'dropped' and toAt <= noticedAt), fromAt)) as "from",
          toAt as "to", noticedAt is not null as isLost
        from meetingPauses where meetingId = ${id} order by fromAt`,
  );
  return {
    meeting: {
      id,
      startedAt: meeting.announcedAt ?? meeting.createdAt,
      endedAt: meeting.endedAt,
      timeZone: meeting.timeZone,
    },
    deletedAt,
    sample: lines.some(({ sample }) => sample === 1),
    lines: lines.map(({ seq, text, at, label, personId, name }) => ({
      seq,
      who: { label, name, me: personId === membershipId },
      text,
      at,
    })),
    gaps: gaps.map(({ isLost, ...gap }) => ({
      ...gap,
      ...(isLost === 1 && { isLost: true }),
      // It closes on the line before it, which may have been written down later.
      afterSeq: lines.findLast(({ at }) => at < gap.from)?.seq ?? null,
    })),
    moments: deletedAt ? [] : momentsOf(id),
  };
}
