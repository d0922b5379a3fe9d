/** The numbers beside the inbox and its views. */
import type { Member } from '#server/core/accounts.ts';
import { get, type Sql, sql } from '#server/core/database.ts';
import type { InboxWhose, TicketCounts } from '#shared/records/tickets.ts';
import { visibleTickets } from '../public/access.ts';
import { waitingDrafts } from '../replies/drafts.ts';
import { savedWhose } from './inbox-whose.ts';
import { assignedTo } from './list.ts';

export function ticketCounts(member: Member): TicketCounts {
  // Undefined when there is no usable choice; chosen is then null rather than 0, so the two can be
  // told apart.
  const whose = savedWhose(member);
  const needsReply = sql`inboxView = 'needs_reply'`;
  const inView = (view: string) => sql`count(*) filter (where inboxView = ${view})`;
  // One pass over the tickets gives all these numbers. The first two are parts of needs_reply: of
  // 5 that need a reply, 2 may be the person's own and 1 nobody's, which leaves 2 with others.
  const counts = get<Omit<TicketCounts, 'drafts'>>(
    sql`select
          count(*) filter (where ${needsReply} and assigneeId = ${member.membershipId}) as mine,
          count(*) filter (where ${needsReply} and assigneeId is null) as unassigned,
          ${inView('needs_reply')} as needs_reply,
          ${whose ? sql`count(*) filter (where ${needsReply} and ${chosenBy(whose, member)})` : sql`null`} as chosen,
          ${inView('waiting')} as waiting,
          ${inView('automatic')} as automatic,
          ${inView('spam')} as spam,
          ${inView('snoozed')} as snoozed,
          ${inView('deleted')} as deleted
        from tickets
        -- Most tickets are done, and nothing counts those.
        where ${visibleTickets(member)}
          and inboxView in ('needs_reply', 'waiting', 'automatic', 'spam', 'snoozed', 'deleted')`,
  );
  // Counted apart, since a draft may belong to a done ticket, which the query above passes over.
  const drafts = get<{ drafts: number }>(
    sql`select count(*) as drafts from ${waitingDrafts(member.organizationId)} as waiting cross join tickets on tickets.id = ticketId
        where inboxView <> 'deleted' and ${visibleTickets(member)}`,
  );
  // A count without "group by" gives a row even when no ticket matches, so this mainly narrows the
  // types.
  if (!counts || !drafts) throw new Error('Counting always answers a row.');
  return { ...counts, ...drafts };
}

/** Whose tickets the person's inbox shows. */
function chosenBy({ whose, people, unassigned }: InboxWhose, member: Member): Sql {
  if (whose === 'all') return sql`true`;
  // A choice such as 'me' goes on as it stands, because assignedTo puts the membership in its
  // place.
  if (whose !== 'people') return assignedTo([whose], member);
  return assignedTo(
    [...people.map(({ membershipId }) => membershipId), ...(unassigned ? ['none'] : [])],
    member,
  );
}
