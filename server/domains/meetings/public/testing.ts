import { randomUUID } from 'node:crypto';
import { now } from '#server/core/clock.ts';
import { type Columns, insert, write } from '#server/core/database.ts';
import type { NumberCheck, SummaryBody } from '#shared/records/meetings.ts';
import { meetingAnnouncementText } from '#shared/vocabulary/meetings.ts';

type Host = { organizationId: string; membershipId: string };

/** A meeting that is being recorded, unless told otherwise. */
export function makeMeeting({ organizationId, membershipId }: Host, more: Columns<'meetings'> = {}): string {
  const id = randomUUID();
  const at = now();
  const common = { organizationId, hostId: membershipId, announcement: meetingAnnouncementText };
  write(() => insert('meetings', { id, ...common, createdAt: at, announcedAt: at, ...more }));
  return id;
}

type Summed = {
  body: SummaryBody;
  numbers?: readonly NumberCheck[];
  /** The lines of its points, where that matters. */
  moments?: { decisions: number[]; nextSteps: number[]; openQuestions: number[] };
};

/** One that is over, with what was said in turn by two people, and a summary that waits for its host. */
export function makeSummedUpMeeting(host: Host, lines: readonly string[], summary: Summed): string {
  const { body, numbers = [], moments = { decisions: [], nextSteps: [], openQuestions: [] } } = summary;
  const meetingId = makeMeeting(host, { endedAt: now(), summaryStatus: 'draft', timeZone: 'Europe/London' });
  write(() => {
    lines.forEach((text, seq) => {
      const line = { meetingId, seq, at: now(), pieceSeq: 1, text, label: `Speaker ${(seq % 2) + 1}` };
      insert('meetingLines', line);
    });
    insert('meetingSummaries', {
      meetingId,
      id: randomUUID(),
      body: JSON.stringify(body),
      numbers: JSON.stringify(numbers),
      moments: JSON.stringify(moments),
      engine: 'test',
      sample: false,
      createdAt: now(),
    });
  });
  return meetingId;
}
