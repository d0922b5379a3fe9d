/** A board of what a meeting decided and left to do. Only the host sees it until they approve it. */
import type { Member } from '#server/core/accounts.ts';
import { sibboAction } from '#server/core/assistant.ts';
import { get, sql, update, write } from '#server/core/database.ts';
import { notFound, Refusal } from '#server/core/refusal.ts';
import { standingCard } from '#server/domains/assistant/public/standing-card.ts';
import { approveBoard } from '#server/domains/boards/public/approve-board.ts';
import { makeBoard } from '#server/domains/boards/public/make-board.ts';
import { conversationOf, nameOfConversation } from '#server/domains/chat/public/conversation.ts';
import { answerOf, engineWork } from '#server/domains/qimo/public/work.ts';
import type { MeetingSummary, ReadyPack, SummaryPlace } from '#shared/records/meetings.ts';
import { type MeetingRow, ownMeeting, rowOf, summaryOf, tellOfMeeting } from '../meetings.ts';
import { drawnMeeting } from './board-drawing.ts';
import { boardInput, boardTask, checkedPlan, type MeetingPlan } from './board-plan.ts';
import { hostWords } from './host-words.ts';

/**
 * Both ids start as null: `boardId` is filled when the card is carried out, `boardPlaceId` when
 * the board is shared to a conversation.
 */
type Meeting = MeetingRow & { boardId: string | null; boardPlaceId: string | null };

/**
 * A sample summary gives null just like an unapproved one, so each caller in this file needs a
 * single null check before it builds on the summary.
 */
const approvedSummary = (meetingId: string): MeetingSummary | null => {
  const summary = summaryOf(meetingId);
  return summary?.status === 'approved' && !summary.engine.sample ? summary : null;
};

/** Without the engine the board has what the host approved, and nothing else. */
const NO_PLAN: MeetingPlan = { risks: [], flow: null, charts: [], timeline: [] };

/**
 * The summary is read again when the work runs, and without an approved one the engine isn't
 * asked. The answer passes through `checkedPlan` together with the summary's numbers before it
 * becomes the plan.
 */
const layingOut = engineWork('board of a meeting', async ({ meetingId }: { meetingId: string }, { ask }) => {
  const summary = approvedSummary(meetingId);
  if (!summary) return () => NO_PLAN;
  const plan = await ask(boardTask, boardInput(rowOf(meetingId), summary));
  return () => checkedPlan(plan, summary.numbers);
});

/**
 * The card goes through three steps: `propose` checks that it may exist, `fetch` waits for the
 * engine, and `carryOut` takes the resulting plan and writes the board. Ownership is checked in
 * each step, because time can pass between them.
 */
export const boardFromMeeting = sibboAction('board.from_meeting', {
  can: 'ticket.work',
  propose: (member, { meetingId }) => {
    ownMeeting(meetingId, member);
    if (!approvedSummary(meetingId)) throw new Refusal(409, 'not_yet', 'Approve the summary first.');
    return { card: { meetingId }, seen: null };
  },
  fetch: async (member, { id, payload: { meetingId } }): Promise<MeetingPlan> => {
    const { boardId } = ownMeeting(meetingId, member) as Meeting;
    // `carryOut` returns an existing board without looking at the plan, so asking the engine here
    // would be wasted work.
    if (boardId) return NO_PLAN;
    try {
      return await answerOf(layingOut, { meetingId }, { member, key: id });
    } catch (error) {
      // A refusal costs the board only its extras: it is then made from the approved summary
      // alone. Other errors are thrown on, so a programming error does not pass for an empty plan.
      if (error instanceof Refusal) return NO_PLAN;
      throw error;
    }
  },
  // Nothing is awaited in here: the slow part is done, and the plan arrives as an argument. The
  // checks and the writes therefore follow each other without other work of this process in
  // between.
  carryOut: (member, { payload: { meetingId } }, plan) => {
    const meeting = ownMeeting(meetingId, member) as Meeting;
    const summary = approvedSummary(meetingId);
    if (!summary) throw new Refusal(409, 'not_yet', 'Approve the summary first.');
    // Confirming once more leads to the board that is already there, so a meeting does not get a
    // second one this way.
    if (meeting.boardId) return { result: { boardId: meeting.boardId } };
    const { organizationId, membershipId } = member;
    const words = hostWords(meeting);
    const title = words.title({ month: 'long', day: 'numeric' });
    // The board starts as a draft of the host. `boardOf` later reads the same `draftOf` column to
    // tell a draft from a shared board.
    const boardId = makeBoard({
      organizationId,
      hostId: membershipId,
      draftOf: membershipId,
      fromMeeting: true,
      title,
      format: 'blank',
      pages: [{ title, items: (place) => drawnMeeting(place, { ...summary, title, plan, words }) }],
    });
    update('meetings', { boardId }, sql`id = ${meetingId}`);
    tellOfMeeting(meeting);
    return { result: { boardId } };
  },
});

export const boardIdOf = (member: Member, { id }: Pick<MeetingRow, 'id'>): string | null =>
  (ownMeeting(id, member) as Meeting).boardId;

/**
 * The state follows from two ids and one column: no `boardId` means 'proposed', a board with
 * `draftOf` set means 'draft', and all else is 'shared'. `sharedTo` is filled only in the last
 * case, and only when a place is known.
 */
export async function boardOf(member: Member, { id }: Pick<MeetingRow, 'id'>): Promise<ReadyPack['board']> {
  const { boardId, boardPlaceId } = ownMeeting(id, member) as Meeting;
  const nothing = { action: null, sharedTo: null, boardId };
  if (!boardId) {
    // A member who may not make the board still gets the state 'proposed', but with a null action,
    // and no card is created for them.
    const mayMake = approvedSummary(id) !== null && member.permissions.includes('ticket.work');
    const proposed = { kind: 'board.from_meeting', payload: { meetingId: id } } as const;
    return { ...nothing, state: 'proposed', action: mayMake ? await standingCard(member, proposed) : null };
  }
  const isDraft = get(sql`select 1 from boards where id = ${boardId} and draftOf is not null`) !== undefined;
  if (isDraft || !boardPlaceId) return { ...nothing, state: isDraft ? 'draft' : 'shared' };
  const name = nameOfConversation(member, boardPlaceId);
  // The kind is read from the name: '#front-desk' becomes a channel with the title 'front-desk',
  // while a name without '#' is a chat and stays whole.
  const kind = name.startsWith('#') ? 'channel' : 'chat';
  return { ...nothing, state: 'shared', sharedTo: { kind, title: name.replace(/^#/, '') } };
}

/** However often it is asked for, it is posted once. */
export function shareBoard(member: Member, { id }: MeetingRow, place: SummaryPlace | null): void {
  write(() => {
    const meeting = ownMeeting(id, member) as Meeting;
    if (!meeting.boardId) throw notFound('This meeting has no board.');
    // This comes before the approval, so that a place that is refused leaves the board a draft.
    if (place) conversationOf(member, place.id);
    approveBoard(member, meeting.boardId, place?.id ?? null);
    // Approving without a place keeps the place stored earlier instead of clearing it.
    update('meetings', { boardPlaceId: place?.id ?? meeting.boardPlaceId }, sql`id = ${id}`);
    tellOfMeeting(meeting);
  });
}
