/** Tickets that nobody has, and who answered their senders before. */
import type { Member } from '#server/core/accounts.ts';
import { all, anyOf, sql } from '#server/core/database.ts';
import { takersAmong } from '#server/domains/mail/public/assignment.ts';
import { memberName, namedMembers } from '#server/domains/people/public/members.ts';
import { visibleTickets } from '#server/domains/tickets/public/access.ts';
import type { ReviewCandidate, ReviewEvidence } from '#shared/records/qimo-reviews.ts';
import { isStillSuggested } from './dismissals.ts';
import { type Found, type Look, MOST_LISTED } from './groups.ts';

/** Who waits longest. What is given out makes room for the others. */
const MOST_LOOKED_AT = MOST_LISTED;
/** Of one sender, such as a machine that writes all the time. */
const MOST_EARLIER = 10;
const MOST_CANDIDATES = 5;
const MOST_EVIDENCE = 3;

type Waiting = { id: string; sender: string; mailboxId: string | null };
/** `people`: who answered it. */
type Answered = ReviewEvidence & { people: string[] };

/** `others`: tickets that are suggested for something else. */
export async function ownersToChoose(
  { member, pause }: Look,
  others: ReadonlySet<string>,
): Promise<{ clear: Found[]; unclear: Found[] }> {
  const waiting = all<Waiting>(
    sql`select id, customerEmail as sender, mailboxId from tickets
        where ${visibleTickets(member)} and inboxView = 'needs_reply' and assigneeId is null
          and customerEmail is not null and not liveChat and product is null and ${isStillSuggested('owner')}
        order by lastMessageAt, rowKey limit ${MOST_LOOKED_AT}`,
  ).filter(({ id }) => !others.has(id));
  const answered = new Map<string, Answered[]>();
  for (const { sender } of waiting) {
    if (answered.has(sender)) continue;
    answered.set(sender, answeredBefore(member, sender));
    // oxlint-disable-next-line no-await-in-loop
    await pause();
  }
  const people = [...new Set([...answered.values()].flat().flatMap((ticket) => ticket.people))];
  const names = new Map(namedMembers(member.organizationId, people).map((one) => [one.membershipId, one]));
  const open = openTicketsOf(member.organizationId, people);
  const takers = new Map<string | null, string[]>();
  const takersOf = (mailboxId: string | null) => {
    const known = takers.get(mailboxId) ?? takersAmong(mailboxId, people);
    takers.set(mailboxId, known);
    return known;
  };

  const [clear, unclear]: [Found[], Found[]] = [[], []];
  for (const { id: ticketId, sender, mailboxId } of waiting) {
    const earlier = answered.get(sender) ?? [];
    const candidates = takersOf(mailboxId)
      .flatMap((id): ReviewCandidate[] => {
        const person = names.get(id);
        const handled = earlier.filter((ticket) => ticket.people.includes(id)).length;
        return person && handled > 0 ? [{ person, handled, openTickets: open.get(id) ?? 0 }] : [];
      })
      .toSorted((one, other) => other.handled - one.handled)
      .slice(0, MOST_CANDIDATES);
    const [first, second] = candidates;
    if (!first) continue;
    const isClear = !second || first.handled >= 2 * second.handled;
    const list = isClear ? clear : unclear;
    list.push({
      ticketId,
      candidates,
      owner: isClear ? { person: first.person } : null,
      evidence: earlier
        .filter(({ id }) => id !== ticketId)
        .slice(0, MOST_EVIDENCE)
        .map(({ people: _who, ...ticket }) => ticket),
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

/** The sender's latest tickets that somebody answered, as far as the reader sees them. */
const answeredBefore = (member: Member, sender: string): Answered[] =>
  all<Omit<ReviewEvidence, 'assignee'> & { assignee: string | null; people: string }>(
    sql`select id, number, subject, lastMessageAt as at, ${memberName(sql`assigneeId`)} as assignee,
          (select json_group_array(distinct authorId) from ticketMessages
            where ticketId = tickets.id and kind = 'out' and authorId is not null) as people
        from tickets where ${visibleTickets(member)} and customerEmail = ${sender} and deletedAt is null
        order by rowKey desc limit ${MOST_EARLIER}`,
  )
    .map(({ assignee, people, ...ticket }) => ({
      ...ticket,
      assignee: assignee === null ? null : { name: assignee },
      people: JSON.parse(people) as string[],
    }))
    .filter(({ people }) => people.length > 0);

function openTicketsOf(organizationId: string, people: readonly string[]): Map<string, number> {
  const rows = all<{ id: string; open: number }>(
    sql`select assigneeId as id, count(*) as open from tickets
        where organizationId = ${organizationId} and inboxView in ('needs_reply', 'waiting', 'snoozed')
          and assigneeId in ${anyOf(people)} group by assigneeId`,
  );
  return new Map(rows.map(({ id, open }) => [id, open]));
}
