/** Messages that go later. Until then only their writer sees them. */
import { randomUUID } from 'node:crypto';
import { type Member, memberById } from '#server/core/accounts.ts';
import { now, nowInMs } from '#server/core/clock.ts';
import { all, get, insert, type Sql, sql, update, write } from '#server/core/database.ts';
import { dueJob, schedule } from '#server/core/jobs.ts';
import { recordOf } from '#server/core/records.ts';
import { notFound, Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { carryFiles, releaseFiles, removeFreeFiles } from '#server/domains/files/public/carriers.ts';
import { fileInfos } from '#server/domains/files/public/records.ts';
import { linkInfos, renewLinks } from '#server/domains/files/public/temp-links.ts';
import { namedMembers } from '#server/domains/people/public/members.ts';
import type { Conversation, ScheduledMessage, SentMessage } from '#shared/records/chat.ts';
import {
  hasContent,
  type NewScheduledMessage,
  newScheduledMessageRule,
  type ScheduledMessageChanges,
  scheduledMessageChangesRule,
} from '#shared/rules/chat.ts';
import { SCHEDULE_MAX_LEAD_MS } from '#shared/vocabulary/chat.ts';
import { taggedIn } from '#shared/vocabulary/chat-messages.ts';
import { wholeConversation } from '../conversations/conversations.ts';
import { readableConversation } from '../public/access.ts';
import { forgetDraft, messageOf } from './drafts.ts';
import { checkContent, postMessage } from './posting.ts';
import { stopWaiting, tellWriter } from './waiting.ts';

/**
 * What is kept as JSON in the row. The time and the draft key have columns of their own, because
 * rows are searched and sorted by them.
 */
type Content = Omit<NewScheduledMessage, 'sendAt' | 'draftKey' | 'knownDraft'>;
type Row = {
  id: string;
  organizationId: string;
  conversationId: string;
  authorId: string;
  /** A `Content`, as JSON. */
  message: string;
  draftKey: string | null;
  sendAt: string;
  /**
   * Null while the message waits. Once set, the job leaves the row alone and the lists show it as
   * failed.
   */
  failReason: string | null;
};

/**
 * Finds only the person's own rows. A message that has gone out has no row any more, so acting on
 * it too late ends in this answer.
 */
const ownScheduled = recordOf<Row>(
  sql`scheduledMessages`,
  ({ membershipId }) => sql`authorId = ${membershipId}`,
  'This message was sent or deleted.',
);

export const scheduledRoutes = [
  route('GET', '/chat/scheduled', {}, ({ member }) => ({ data: scheduledFor(member, sql`true`) })),
  route(
    'GET',
    '/chat/conversations/:conversation/scheduled',
    { sees: { conversation: readableConversation } },
    ({ member, conversation }) => ({
      data: scheduledFor(member, sql`conversationId = ${conversation.id}`),
    }),
  ),
  route(
    'POST',
    '/chat/conversations/:conversation/scheduled',
    { can: 'chat.use', sees: { conversation: wholeConversation }, body: newScheduledMessageRule },
    ({ member, conversation, body }) => write(() => scheduleMessage(member, conversation, body)),
  ),
  route(
    'PATCH',
    '/chat/scheduled/:scheduled',
    { can: 'chat.use', sees: { scheduled: ownScheduled }, body: scheduledMessageChangesRule },
    ({ member, scheduled, body }) => write(() => changeScheduled(member, scheduled, body)),
  ),
  route(
    'POST',
    '/chat/scheduled/:scheduled/send',
    { can: 'chat.use', sees: { scheduled: ownScheduled } },
    ({ member, scheduled }) => write(() => send(member, scheduled)),
  ),
  route(
    'DELETE',
    '/chat/scheduled/:scheduled',
    { can: 'chat.use', sees: { scheduled: ownScheduled } },
    ({ scheduled }) => write(() => stopWaiting(scheduled)),
  ),
];

/**
 * The writer is always part of the query, whatever the condition, so no caller can list the
 * messages of others.
 */
function scheduledFor(member: Member, condition: Sql): ScheduledMessage[] {
  const rows = all<Row>(
    sql`select * from scheduledMessages where authorId = ${member.membershipId} and ${condition} order by sendAt`,
  );
  return rows.map(({ id, conversationId, sendAt, failReason, message }) => {
    const { text, mentions, parentId = null, fileIds, linkIds = [] } = JSON.parse(message) as Content;
    return {
      id,
      conversationId,
      parentId,
      text,
      mentions: namedMembers(member.organizationId, mentions),
      files: [...fileInfos(fileIds).values()],
      links: [...linkInfos(member, linkIds).values()],
      sendAt,
      status: failReason === null ? 'waiting' : 'failed',
      failReason,
    };
  });
}

/** Part of a write. */
export function scheduleMessage(
  member: Member,
  conversation: Conversation,
  { sendAt, draftKey, knownDraft, ...message }: NewScheduledMessage,
): ScheduledMessage {
  const { organizationId, membershipId: authorId } = member;
  // Checked now, so the writer hears of a problem at once. `postMessage` checks again when the
  // time comes, since rights, files and threads may have changed by then.
  checkContent(member, conversation, message);
  // A slow request to schedule may arrive after the same words were sent from that box; it must
  // not bring them a second time.
  if (messageOf(member, draftKey, message)) throw new Refusal(409, 'sent', 'This text was sent already.');
  // When the answer to a first attempt was lost, the same text is scheduled once more.
  const earlier = get<Row>(
    sql`select * from scheduledMessages where authorId = ${authorId} and draftKey = ${draftKey}`,
  );
  // An earlier row is kept with its old `message`, which `keep` needs to tell which files are no
  // longer used. The new words and time are written there.
  const row = earlier ?? {
    id: randomUUID(),
    organizationId,
    conversationId: conversation.id,
    authorId,
    message: JSON.stringify(message),
  };
  if (!earlier) insert('scheduledMessages', { ...row, draftKey, sendAt, createdAt: now() });
  forgetDraft(member, { text: message.text, draftKey, knownDraft });
  return keep(member, row, message, sendAt);
}

function changeScheduled(member: Member, row: Row, changes: ScheduledMessageChanges): ScheduledMessage {
  // The job for a failed message has run already, so a new time alone is not accepted for it.
  if (row.failReason !== null)
    throw new Refusal(409, 'failed', 'This message could not be sent. Write it again.');
  const { removeFileIds = [], sendAt = row.sendAt } = changes;
  const before = JSON.parse(row.message) as Content;
  const text = changes.text ?? before.text;
  const tagged = taggedIn(text, namedMembers(member.organizationId, before.mentions));
  const message = {
    ...before,
    text,
    mentions: changes.mentions ?? tagged.map(({ membershipId }) => membershipId),
    fileIds: before.fileIds.filter((fileId) => !removeFileIds.includes(fileId)),
  };
  // Taking the last file from a message without words would leave nothing to send.
  if (!hasContent(message)) throw new Refusal(422, 'invalid', 'Write a message or attach a file.', ['text']);
  return keep(member, row, message, sendAt);
}

/**
 * The common end of scheduling and changing: checks the time, moves the files over to the new
 * content, stores it and plans the job. It must run inside a write, since these steps belong
 * together.
 */
function keep(
  member: Member,
  row: Pick<Row, 'id' | 'conversationId' | 'message'>,
  message: Content,
  sendAt: string,
): ScheduledMessage {
  // Also checked when only the text changes: `sendAt` is then the old time, and a message whose
  // time has just passed is refused.
  const lead = Date.parse(sendAt) - nowInMs();
  if (lead < 0 || lead > SCHEDULE_MAX_LEAD_MS) {
    throw new Refusal(422, 'invalid', 'Choose a time from a minute from now to 90 days ahead.', ['sendAt']);
  }
  const { id } = row;
  const { fileIds, linkIds = [] } = message;
  // The order matters. With files a and b before and only b now, both are released, b is carried
  // again, and then a can be removed if nothing else carries it. Before the release, a would still
  // count as carried by this message.
  releaseFiles(id);
  carryFiles(fileIds, { area: 'chat', placeId: row.conversationId, id });
  removeFreeFiles((JSON.parse(row.message) as Content).fileIds.filter((fileId) => !fileIds.includes(fileId)));
  // The links have to work when the message goes out, not just today, so they are renewed with a
  // view to that time.
  renewLinks(linkIds, sendAt);
  // Brings every time to the same UTC form, so T10:00+02:00 becomes T08:00:00.000Z. The job
  // compares `sendAt` with `now()` as text, and the lists sort by it, which is right only if all
  // have one form.
  const at = new Date(sendAt).toISOString();
  const changed = { message: JSON.stringify(message), sendAt: at, failReason: null };
  update('scheduledMessages', changed, sql`id = ${id}`);
  // A job planned for an earlier choice of time is not called off here; `sendWhenDue` recognises
  // it by the row.
  schedule(sendWhenDue, at, { id });
  tellWriter(member.membershipId);
  const [scheduled] = scheduledFor(member, sql`id = ${id}`);
  if (!scheduled) throw notFound();
  return scheduled;
}

/** One that was moved or deleted meanwhile is left alone: another job comes for its new time. */
const sendWhenDue = dueJob('send-chat-message', ({ id }: { id: string }) => {
  // Moved from ten to twelve, the job at ten finds a later `sendAt` and stops. Moved from twelve
  // to ten, the job at twelve finds no row, as it was sent.
  const row = get<Row>(sql`select * from scheduledMessages where id = ${id}`);
  if (!row || row.failReason !== null || row.sendAt > now()) return;
  try {
    const writer = memberById(row.authorId);
    // Should they come back, they find what they wrote.
    if (!writer) throw new Refusal(403, 'left', 'You were not on the team when its time came.');
    send(writer, row);
  } catch (error) {
    // A refusal is an answer for the writer: the row stays, with the reason. Any other error is
    // passed on, so that a fault in the program is not shown as the writer's failure.
    if (!(error instanceof Refusal)) throw error;
    update('scheduledMessages', { failReason: error.message }, sql`id = ${id}`);
    tellWriter(row.authorId);
  }
});

/**
 * Used by the job and by the button to send at once. The row is removed only after posting, so a
 * refusal leaves it in place.
 */
function send(writer: Member, row: Row): SentMessage {
  const message = JSON.parse(row.message) as Content;
  // The id of the row is the client key, so a message that is sent twice, by the job and by hand,
  // is still posted once.
  const keys = { clientKey: row.id, draftKey: row.draftKey ?? undefined };
  // `access` marks this as a written message for `contentOf`. It is empty, so a tag in a scheduled
  // message gives nobody access.
  const sent = postMessage(writer, row.conversationId, { ...message, ...keys, access: [] });
  // `postMessage` stops only what waits with the draft key, and returns before that for a
  // repetition. This ends the row in those cases too.
  stopWaiting(row);
  return sent;
}
