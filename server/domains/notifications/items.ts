/** Notifications as their reader gets them: with the words and the rights of this moment. */
import type { Member } from '#server/core/accounts.ts';
import { fromAreas } from '#server/core/areas.ts';
import { now } from '#server/core/clock.ts';
import { all, anyOf, get, run, type Sql, sql } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { recordOf } from '#server/core/records.ts';
import { notFound } from '#server/core/refusal.ts';
import { readableMessages } from '#server/domains/chat/public/access.ts';
import { messageLines } from '#server/domains/chat/public/message-lines.ts';
import { markSeen, toldMessages } from '#server/domains/chat/public/told-messages.ts';
import { decisionOn } from '#server/domains/mail/public/requests.ts';
import { visibleTickets } from '#server/domains/tickets/public/access.ts';
import type { ChatMessage, Conversation } from '#shared/records/chat.ts';
import type { LiveEvent } from '#shared/records/live-events.ts';
import type { NotificationItem, NotificationLine, NotificationOf } from '#shared/records/notifications.ts';
import type { PopupCard } from '#shared/records/popups.ts';
import type { MarkRead } from '#shared/rules/notifications.ts';
import { makeQuote, writerName } from '#shared/vocabulary/chat-messages.ts';
import { type NewsKind, POPUP_KINDS, type PopupKind } from '#shared/vocabulary/notifications.ts';
import { notificationTarget } from '#shared/vocabulary/paths.ts';
import type { ReportProduct } from '#shared/vocabulary/products.ts';

/**
 * How many of the latest rows notificationsOf starts from. Older unread ones may come on top, so
 * its answer is capped at twice this, 200.
 */
const MOST_LISTED = 100;

/** A condition on the table `notifications`: those of the person whose matter they may still see. */
function currentNews(member: Member): Sql {
  // Rights are judged at each reading: a row may still exist and yet be neither listed nor
  // counted, because its message was deleted or its ticket is out of the reader's sight. A row
  // with neither message nor ticket passes on the membership alone. News of a new ticket also ends
  // as soon as somebody is assigned or the ticket leaves needs_reply. The query around it has to
  // use the table under its own name, not an alias, since the condition refers to `notifications`.
  return sql`notifications.membershipId = ${member.membershipId}
    and (messageId is null or exists (select 1 from messages
      where messages.id = notifications.messageId and deletedAt is null and ${readableMessages(member)}))
    and (ticketId is null or exists (select 1 from tickets
      where tickets.id = notifications.ticketId and deletedAt is null and ${visibleTickets(member)}
        and (notifications.kind <> 'new_ticket' or (assigneeId is null and inboxView = 'needs_reply'))))`;
}

/**
 * Because it goes through currentNews, a notification about a deleted message is not found
 * although its row is still there.
 */
export const ownNotification = recordOf<{ kind: NewsKind }>(
  sql`notifications`,
  currentNews,
  'This notification is not here any more.',
);

/**
 * Shares its condition with the lists, so a row that the reader may no longer see does not keep
 * the count above zero.
 */
export const unreadNews = (member: Member): number =>
  get<{ unread: number }>(
    sql`select count(*) as unread from notifications where readAt is null and ${currentNews(member)}`,
  )?.unread ?? 0;

/** What no conversation counts as unread already: threads, tickets' discussions, and where somebody muted the rest. */
export const unreadBesideChat = (member: Member): number =>
  get<{ unread: number }>(
    sql`select count(*) as unread from notifications where readAt is null and ${currentNews(member)}
          and not exists (select 1 from messages join conversations on conversations.id = messages.conversationId
            join conversationMembers as mine on mine.conversationId = conversations.id
            where messages.id = messageId and parentId is null and conversations.kind <> 'ticket'
              and not archived and mine.membershipId = ${member.membershipId} and mine.notify <> 'muted')`,
  )?.unread ?? 0;

/**
 * One row of the query in itemsWhere. The joins are left joins, so `number` and `subject` are null
 * in fact where there is no ticket; they may be read only after checking ticketId.
 */
type Row = {
  id: string;
  kind: NewsKind;
  at: string;
  readAt: string | null;
  actorId: string | null;
  actorName: string | null;
  messageId: string | null;
  ticketId: string | null;
  number: number;
  subject: string;
  product: ReportProduct | null;
  mailboxId: string | null;
  mailbox: string | null;
  recordId: string | null;
  /** How the ticket came to the person, where no colleague gave it to them. */
  how: string | null;
};

