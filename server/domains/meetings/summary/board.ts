/** A board of what a meeting decided and left to do. Only the host sees it until they approve it. */
import type { Member } from '#server/core/accounts.ts';
import { sibboAction } from '#server/core/assistant.ts';
import { get, sql, update, write } from '#server/core/database.ts';
import { notFound, Refusal } from '#server/core/refusal.ts';
import { standingCard } from '#server/domains/assistant/public/standing-card.ts';
import { approveBoard } from '#server/domains/boards/public/approve-board.ts';
import { type ItemPlace, newItem } from '#server/domains/boards/public/busy-wall.ts';
import { makeBoard } from '#server/domains/boards/public/make-board.ts';
import { conversationOf, nameOfConversation } from '#server/domains/chat/public/conversation.ts';
import type { BoardItem } from '#shared/records/boards.ts';
import type { MeetingSummary, ReadyPack, SummaryPlace } from '#shared/records/meetings.ts';
import type { NoteColour } from '#shared/vocabulary/boards.ts';
import { mergeNextSteps } from '#shared/vocabulary/meeting-summaries.ts';
import { boardPlanLimits as most } from '#shared/vocabulary/meetings.ts';
import { type MeetingRow, ownMeeting, summaryOf, tellOfMeeting } from '../meetings.ts';

type Meeting = MeetingRow & { boardId: string | null; boardPlaceId: string | null };

const approvedSummary = (meetingId: string): MeetingSummary | null => {
  const summary = summaryOf(meetingId);
  return summary?.status === 'approved' && !summary.engine.sample ? summary : null;
};

export const boardFromMeeting = sibboAction('board.from_meeting', {
  can: 'ticket.work',
  propose: (member, { meetingId }) => {
    ownMeeting(meetingId, member);
    if (!approvedSummary(meetingId)) throw new Refusal(409, 'not_yet', 'Approve the summary first.');
    return { card: { meetingId }, seen: null };
  },
  carryOut: (member, { payload: { meetingId } }) => {
    const meeting = ownMeeting(meetingId, member) as Meeting;
    const summary = approvedSummary(meetingId);
    if (!summary) throw new Refusal(409, 'not_yet', 'Approve the summary first.');
    if (meeting.boardId) return { result: { boardId: meeting.boardId } };
    const { organizationId, membershipId } = member;
    const on = new Intl.DateTimeFormat('en', {
      month: 'long',
      day: 'numeric',
      timeZone: meeting.timeZone ?? 'UTC',
    }).format(new Date(meeting.announcedAt ?? meeting.createdAt));
    const title = `Meeting on ${on}`;
    const boardId = makeBoard({
      organizationId,
      hostId: membershipId,
      draftOf: membershipId,
      fromMeeting: true,
      title,
      format: 'blank',
      pages: [{ title: 'Meeting', items: (place) => drawn(place, title, summary) }],
    });
    update('meetings', { boardId }, sql`id = ${meetingId}`);
    tellOfMeeting(meeting);
    return { result: { boardId } };
  },
});

const NOTE = 440;
const STEP = NOTE + 40;
const LEFT = 100;
const TOP = 240;
const HEAD = 120;

/** Three columns of notes, two beside each other. */
function drawn(place: ItemPlace, title: string, { body, promises }: MeetingSummary): BoardItem[] {
  const toDos = mergeNextSteps(body.nextSteps, promises).map(({ owner, text }) =>
    owner ? `${owner}: ${text}` : text,
  );
  const columns: [string, NoteColour, readonly string[]][] = [
    ['Decisions', 'green', body.decisions.slice(0, most.decisions)],
    ['To do', 'yellow', toDos.slice(0, most.actions)],
    ['Open questions', 'blue', body.openQuestions.slice(0, most.questions)],
  ];
  const heading = newItem(place, 'text', [LEFT, 80, 2800, 100], 1, {
    text: title,
    size: 48,
    colour: '#111111',
  });
  const shown = columns.filter(([, , texts]) => texts.length > 0);
  return [
    heading,
    ...shown.flatMap(([label, colour, texts], column) => {
      const x = LEFT + column * (2 * STEP + 120);
      const rows = Math.ceil(texts.length / 2);
      const box = [x, TOP, 2 * STEP + 40, HEAD + rows * STEP + 40] as const;
      return [
        newItem(place, 'frame', box, -column - 1, { label, colour: null }),
        ...texts.map((text, index) =>
          newItem(
            place,
            'note',
            [x + 40 + (index % 2) * STEP, TOP + HEAD + Math.floor(index / 2) * STEP, NOTE, NOTE],
            index + 2,
            { text, colour, votes: {}, pin: null },
          ),
        ),
      ];
    }),
  ];
}

/** Part of a write. */
export function boardOf(member: Member, { id }: Pick<MeetingRow, 'id'>): ReadyPack['board'] {
  const { boardId, boardPlaceId } = ownMeeting(id, member) as Meeting;
  const nothing = { action: null, sharedTo: null, boardId };
  if (!boardId) {
    const mayMake = approvedSummary(id) !== null && member.permissions.includes('ticket.work');
    const proposed = { kind: 'board.from_meeting', payload: { meetingId: id } } as const;
    return { ...nothing, state: 'proposed', action: mayMake ? standingCard(member, proposed) : null };
  }
  const isDraft = get(sql`select 1 from boards where id = ${boardId} and draftOf is not null`) !== undefined;
  if (isDraft || !boardPlaceId) return { ...nothing, state: isDraft ? 'draft' : 'shared' };
  const name = nameOfConversation(member, boardPlaceId);
  const kind = name.startsWith('#') ? 'channel' : 'chat';
  return { ...nothing, state: 'shared', sharedTo: { kind, title: name.replace(/^#/, '') } };
}

/** However often it is asked for, it is posted once. */
export function shareBoard(member: Member, { id }: MeetingRow, place: SummaryPlace | null): void {
  write(() => {
    const meeting = ownMeeting(id, member) as Meeting;
    if (!meeting.boardId) throw notFound('This meeting has no board.');
    if (place) conversationOf(member, place.id);
    approveBoard(member, meeting.boardId, place?.id ?? null);
    update('meetings', { boardPlaceId: place?.id ?? meeting.boardPlaceId }, sql`id = ${id}`);
    tellOfMeeting(meeting);
  });
}
