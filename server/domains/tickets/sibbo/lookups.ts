/** What Sibbo finds among the tickets that its person sees: the same as they would by searching themselves. */

import type { Member } from '#server/core/accounts.ts';
import { fromAreas } from '#server/core/areas.ts';
import type { SibboLookups } from '#server/core/assistant.ts';
import { all, anyOf, get, sql } from '#server/core/database.ts';
import { daysAfter, startOfDay } from '#server/core/days.ts';
import { forbidden } from '#server/core/refusal.ts';
import { hiddenMailboxes } from '#server/domains/mail/public/access.ts';
import { shownText } from '#server/domains/mail/public/shown-text.ts';
import { firstNameOf, membersWho } from '#server/domains/people/public/members.ts';
import { countingDays, timezoneOf, todayOf } from '#server/domains/settings/public/vavado-settings.ts';
import type { TicketListItem } from '#shared/records/tickets.ts';
import type { LookupData, NamedRef, TicketBrief } from '#shared/rules/sibbo-lookups.ts';
import type { TicketListQuery } from '#shared/rules/tickets.ts';
import { shorten } from '#shared/texts/shorten.ts';
import { splitQuoted } from '#shared/vocabulary/quoted-text.ts';
import { type LookupView, sibboAgentLimits as limits } from '#shared/vocabulary/sibbo.ts';
import { ticketCounts } from '../inbox/counts.ts';
import { listItems, listTickets } from '../inbox/list.ts';
import { visibleTicket, visibleTickets } from '../public/access.ts';
import { draftOf } from '../replies/drafts.ts';
import { MESSAGE_ROWS } from '../tables.ts';
import { remindersOf } from '../ticket/reminders.ts';

/**
 * Answers three questions: a search, one ticket with its messages, and the state of the inbox.
 * What a member may not see is kept out by `needSight`, `visibleTicket` and the conditions within
 * the queries. Searching and reading both turn list items into briefs with `asBriefs`, which adds
 * the days of waiting and a preview made from the latest message. Names and texts are cut to a
 * length before they leave. The previews stay in a map that all calls in this process share.
 */
const VIEWS: Record<LookupView, Pick<TicketListQuery, 'view' | 'assignee'>> = {
  needs_reply: { view: 'needs_reply' },
  mine: { view: 'needs_reply', assignee: 'me' },
  new: { view: 'needs_reply', assignee: 'none' },
  waiting: { view: 'waiting' },
  all: { view: 'all' },
};

export const ticketLookups: SibboLookups = {
  'tickets.search': (member, { view, words, clientId, limit }) => {
    needSight(member);
    // `mine` becomes the view `needs_reply` with the assignee `me`. Empty `words` are left out, so
    // that the view is listed without a search.
    const { data, next } = listTickets(member, {
      ...VIEWS[view],
      ...(words && { q: words, match: 'words' }),
      ...(clientId && { clientId }),
      limit,
    });
    // Says only that there are further ones, not how many.
    return { tickets: asBriefs(member, data), more: next !== null };
  },

  'ticket.read': (member, { ticketId }) => {
    // Called for its check alone, and first: the messages, the draft and the list item below are
    // fetched by the ticket's id without asking what this member may see.
    visibleTicket(ticketId, member);
    const [ticket] = asBriefs(
      member,
      listItems(member.organizationId, sql`select rowKey from tickets where id = ${ticketId}`),
    );
    // The check above has passed, so a missing item is an error of the program and not a refusal.
    if (!ticket) throw new Error('A ticket that somebody sees is there.');
    // Who may not work on tickets gets null, the same as if there were no draft.
    const draft = member.permissions.includes('ticket.work') ? draftOf(ticketId) : null;
    // `slice` counts UTF-16 units and can cut an emoji in half. `toWellFormed` replaces the half
    // that is left, which would not be valid text.
    return {
      ticket,
      messages: messagesOf(ticketId),
      draft: draft && !draft.noReply ? draft.text.slice(0, limits.body).toWellFormed() : null,
      reminders: remindersOf(ticketId, member.membershipId)
        .slice(0, 10)
        .map(({ at }) => ({ at })),
    };
  },

  'inbox.overview': (member) => {
    needSight(member);
    const { organizationId } = member;
    const { needs_reply: needsReply, mine, unassigned, waiting, drafts } = ticketCounts(member);
    return {
      counts: { needsReply, mine, unassigned, waiting, drafts, newSinceYesterday: newSinceYesterday(member) },
      people: peopleOf(member),
      categories: namedOnes(
        sql`select id, name from categories where organizationId = ${organizationId} order by position limit 50`,
      ),
      mailboxes: namedOnes(
        sql`select id, name from mailboxes where organizationId = ${organizationId} and removedAt is null
              and id not in ${anyOf(hiddenMailboxes(member))} order by name limit 50`,
      ),
    };
  },
};