/** The history's line that the notification tells of. */
const howGiven = sql`(select detail ->> '$.how' from ticketEvents
    where ticketId = notifications.ticketId and kind = 'assigned' and givenToId = notifications.membershipId
      and at <= notifications.at order by at desc limit 1)`;

/** Hundreds of new tickets do not push what somebody said out of it. */
export function notificationsOf(member: Member): NotificationItem[] {
  // The alias keeps this inner query apart from the outer `notifications`. It picks the latest 100
  // before rights are checked, so fewer of them may remain in the answer.
  const latest = sql`select latest.id from notifications as latest
      where latest.membershipId = ${member.membershipId} order by latest.at desc limit ${MOST_LISTED}`;
  // The second half brings back unread news that is older than the latest 100. If 300 new tickets
  // came after an unread mention, the mention is outside the first half and is still listed; the
  // older ones of those tickets are not.
  const isListed = sql`(notifications.id in (${latest})
      or (notifications.readAt is null and notifications.kind <> 'new_ticket'))`;
  return itemsWhere(
    member,
    sql`${isListed} and ${currentNews(member)} order by at desc limit ${MOST_LISTED * 2}`,
    toldMessages,
  );
}

/** Of those that the person has read, the latest stay in sight. */
const MOST_READ_LISTED = 30;

/** For the person's start page: all that are unread, and the latest of the others. */
export function notificationLines(member: Member): NotificationLine[] {
  const own = sql`from notifications as its where its.membershipId = ${member.membershipId}`;
  // Limited on its own, so that unread rows do not use up the 30 places of the read ones.
  const latestRead = sql`select its.id ${own} and readAt is not null order by its.at desc limit ${MOST_READ_LISTED}`;
  // The limited query is wrapped in `select * from (...)` because SQLite accepts an order and a
  // limit just for a whole union, not for one member of it.
  const listed = sql`notifications.id in (select its.id ${own} and readAt is null union select * from (${latestRead}))`;
  // What a person wants stands above what anybody on the team can take.
  const order = sql`notifications.kind = 'new_ticket', at desc`;
  // The comparison gives 0 or 1 and 0 sorts first, so a mention from yesterday stands above a new
  // ticket from a minute ago. No limit is set here, since the unread ones are all wanted.
  return itemsWhere(member, sql`${listed} and ${currentNews(member)} order by ${order}`, messageLines);
}

/**
 * Keyed by the id of the message, with the conversation it belongs to beside it.
 */
type Told<Place, Message> = ReadonlyMap<string, { conversation: Place; message: Message }>;

/** `tell`: what is said of the messages. */
function itemsWhere<Place, Message extends { parentId: string | null }>(
  member: Member,
  which: Sql,
  tell: (member: Member, messageIds: readonly string[]) => Told<Place, Message>,
): NotificationOf<Place, Message>[] {
  // `which` comes last in the statement, so callers can end it with an order and a limit. The left
  // joins keep news that has no actor, ticket or mailbox. The history is looked up just for
  // assignments without an actor.
  const rows = all<Row>(
    sql`select notifications.*, displayName as actorName, tickets.number, tickets.subject, tickets.product,
          mailboxes.name as mailbox, iif(notifications.kind = 'assigned' and actorId is null, ${howGiven}, null) as how
        from notifications left join memberships on memberships.id = actorId left join users on users.id = userId
          left join tickets on tickets.id = ticketId left join mailboxes on mailboxes.id = notifications.mailboxId
        where ${which}`,
  );
  // Asked once for all rows together instead of once per row; the flatMap drops rows that have no
  // message.
  const told = tell(
    member,
    rows.flatMap(({ messageId }) => messageId ?? []),
  );
  return rows.map((row) => {
    const { id, kind, at, actorId, actorName, ticketId, number, subject, product, mailbox } = row;
    // If `tell` leaves a message out, the notification is still returned, with null for its
    // message and conversation.
    const { message, conversation } = told.get(row.messageId ?? '') ?? {};
    // The conditional spreads leave a key out entirely where it does not apply, instead of setting
    // it to null. A mailbox is named just where there is no ticket, even if the row has both.
    return {
      id,
      kind,
      read: row.readAt !== null,
      at,
      actor: actorId === null ? null : { membershipId: actorId, name: actorName ?? '' },
      ...(row.how === 'halvo_qimo' && { givenBy: row.how }),
      ticket: ticketId === null ? null : { id: ticketId, number, subject, product },
      conversation: conversation ?? null,
      message: message ?? null,
      threadId: message?.parentId ?? null,
      ...(kind === 'suggestion' && { offer: {} }),
      ...(kind === 'checkin' && { checkin: { title: titleOf(row, member) } }),
      ...(isOfMeeting(kind) && { meeting: { id: row.recordId ?? '' } }),
      ...(mailbox !== null &&
        ticketId === null && {
          mailbox: {
            name: mailbox,
            ...(kind === 'mailbox_decided' && { decision: decisionOn(row.mailboxId) }),
          },
        }),
    };
  });
}

