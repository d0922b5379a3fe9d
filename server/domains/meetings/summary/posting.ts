/** An approved summary goes into a conversation, with the tasks that the meeting leaves behind. */
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { sql, update, write } from '#server/core/database.ts';
import { Refusal } from '#server/core/refusal.ts';
import { addMessage } from '#server/domains/chat/public/add-message.ts';
import { conversationOf } from '#server/domains/chat/public/conversation.ts';
import { needToWriteIn } from '#server/domains/chat/public/post-text.ts';
import { postMeetingTasks } from '#server/domains/work/public/meeting-tasks.ts';
import type { MeetingLive, SummaryPlace } from '#shared/records/meetings.ts';
import { MESSAGE_TEXT_LIMIT } from '#shared/vocabulary/chat.ts';
import { mergeNextSteps } from '#shared/vocabulary/meeting-summaries.ts';
import { liveFor, type MeetingRow, rowOf, tellOfMeeting } from '../meetings.ts';
import { needSummary } from './changing.ts';
import { hostWords } from './host-words.ts';
import { hasDraftTasks } from './tasks.ts';

/** However often it is asked for, it is posted once. */
export function postSummary(member: Member, { id }: MeetingRow, place: SummaryPlace | null): MeetingLive {
  write(() => {
    // Read anew within the write: the row that was handed in may be older than the last posting,
    // so only its id is used.
    const meeting = rowOf(id);
    const { status, engine } = needSummary(id);
    // Comes before the other checks, so asking again for a posted summary is no error, even
    // without a place.
    if (meeting.postedAt) return;
    // A sample is refused even when it has been approved.
    if (status !== 'approved' || engine.sample) {
      throw new Refusal(409, 'not_approved', 'Only a summary that you have approved can be posted.');
    }
    if (!place) throw new Refusal(422, 'invalid', 'Choose where to post the summary.', ['place']);
    const { kind } = conversationOf(member, place.id);
    needToWriteIn(member, place.id);
    // `inMessages` gives at least one text, so the empty default is there for the type alone.
    const [first = '', ...rest] = inMessages(summaryText(meeting));
    const authorId = member.membershipId;
    // Has to be added first: its id is the parent of all the others. It is stored with the meeting
    // too, and `sharedMeetings` in promises.ts lets others see the meeting's promises only while
    // this message stands.
    const postedMessageId = addMessage(place.id, { authorId, text: first });
    for (const text of rest) addMessage(place.id, { authorId, text, parentId: postedMessageId });
    // Any kind but a channel is stored as a chat.
    const placeKind = kind === 'channel' ? 'channel' : 'chat';
    // `postedAt` makes the next call stop early, and `placeId` tells `postTasks` where to go.
    // `meeting` was read before this update, so the tasks get the place handed to them.
    update('meetings', { postedAt: now(), postedMessageId, placeKind, placeId: place.id }, sql`id = ${id}`);
    if (hasDraftTasks(id)) postMeetingTasks(meeting, place.id);
    tellOfMeeting(meeting);
  });
  return liveFor(member, id);
}

/** Tasks that came about once the summary was posted follow it there. */
export function postTasks(member: Member, { id }: MeetingRow): void {
  write(() => {
    const meeting = rowOf(id);
    const { postedAt, placeId } = meeting;
    if (!postedAt || !placeId) {
      throw new Refusal(409, 'not_posted', 'The tasks are posted together with the summary.');
    }
    // With no drafts there is nothing to write, so this ends before the right to write is asked
    // for.
    if (!hasDraftTasks(id)) return;
    needToWriteIn(member, placeId);
    postMeetingTasks(meeting, placeId);
    tellOfMeeting(meeting);
  });
}

/**
 * Promises are merged into the next steps just as in `momentsOf`, so both count the to-dos in the
 * same order.
 */
function summaryText(meeting: MeetingRow): string {
  const { body, promises } = needSummary(meeting.id);
  const { say, title, dayText } = hostWords(meeting);
  const toDos = mergeNextSteps(body.nextSteps, promises).map(({ owner, text, due }) => {
    const by = due ? ` (${say('by {date}', { date: dayText(due) })})` : '';
    return `${owner ? `${owner}: ` : ''}${text}${by}`;
  });
  // An empty list gives no heading either, and no blank gap in the joined text.
  const section = (heading: string, lines: readonly string[]) =>
    lines.length === 0 ? [] : [`**${heading}**\n${lines.map((line) => `- ${oneLine(line)}`).join('\n')}`];
  return [
    `**${title()}**`,
    ...(body.overview ? [body.overview] : []),
    ...section(say('Decisions'), body.decisions),
    ...section(say('To do'), toDos),
    ...section(say('Open questions'), body.openQuestions),
  ].join('\n\n');
}

/**
 * A line break within a point would end its list item early.
 */
const oneLine = (text: string) => text.replaceAll(/\s*\n\s*/g, ' ');

/** A summary may be four times as long as a message. What does not fit follows in the thread of the first. */
export function inMessages(text: string, most = MESSAGE_TEXT_LIMIT): string[] {
  if (text.length <= most) return [text];
  // A break at index `most` itself still counts, as the part before it is then exactly `most`
  // long. With 10 as the limit, "Plan\nSend offer" becomes "Plan" and "Send offer".
  const end = text.lastIndexOf('\n', most);
  // Without a usable line break the cut falls at the limit, even within a word. A break at index 0
  // does not count: the first message would be empty.
  const at = end > 0 ? end : most;
  return [text.slice(0, at).trimEnd(), ...inMessages(text.slice(at).trimStart(), most)];
}