/**
 * For the lookups that ask about no single ticket. `ticket.read` has `visibleTicket` instead.
 */
function needSight({ permissions }: Member): void {
  if (!permissions.includes('ticket.view')) throw forbidden();
}

/**
 * Passes on the id and name alone, whatever else the query selects.
 */
const namedOnes = (query: ReturnType<typeof sql>): NamedRef[] =>
  all<NamedRef>(query).map(({ id, name }) => ({ id, name: shorten(name, 160) }));

/**
 * Fetches the previews for all tickets at once, not one by one. A customer with an empty name goes
 * by their address, and a draft that says no reply is needed does not count as one. A ticket
 * without messages has an empty preview.
 */
function asBriefs({ organizationId }: Member, tickets: readonly TicketListItem[]): TicketBrief[] {
  const daysSince = countingDays(organizationId);
  const previews = shownPreviews(tickets.map(({ id }) => id));
  return tickets.map((ticket) => {
    const { id, assignee, category, customer, client, lastMessageAt } = ticket;
    return {
      id,
      number: ticket.number,
      subject: shorten(ticket.subject, 300),
      status: ticket.status,
      priority: ticket.priority,
      assignee: assignee && { id: assignee.membershipId, firstName: shorten(firstNameOf(assignee.name), 80) },
      category: category && { id: category.id, name: shorten(category.name, 160) },
      customer: customer && shorten(customer.name || customer.email || '', 80),
      client: client && { id: client.id, name: shorten(client.name, 160) },
      waitingDays: daysSince(lastMessageAt),
      hasDraft: ticket.draftBy !== null && !ticket.draftNoReply,
      preview: previews.get(id) ?? '',
    };
  });
}

type Written = { text: string; html: string | null };

/** By the message. What was written stays as it is, people ask about the same tickets all day, and reading HTML takes long. */
const previews = new Map<string, string>();
/**
 * Looked at before a call adds its own, so the map can grow past it: 4990 and 30 new ones make
 * 5020, and the next call starts from nothing.
 */
const MOST_PREVIEWS = 5000;

/** How the latest message of each begins. The inbox's own previews may hold words that no reader of the e-mail sees. */
function shownPreviews(ticketIds: readonly string[]): Map<string, string> {
  // Only here, before anything is looked up: emptied further down, it would lose previews that
  // this call has counted as known, and they would come out empty.
  if (previews.size > MOST_PREVIEWS) previews.clear();
  // The messages of a ticket have a range of row keys to themselves, so the latest is the highest
  // key in it. Were `MESSAGE_ROWS` 100, the ticket with row key 7 would have 700 to 799. A ticket
  // without messages finds no key and is missing from `latest`.
  const latest = all<{ ticketId: string; id: string }>(
    sql`select ticketId, id from ticketMessages where rowKey in
          (select (select max(rowKey) from ticketMessages
              where rowKey between tickets.rowKey * ${MESSAGE_ROWS} and tickets.rowKey * ${MESSAGE_ROWS} + ${MESSAGE_ROWS - 1})
            from tickets where id in ${anyOf(ticketIds)})`,
  );
  // Only messages without a preview have their text and HTML read. A new message has a new id, so
  // an old preview cannot stand in for it.
  const unread = latest.flatMap(({ id }) => (previews.has(id) ? [] : id));
  const messages = all<Written & { id: string }>(
    sql`select id, text, html from ticketMessages where id in ${anyOf(unread)}`,
  );
  // `freshWords` asks for three times the length, because quoted text and runs of spaces are taken
  // out before the final cut. For 100 characters it starts from 300.
  for (const { id, ...message } of messages) previews.set(id, freshWords(message, limits.preview));
  return new Map(latest.map(({ ticketId, id }) => [ticketId, previews.get(id) ?? '']));
}