/**
 * For these kinds recordId is the id of a meeting; for a checkin the same column is what titleOf
 * looks up.
 */
const isOfMeeting = (kind: NewsKind): boolean => kind === 'sibbo_summary' || kind === 'sibbo_minutes';

/** Empty for whoever may not read it any more. */
const titleOf = ({ kind, recordId }: Row, member: Member): string =>
  fromAreas('newsTitles')
    .map(([, titles]) => titles[kind]?.(recordId ?? '', member))
    .find((title) => title !== undefined) ?? '';

/** Where news happened, for pages that have that very place open. */
export function eventPlace({ messageId, ticketId }: { messageId?: string; ticketId?: string }) {
  const place = get<{ conversationId: string; ticketId: string | null }>(
    sql`select conversationId, ticketId from messages join conversations on conversations.id = conversationId
        where messages.id = ${messageId}`,
  );
  // A ticket given by the caller wins. Otherwise it is the one whose discussion the message is in,
  // so such a message yields both a conversation and a ticket.
  const ticket = ticketId ?? place?.ticketId;
  return {
    ...(place && { conversationId: place.conversationId }),
    ...(ticket && { ticketId: ticket }),
  } satisfies Partial<Extract<LiveEvent, { type: 'popup' }>>;
}

/** Part of a write. */
export function markRead(member: Member, which: MarkRead): void {
  const { membershipId } = member;
  // Without ids everything of the person is marked. The membership is checked in each statement
  // below, so ids of somebody else's notifications change nothing. currentNews is left out, so
  // rows that the person can no longer see are settled as well.
  const chosen = 'ids' in which ? sql`notifications.id in ${anyOf(which.ids)}` : sql`true`;
  const read = run(
    sql`update notifications set readAt = ${now()} where membershipId = ${membershipId} and readAt is null and ${chosen}`,
  );
  // If nothing was unread, no event is sent and the conversations are left as they are.
  if (!read) return;
  emit({ membershipIds: [membershipId] }, { type: 'notification' });
  // Conversations in which a chosen notification tells of a message outside a thread. When all are
  // marked, this takes in conversations whose notifications had been read before.
  const places = all<{ id: string }>(
    sql`select distinct conversationId as id from notifications join messages on messages.id = messageId
        where membershipId = ${membershipId} and parentId is null and ${chosen}`,
  );
  for (const { id } of places) {
    // Runs after the update, so it finds what was read just now together with what was read
    // earlier. If the notifications of messages 4 and 6 were read before and that of 5 is read
    // now, markSeen gets all three.
    const seen = all<{ messageId: string }>(
      sql`select messageId from notifications join messages on messages.id = messageId
          where membershipId = ${membershipId} and readAt is not null and conversationId = ${id}`,
    );
    markSeen(member, id, new Set(seen.map(({ messageId }) => messageId)));
  }
}

/** Part of a write: whoever has read a message does not need to be told of it. Threads are read apart. */
export function readMessages(
  { membershipId }: { membershipId: string },
  conversationId: string,
  seq: number,
): void {
  // Reading up to seq 12 settles the notifications of messages 10 and 12 and leaves that of 13. A
  // reply in a thread stays unread whatever its seq, because it has a parentId.
  const read = run(
    sql`update notifications set readAt = ${now()} where membershipId = ${membershipId} and readAt is null
          and messageId in (select id from messages
            where messages.id = messageId and conversationId = ${conversationId} and parentId is null and seq <= ${seq})`,
  );
  if (read) emit({ membershipIds: [membershipId] }, { type: 'notification' });
}

