/** Tickets that nobody has, and who answered their senders before. */
import { all, anyOf, sql } from '#server/core/database.ts';
import { takersAmong } from '#server/domains/mail/public/assignment.ts';
import { namedMembers } from '#server/domains/people/public/members.ts';
import type { ReviewCandidate } from '#shared/records/qimo-reviews.ts';
import { isStillSuggested } from './dismissals.ts';
import { eachSender, evidenceOf, type Found, type Look, MOST_EVIDENCE, MOST_LISTED } from './groups.ts';
import { readOnce, type Written } from './read-once.ts';

/** Who waits longest. What is given out makes room for the others. */
const MOST_LOOKED_AT = MOST_LISTED;
/** Of one sender, such as a machine that writes all the time. */
const MOST_EARLIER = 10;
/**
 * Applied after sorting, so those who answered least fall away.
 */
const MOST_CANDIDATES = 5;

type Waiting = { id: string; rowKey: number; sender: string; mailboxId: string | null };
/** One of the sender's latest tickets, and who answered it. */
type Answered = { sender: string; rowKey: number; people: string[] };

/** `earlier`: what is shown as evidence, by its `rowKey`. */
type Suggested = Found & { earlier: number[] };

/** `others`: tickets that are suggested for something else. */
export async function ownersToChoose(
  look: Look,
  others: ReadonlySet<string>,
): Promise<{ clear: Found[]; unclear: Found[] }> {
  const { member, visible, pause } = look;
  // The longest wait comes first. Tickets in `others` are taken out only after the limit, so fewer
  // than `MOST_LOOKED_AT` can remain.
  const waiting = all<Waiting>(
    sql`select id, rowKey, customerEmail as sender, mailboxId from tickets
        where ${visible} and inboxView = 'needs_reply' and assigneeId is null
          and customerEmail is not null and not liveChat and product is null and ${isStillSuggested('owner')}
        order by lastMessageAt, rowKey limit ${MOST_LOOKED_AT}`,
  ).filter(({ id }) => !others.has(id));
  await pause();
  // Each sender once, however many of their tickets wait.
  const answered = await answeredBefore(look, [...new Set(waiting.map(({ sender }) => sender))]);
  await pause();
  // Everybody who answered any of these senders. Names, open tickets and takers are then looked up
  // for all of them together instead of for each ticket.
  const people = [...new Set([...answered.values()].flat().flatMap((ticket) => ticket.people))];
  const names = new Map(namedMembers(member.organizationId, people).map((one) => [one.membershipId, one]));
  const open = openTicketsOf(member.organizationId, people);
  // Takers by mailbox, asked for once each; tickets without a mailbox share the key null.
  const takers = new Map<string | null, string[]>();
  const takersOf = (mailboxId: string | null) => {
    const known = takers.get(mailboxId) ?? takersAmong(mailboxId, people);
    takers.set(mailboxId, known);
    return known;
  };

  const [clear, unclear]: [Suggested[], Suggested[]] = [[], []];
  for (const { id: ticketId, rowKey, sender, mailboxId } of waiting) {
    const earlier = answered.get(sender) ?? [];
    // Candidates are those who can take from this mailbox, have a name here and answered the
    // sender at least once. `handled` counts tickets, not messages, so it cannot exceed
    // `MOST_EARLIER`. Equals keep the order of the takers.
    const candidates = takersOf(mailboxId)
      .flatMap((id): ReviewCandidate[] => {
        const person = names.get(id);
        const handled = earlier.filter((ticket) => ticket.people.includes(id)).length;
        return person && handled > 0 ? [{ person, handled, openTickets: open.get(id) ?? 0 }] : [];
      })
      .toSorted((one, other) => other.handled - one.handled)
      .slice(0, MOST_CANDIDATES);
    const [first, second] = candidates;
    // Without a candidate the ticket appears in neither list.
    if (!first) continue;
    // Clear means alone, or at least twice as many as the next: 4 against 2 is clear, 3 against 2
    // is not. Only a clear ticket gets an `owner`; an unclear one leaves the choice among the
    // candidates.
    const isClear = !second || first.handled >= 2 * second.handled;
    const list = isClear ? clear : unclear;
    list.push({
      ticketId,
      candidates,
      owner: isClear ? { person: first.person } : null,
      earlier: earlier
        .map((ticket) => ticket.rowKey)
        .filter((one) => one !== rowKey)
        .slice(0, MOST_EVIDENCE),
      reason: isClear
        ? saidOf(first)
        : `${first.person.name} and ${second?.person.name} both answered this sender before.`,
    });
  }
  // One query for the evidence of both lists.
  const evidence = evidenceOf([...clear, ...unclear].flatMap(({ earlier }) => earlier));
  // Swaps the row keys for the tickets they stand for; a key without a ticket is left out.
  const withEvidence = ({ earlier, ...found }: Suggested): Found => ({
    ...found,
    evidence: earlier.flatMap((one) => evidence.get(one) ?? []),
  });
  return { clear: clear.map(withEvidence), unclear: unclear.map(withEvidence) };
}