/** Without what it quotes of earlier ones. */
const freshWords = (message: Written, most: number): string =>
  shorten(splitQuoted(shownText(message, 3 * most)).fresh.replaceAll(/[ \t]+/g, ' '), most);

/** What the customer and the team wrote to each other, in the words that people see. What the team says among itself stays there. */
function messagesOf(ticketId: string): LookupData<'ticket.read'>['messages'] {
  // The left joins keep messages without an author among the members; they go by `fromName`.
  // Automatic replies are left out before the limit applies, so they take no places.
  const newest = all<{
    kind: 'in' | 'out';
    who: string | null;
    at: string;
    text: string;
    html: string | null;
  }>(
    sql`select kind, coalesce(displayName, fromName) as who, ticketMessages.at, text, html
        from ticketMessages
          left join memberships on memberships.id = authorId left join users on users.id = userId
        where ticketId = ${ticketId} and not autoReply order by rowKey desc limit ${limits.messages}`,
  );
  // The query takes the newest first so that the limit drops the oldest. Of five messages with a
  // limit of three it gives 5, 4, 3, and this makes it 3, 4, 5.
  return newest.toReversed().map(({ kind, who, at, text, html }) => ({
    from: kind === 'in' ? 'customer' : 'team',
    who: who && shorten(who, 80),
    at,
    text: freshWords({ text, html }, limits.messageText),
  }));
}

function newSinceYesterday(member: Member): number {
  const { organizationId } = member;
  // Midnight where the organization is, then compared in UTC: two hours ahead of it, yesterday
  // begins at 22:00 UTC on the day before. The ticket itself has to be that new, not only its last
  // message.
  const yesterday = startOfDay(daysAfter(todayOf(organizationId), -1), timezoneOf(organizationId));
  const row = get<{ count: number }>(
    sql`select count(*) as count from tickets
        where ${visibleTickets(member)} and inboxView in ('needs_reply', 'waiting', 'automatic')
          and lastMessageAt >= ${new Date(yesterday).toISOString()} and createdAt >= ${new Date(yesterday).toISOString()}`,
  );
  return row?.count ?? 0;
}

/** With what they have just now: whoever gives a ticket out wants to know who knows about such things. */
function peopleOf(member: Member): LookupData<'inbox.overview'>['people'] {
  const { organizationId, membershipId } = member;
  // The member who asks comes first, if they may work on tickets, and so is not cut off by the
  // limit in a large team.
  const people = all<{ id: string; name: string }>(
    sql`select members.id, displayName as name from members join users on users.id = userId
        where organizationId = ${organizationId} and ${membersWho('ticket.work')}
        order by members.id = ${membershipId} desc, displayName limit ${limits.team}`,
  );
  // One row for each assignee and category, the largest first. The order counts waiting tickets
  // too, `toAnswer` does not. Only tickets that the asking member sees are counted, so a colleague
  // may have more.
  const open = all<{ assigneeId: string; category: string | null; toAnswer: number }>(
    sql`select assigneeId, categories.name as category, count(*) filter (where inboxView = 'needs_reply') as toAnswer
        from tickets left join categories on categories.id = categoryId
        where ${visibleTickets(member)} and inboxView in ('needs_reply', 'waiting') and assigneeId is not null
        group by assigneeId, categoryId order by count(*) desc`,
  );
  // Keeps the order of the rows, so each person's categories stay sorted by size.
  const theirs = Map.groupBy(open, ({ assigneeId }) => assigneeId);
  // If two areas say something about the same person, the later one replaces the earlier.
  const handles = new Map(fromAreas('personHandles').flatMap(([, handled]) => [...handled(organizationId)]));
  return people.map(({ id, name }) => {
    const groups = theirs.get(id) ?? [];
    // Somebody with 3 to answer and 2 waiting in Billing, and 4 to answer without a category, has
    // 3 + 4 = 7 `openTickets` and only Billing in `recentCategories`. Somebody with no such
    // tickets gets 0 and an empty list.
    return {
      id,
      firstName: shorten(firstNameOf(name), 80),
      me: id === membershipId,
      handles: shorten(handles.get(id) ?? '', limits.handles) || null,
      openTickets: groups.reduce((sum, { toAnswer }) => sum + toAnswer, 0),
      recentCategories: groups
        .flatMap(({ category }) => (category === null ? [] : shorten(category, 80)))
        .slice(0, limits.recentCategories),
    };
  });
}
