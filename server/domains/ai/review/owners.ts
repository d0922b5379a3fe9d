/** Tickets that nobody has, and who answered their senders before. */
import type { Member } from '#server/core/accounts.ts';
import { all, anyOf, sql } from '#server/core/database.ts';
import { takersAmong } from '#server/domains/mail/public/assignment.ts';
import { namedMembers } from '#server/domains/people/public/members.ts';
import { visibleTickets } from '#server/domains/tickets/public/access.ts';
import type { ReviewCandidate } from '#shared/records/qimo-reviews.ts';
import { isStillSuggested } from './dismissals.ts';
import { type Found, MOST_LISTED, ticketsOfSender } from './groups.ts';

const MOST_LOOKED_AT = 300;
/** Of one sender, such as a machine that writes all the time. */
const MOST_EARLIER = 20;
const MOST_CANDIDATES = 5;

type Waiting = { id: string; sender: string; mailboxId: string | null };
type Answered = { sender: string; person: string; handled: number };

const wasAnswered = sql`exists (select 1 from ticketMessages
    where ticketId = tickets.id and kind = 'out' and authorId is not null)`;

/** `others`: tickets that are suggested for something else. */
export function ownersToChoose(
  member: Member,
  others: ReadonlySet<string>,
): { clear: Found[]; unclear: Found[] } {
  const waiting = all<Waiting>(
    sql`select id, customerEmail as sender, mailboxId from tickets
        where ${visibleTickets(member)} and inboxView = 'needs_reply' and assigneeId is null
          and customerEmail is not null and not liveChat and product is null and ${isStillSuggested('owner')}
        order by lastMessageAt, rowKey limit ${MOST_LOOKED_AT}`,
  ).filter(({ id }) => !others.has(id));
  const answered = Map.groupBy(
    whoAnswered(member, new Set(waiting.map(({ sender }) => sender))),
    ({ sender }) => sender,
  );
  const people = [...new Set([...answered.values()].flat().map(({ person }) => person))];
  const names = new Map(namedMembers(member.organizationId, people).map((one) => [one.membershipId, one]));
  const open = openTicketsOf(member.organizationId, people);
  const takers = new Map<string | null, Set<string>>();
  const takersOf = (mailboxId: string | null) => {
    const known = takers.get(mailboxId) ?? new Set(takersAmong(mailboxId, people));
    takers.set(mailboxId, known);
    return known;
  };

  const [clear, unclear]: [Found[], Found[]] = [[], []];
  for (const { id: ticketId, sender, mailboxId } of waiting) {
    const candidates: ReviewCandidate[] = (answered.get(sender) ?? [])
      .filter(({ person }) => takersOf(mailboxId).has(person))
      .toSorted((one, other) => other.handled - one.handled)
      .slice(0, MOST_CANDIDATES)
      .flatMap(({ person, handled }) => {
        const named = names.get(person);
        return named ? { person: named, handled, openTickets: open.get(person) ?? 0 } : [];
      });
    const [first, second] = candidates;
    if (!first) continue;
    const isClear = !second || first.handled >= 2 * second.handled;
    const list = isClear ? clear : unclear;
    if (list.length > MOST_LISTED) continue;
    list.push({
      ticketId,
      candidates,
      owner: isClear ? { person: first.person } : null,
      evidence: ticketsOfSender(member, sender, sql`id <> ${ticketId} and ${wasAnswered}`),
      reason: isClear
        ? saidOf(first)
        : `${first.person.name} and ${second?.person.name} both answered this sender before.`,
    });
  }
  return { clear, unclear };
}

const saidOf = ({ person: { name }, handled }: ReviewCandidate): string =>
  handled === 1
    ? `${name} answered this sender before.`
    : `${name} answered this sender ${handled} times before.`;

/** On how many of each sender's latest tickets, as far as the reader sees them. */
const whoAnswered = (member: Member, senders: ReadonlySet<string>): Answered[] =>
  all<Answered>(
    sql`select senders.value as sender, authorId as person, count(distinct ticketId) as handled
        from json_each(${JSON.stringify([...senders])}) as senders
          cross join tickets on tickets.rowKey in (select earlier.rowKey from tickets as earlier
            where earlier.organizationId = ${member.organizationId} and earlier.customerEmail = senders.value
            order by earlier.rowKey desc limit ${MOST_EARLIER})
          cross join ticketMessages on ticketId = tickets.id and kind = 'out' and authorId is not null
        where ${visibleTickets(member)} group by senders.value, authorId`,
  );

function openTicketsOf(organizationId: string, people: readonly string[]): Map<string, number> {
  const rows = all<{ id: string; open: number }>(
    sql`select assigneeId as id, count(*) as open from tickets
        where organizationId = ${organizationId} and inboxView in ('needs_reply', 'waiting', 'snoozed')
          and assigneeId in ${anyOf(people)} group by assigneeId`,
  );
  return new Map(rows.map(({ id, open }) => [id, open]));
}