/** Part of a write: where a colleague was the last to write in a live chat, nobody else has to look. */
export function settleAnsweredChat(ticketId: string): void {
  // Only the last message of the ticket decides, by rowKey. If it has no authorId, or there is no
  // message at all, the subquery is null and nothing changes. Otherwise the news is marked as read
  // for everybody who had it, and `returning` tells whom to inform.
  const told = all<{ id: string }>(
    sql`update notifications set readAt = ${now()}
        where ticketId = ${ticketId} and kind in ('live_chat', 'hot_lead') and readAt is null
          and (select authorId from ticketMessages where ticketMessages.ticketId = ${ticketId}
            order by rowKey desc limit 1) is not null
        returning membershipId as id`,
  );
  if (told.length > 0) emit({ membershipIds: told.map(({ id }) => id) }, { type: 'notification' });
}

/** GET /notifications/:id/popup */
export function popupCard(member: Member, id: string): PopupCard {
  // The id alone does not suffice: currentNews makes somebody else's notification, or one whose
  // matter is out of sight by now, come back as no item.
  const [item] = itemsWhere(member, sql`notifications.id = ${id} and ${currentNews(member)}`, toldMessages);
  // A kind that has no card gets the same answer as a missing notification.
  if (!item || !isPopupKind(item.kind)) throw notFound('This notification is not here any more.');
  const { kind, actor, givenBy, ticket, conversation, message } = item;
  // Read just for news that has a ticket of its own; a message in a ticket's discussion takes its
  // words from the conversation instead.
  const news = ticket && ticketNews(ticket.id);
  const isNew = kind === 'new_ticket';
  // The name comes from the first that is there: the actor, the writer of the message, the giver
  // named by givenBy, then the customer. ticketId falls back to the ticket of the conversation, so
  // a card for a message in a discussion still leads to its ticket. Taking the ticket from the
  // card is offered just for a new one, and to those with the permission.
  return {
    notificationId: id,
    readerId: member.membershipId,
    kind,
    who: actor,
    whoName:
      actor?.name ??
      (message ? writerName(message) : givenBy ? 'Halvo Qimo' : customerIn(kind, news?.customerName ?? null)),
    where: news ? news.mailbox : nameOf(conversation),
    subject: ticket?.subject ?? null,
    text: message ? textOf(message) : (news?.preview ?? null),
    conversationId: conversation?.id ?? null,
    messageId: message?.id ?? null,
    threadId: item.threadId,
    ticketId: ticket?.id ?? conversation?.ticket?.id ?? null,
    url: notificationTarget(item) ?? '/app',
    canAssign: isNew && member.permissions.includes('ticket.work'),
  };
}

/** Pages have words for a visitor of the website who gave no name. */
function customerIn(kind: NewsKind, name: string | null): string | null {
  if (kind === 'new_ticket') return name ?? 'A customer';
  // Other kinds get null even if the customer's name is known, so a hot_lead without actor or
  // message has no whoName.
  return kind === 'live_chat' ? name : null;
}

/**
 * A channel titled general becomes #general; other conversations keep their title, and without a
 * conversation it is null.
 */
const nameOf = (conversation: Conversation | null): string | null =>
  conversation?.kind === 'channel' ? `#${conversation.title}` : (conversation?.title ?? null);

/** A card has room for two lines. */
const textOf = (message: ChatMessage): string =>
  message.text.slice(0, 500).toWellFormed() || makeQuote(message).snippet;

/**
 * Narrows the type too, which lets popupCard put `kind` into the card after its check.
 */
const isPopupKind = (kind: NewsKind): kind is PopupKind => POPUP_KINDS.some((popup) => popup === kind);

/**
 * Checks no rights itself: popupCard calls it with a ticket that already passed currentNews. The
 * e-mail address stands in for a missing name, and the left join keeps a ticket without a mailbox.
 */
const ticketNews = (ticketId: string) =>
  get<{ customerName: string | null; mailbox: string | null; preview: string }>(
    sql`select coalesce(customerName, customerEmail) as customerName, mailboxes.name as mailbox, preview
        from tickets left join mailboxes on mailboxes.id = mailboxId where tickets.id = ${ticketId}`,
  );
