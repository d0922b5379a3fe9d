/**
 * Takes a piece of news to people's devices: desktop apps hear it over their live events, browsers get it from their push
 * services, also while the app is closed there. One job does it for everyone whom the news concerns.
 */
import { now } from '#server/core/clock.ts';
import { all, anyOf, get, run, sql, whenWritten } from '#server/core/database.ts';
import type { News } from '#server/core/domain.ts';
import { dueJob, scheduleIn } from '#server/core/jobs.ts';
import { emit, openApps } from '#server/core/live-events.ts';
import { memberName } from '#server/domains/people/public/members.ts';
import type { ConversationKind } from '#shared/records/chat.ts';
import { mayReach, type Reader, readersAmong } from '../settings.ts';
import { generalLine, type PushedTo, payloadFor, type Subject, wordsFor } from './payload.ts';
import { type Device, planFor, WAIT_MS } from './plan.ts';
import type { Push } from './push.ts';
import { sendPushes } from './sending.ts';

/**
 * One run's worth of news. The first run comes without `devices`; a run that follows a wait has
 * `devices` set and `to` cut down to the people those devices belong to.
 */
type Pushed = Omit<News, 'to' | 'following' | 'actorId'> & {
  /** Of the notifications. */
  id: string;
  to: readonly PushedTo[];
  /** These have waited, in case the person reads it somewhere else. */
  devices?: readonly string[];
  /** Who calls. */
  callerId?: string | null;
};

/**
 * Each run narrows the people step by step: those who have not read it, those still in the
 * organization, those with a device, those whose settings let it through. planFor then splits a
 * person's devices into apps to tell now, devices to push to now, and devices to try again after
 * WAIT_MS.
 */
export const pushNews = dueJob('push-news', (news: Pushed) => {
  const { id, urgent = false, mailboxId, callerId, devices: waited } = news;
  // Should a membership come twice, the kind of its last entry counts.
  const kinds = new Map(news.to.map(({ membershipId, kind }) => [membershipId, kind]));
  const people = [...kinds.keys()];
  // Nobody is asked about reading in the first run. After a wait, whoever has read it meanwhile
  // drops out here.
  const open = waited ? stillUnread(news, people) : new Set(people);
  const readers = readersAmong([...open]);
  const devices = devicesOf(readers, news.organizationId, waited);
  // Ends before the queries for the subject when there is nobody to tell.
  if (devices.length === 0) return;

  const subject = subjectOf(news);
  const isOpen = openApps();
  const notified: string[] = [];
  const waiting: { to: PushedTo[]; devices: string[] } = { to: [], devices: [] };
  const pushes: Push[] = [];
  for (const reader of readers) {
    const { membershipId, userId } = reader;
    const kind = kinds.get(membershipId);
    // Asked in every run, so a pause or quiet time that began during the wait still holds the push
    // back. Whoever is refused here is not put among the waiting either, so this news does not
    // come to their devices later.
    if (!kind || !mayReach(reader, { kind, urgent, mailboxId })) continue;
    const its = devices.filter((device) => device.userId === userId);
    // The third argument says whether these devices have had their wait already.
    const plan = planFor(reader.settings, its, waited !== undefined, kind);
    const push = payloadFor(reader, kind, id, subject);
    if (plan.apps.length > 0) {
      const tokens = plan.apps.map(({ token }) => token);
      // Whichever of their organizations they work in there.
      emit(
        { userIds: [userId], devices: tokens },
        { type: 'push', push: { ...push, ...wordsFor(reader, subject) } },
      );
    }
    // Only calls carry a callerId, and it may be null there too.
    const caller = callerId ? nameOf(callerId) : undefined;
    // Browsers get the payload as it is. For other platforms the body is replaced by the general
    // line, so the specific one does not go out with the push.
    pushes.push(
      ...plan.pushed.map((device) => ({
        device,
        push: device.platform === 'web' ? push : { ...push, body: generalLine(reader) },
        urgent,
        caller,
      })),
    );
    // An app counts as notified only while it is connected, though the event is emitted for its
    // token either way. A pushed device counts at once, before its service has answered.
    const heard = [...plan.apps.filter(({ token }) => isOpen.has(token)), ...plan.pushed];
    notified.push(...heard.map((device) => device.id));
    if (plan.later.length > 0) {
      waiting.to.push({ membershipId, kind });
      waiting.devices.push(...plan.later.map((device) => device.id));
    }
  }
  // One update for everybody's devices, after the loop.
  if (notified.length > 0) {
    run(sql`update pushDevices set lastPushAt = ${now()} where id in ${anyOf(notified)}`);
  }
  // `waiting` is spread last, so it replaces `to` and `devices` of the news. With news for A and B
  // where only B's phone waits, the next run gets B and that phone alone, and A is not told twice.
  if (waiting.to.length > 0) scheduleIn(pushNews, WAIT_MS, { ...news, ...waiting });
  // Sending goes over the network and cannot be taken back, so it is left to whenWritten instead
  // of being started inside the loop.
  if (pushes.length > 0) whenWritten(() => sendPushes(pushes));
});