const saidOf = ({ person: { name }, handled }: ReviewCandidate): string =>
  handled === 1
    ? `${name} answered this sender before.`
    : `${name} answered this sender ${handled} times before.`;

type Earlier = Written & { sender: string; rowKey: number };

/**
 * Who answered a ticket, kept between calls. An empty list is an answer as well: nobody did.
 */
const answerers = readOnce<string[]>();
/** So many are looked up before others get their turn. */
const AT_ONCE = 200;

/** Of each sender's latest tickets, as far as the reader sees them, those that somebody answered. */
async function answeredBefore(look: Look, senders: readonly string[]): Promise<Map<string, Answered[]>> {
  // The newest first. Grouping keeps this order, and the evidence relies on it when it takes the
  // first few of each sender.
  const earlier = all<Earlier>(
    sql`select sender.value as sender, earlier.rowKey, earlier.id, messageCount, lastMessageAt
        from ${eachSender(look, senders, sql`true`, MOST_EARLIER)} order by earlier.rowKey desc`,
  );
  const people = new Map(earlier.map((ticket) => [ticket.id, answerers.of(ticket)]));
  // An empty list is truthy, so tickets known to have no answer are not read again.
  const unread = earlier.filter(({ id }) => !people.get(id));
  // 450 unread tickets are read as 200, 200 and 50, with a pause after each part.
  for (let first = 0; first < unread.length; first += AT_ONCE) {
    for (const [id, found] of readAnswerers(unread.slice(first, first + AT_ONCE))) people.set(id, found);
    await look.pause();
  }
  const answered = earlier
    .map(({ id, sender, rowKey }) => ({ sender, rowKey, people: people.get(id) ?? [] }))
    .filter((ticket) => ticket.people.length > 0);
  return Map.groupBy(answered, ({ sender }) => sender);
}

/**
 * Gives an entry for every ticket passed in, also for those without an answer, so that these are
 * remembered too.
 */
function readAnswerers(tickets: readonly Earlier[]): [ticketId: string, people: string[]][] {
  const ids = tickets.map(({ id }) => id);
  // `cross join` makes SQLite start from the ids and look up the messages of each, instead of
  // going through all messages. `distinct` leaves one row for each person and ticket, however
  // often they wrote.
  const rows = all<{ ticketId: string; person: string }>(
    sql`select distinct ticketId, authorId as person from json_each(${JSON.stringify(ids)})
          cross join ticketMessages on ticketId = value and kind = 'out' and authorId is not null`,
  );
  const people = Map.groupBy(rows, ({ ticketId }) => ticketId);
  return tickets.map((ticket) => [
    ticket.id,
    answerers.keep(
      ticket,
      (people.get(ticket.id) ?? []).map(({ person }) => person),
    ),
  ]);
}

/**
 * Counts across the whole organization, not just what the reader sees. Whoever has no open ticket
 * is missing from the map, and the caller takes that as 0.
 */
function openTicketsOf(organizationId: string, people: readonly string[]): Map<string, number> {
  const rows = all<{ id: string; open: number }>(
    sql`select assigneeId as id, count(*) as open from tickets
        where organizationId = ${organizationId} and inboxView in ('needs_reply', 'waiting', 'snoozed')
          and assigneeId in ${anyOf(people)} group by assigneeId`,
  );
  return new Map(rows.map(({ id, open }) => [id, open]));
}