/** Of those who are signed in there. */
function devicesOf(
  readers: readonly Reader[],
  organizationId: string,
  among: readonly string[] | undefined,
): Device[] {
  const users = anyOf(readers.map(({ userId }) => userId));
  // Without a list every active device of these people qualifies; with one, only the devices that
  // waited.
  const chosen = among ? sql`pushDevices.id in ${anyOf(among)}` : sql`true`;
  // The inner join leaves out devices without a session. `usedAt` is when this device's own
  // session was last seen, while `atWorkAt` is the latest across all sessions of the person, so a
  // plan can tell that they are busy on another device. SQLite gives `showsOrganization` as 1 or
  // 0.
  return all(
    sql`select pushDevices.id, pushDevices.userId, platform, token, subscription, callKey, sessionId, lastSeenAt as usedAt,
          sessions.organizationId = ${organizationId} as showsOrganization,
          (select max(lastSeenAt) from sessions as anywhere where anywhere.userId = pushDevices.userId) as atWorkAt
        from pushDevices join sessions on sessions.id = sessionId
        where pushDevices.userId in ${users} and active and ${chosen}`,
  );
}

/**
 * Whoever has a notification of this news is judged by its readAt. Followers of a channel get no
 * such row from takeNews, so for them the message must lie beyond the point up to which they have
 * read the conversation: lastReadSeq 7 and seq 8 is unread, 8 and 8 is read. Without a row and
 * without a message nobody counts as unread.
 */
function stillUnread({ id, messageId }: Pushed, people: readonly string[]): Set<string> {
  const rows = all<{ id: string }>(
    sql`select value as id from json_each(${JSON.stringify(people)}) where case
          when exists (select 1 from notifications where notifications.id = ${id} and membershipId = value)
          then exists (select 1 from notifications
            where notifications.id = ${id} and membershipId = value and readAt is null)
          else exists (select 1 from conversationMembers as mine join messages using (conversationId)
            where messages.id = ${messageId} and mine.membershipId = value and lastReadSeq < seq) end`,
  );
  return new Set(rows.map((row) => row.id));
}

const nameOf = (membershipId: string): string | undefined =>
  get<{ name: string }>(sql`select ${memberName(sql`${membershipId}`)} as name`)?.name;

function subjectOf({
  organizationId,
  messageId,
  ticketId,
  mailboxId,
  callId,
  recordId,
  urgent,
}: Pushed): Subject {
  // News without a message finds no row here, and the conversation and thread below become null.
  const place = get<{ id: string; kind: ConversationKind; ticketId: string | null; threadId: string | null }>(
    sql`select conversations.id, conversations.kind, ticketId, parentId as threadId
        from messages join conversations on conversations.id = conversationId where messages.id = ${messageId}`,
  );
  const ticket = get<NonNullable<Subject['ticket']>>(
    sql`select id, number, subject, product from tickets where id = ${ticketId}`,
  );
  // The ticket comes from the news itself, the conversation from its message, so either can be
  // there without the other. A mailbox is mentioned only when no ticket was found.
  return {
    organizationId,
    urgent: urgent === true,
    callId,
    recordId,
    ticket: ticket ?? null,
    ...(mailboxId && !ticket && { mailbox: {} }),
    message: messageId ? { id: messageId } : null,
    conversation: place
      ? { ...place, ticket: place.ticketId ? { id: place.ticketId, number: 0 } : undefined }
      : null,
    threadId: place?.threadId ?? null,
  };
}
