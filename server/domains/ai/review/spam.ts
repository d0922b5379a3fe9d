/** E-mails from senders whose earlier ones the team marked as spam, and rules that would keep the next ones away. */
import type { Member } from '#server/core/accounts.ts';
import { all, anyOf, get, sql } from '#server/core/database.ts';
import { isSharedDomain } from '#server/domains/mail/public/shared-domains.ts';
import { ticketLines } from '#server/domains/tickets/public/ticket-lines.ts';
import type { SpamRuleProposal } from '#shared/records/qimo-reviews.ts';
import type { RuleCondition } from '#shared/rules/sorting-rules.ts';
import { catches, hasRule, isLately, MOST_MATCHES } from '../asks/rule-offers.ts';
import { eachSender, evidenceOf, type Found, type Look, MOST_EVIDENCE, MOST_LISTED } from './groups.ts';

/**
 * Looks no further than the newest 400 tickets, however many are open. A suspect older than those
 * is not listed.
 */
const MOST_LOOKED_AT = 400;

type Suspect = { id: string; sender: string };

/**
 * Works in three steps: which new tickets have a sender with spam, which earlier spam the reader
 * may see as evidence, and whether the same sender also wrote something that is not spam.
 */
export function suspectedSpam(look: Look): Found[] {
  const { member, visible, whose } = look;
  // First which are new, from the index alone.
  const newest = sql`select rowKey from tickets
      where ${visible} and ${whose} and inboxView in ('needs_reply', 'automatic')
      order by lastMessageAt desc limit ${MOST_LOOKED_AT}`;
  // The search for marked tickets covers the whole organization, also mailboxes the reader cannot
  // see; such suspects fall out at the end for want of evidence. In the list of dismissed senders,
  // `customerEmail is not null` is needed because a single null makes `not in` true for nobody,
  // and no suspect would be left.
  const suspects = all<Suspect>(
    sql`select id, customerEmail as sender from tickets
        where rowKey in (${newest}) and customerEmail is not null and not liveChat
          and exists (select 1 from tickets as marked where marked.organizationId = tickets.organizationId
            and marked.customerEmail = tickets.customerEmail and marked.status = 'spam')
          -- Whom somebody called legitimate once is left in peace.
          and customerEmail not in (select customerEmail from reviewDismissals cross join tickets on id = ticketId
            where kind = 'spam' and reviewDismissals.organizationId = ${member.organizationId} and customerEmail is not null)
        order by lastMessageAt desc, rowKey desc limit ${MOST_LISTED + 1}`,
  );
  // Several suspects can share a sender, whose history is then looked up once.
  const senders = [...new Set(suspects.map(({ sender }) => sender))];
  const marked = all<{ sender: string; rowKey: number }>(
    sql`select sender.value as sender, earlier.rowKey
        from ${eachSender(look, senders, sql`tickets.status = 'spam'`, MOST_EVIDENCE)} order by earlier.rowKey desc`,
  );
  // Grouping keeps the order of the rows, so each sender's evidence stays newest first.
  const known = Map.groupBy(marked, ({ sender }) => sender);
  const evidence = evidenceOf(marked.map(({ rowKey }) => rowKey));
  // The suspects are not marked as spam yet, so they are left out here; otherwise each would make
  // its own sender look legitimate. One marked e-mail and one new one leave the sender out of this
  // set, while a further ticket that was simply finished puts it in.
  const alsoWrote = new Set(
    all<{ sender: string }>(
      sql`select value as sender from json_each(${JSON.stringify(senders)}) where exists
          (select 1 from tickets where organizationId = ${member.organizationId} and customerEmail = value
            and status <> 'spam' and id not in ${anyOf(suspects.map(({ id }) => id))})`,
    ).map(({ sender }) => sender),
  );
  return suspects.flatMap(({ id, sender }) => {
    const earlier = known.get(sender);
    // It was in a mailbox that the reader does not see.
    if (!earlier) return [];
    return {
      ticketId: id,
      evidence: earlier.flatMap(({ rowKey }) => evidence.get(rowKey) ?? []),
      uncertain: alsoWrote.has(sender),
      reason: alsoWrote.has(sender)
        ? 'Your team marked an email from this sender as spam, but not all of them.'
        : 'Your team marked what this sender wrote before as spam.',
    };
  });
}

/**
 * Limits the senders, not the rules: two senders of one domain can end in a single proposal.
 */
const MOST_RULES = 5;

/** `ticketIds`: what is suggested just now. */
export function rulesAgainst(member: Member, ticketIds: readonly string[]): SpamRuleProposal[] {
  const senders = all<{ sender: string }>(
    sql`select customerEmail as sender from tickets where id in ${anyOf(ticketIds)}
        group by customerEmail order by count(*) desc, sender limit ${MOST_RULES}`,
  ).map(({ sender }) => sender.toLowerCase());
  const conditions = new Map<string, RuleCondition>();
  for (const sender of senders) {
    const domain = sender.slice(sender.lastIndexOf('@') + 1);
    if (isAllSpam(member, domain, ticketIds)) {
      conditions.set(domain, allOf(domain));
    } else conditions.set(sender, { field: 'from', op: 'is', value: sender });
  }
  // Tries each condition on recent tickets, marked or not, so that the person sees what else the
  // rule would have put away. One row beyond `MOST_MATCHES` is read just to tell whether there are
  // more.
  return [...conditions].map(([sender, condition]) => {
    const caught = ticketLines(
      member,
      sql`${catches(condition)} and ${isLately()} and deletedAt is null
          order by lastMessageAt desc, tickets.rowKey desc limit ${MOST_MATCHES + 1}`,
    );
    return {
      sender,
      exists: hasRule(member.organizationId, condition, { status: 'spam' }),
      conditions: [condition],
      matches: caught.slice(0, MOST_MATCHES).map(({ id, number, subject, customer, status }) => ({
        ticket: { id, number, subject, customer, status },
        spam: status === 'spam',
      })),
      more: caught.length > MOST_MATCHES,
    };
  });
}

/**
 * Whether several addresses of a domain wrote, and nothing but spam: a rule against all of it would otherwise put away whoever
 * else is there. Also what the reader does not see counts, since the rule would catch it.
 */
function isAllSpam({ organizationId }: Member, domain: string, suggested: readonly string[]): boolean {
  // At a domain such as gmail.com the addresses have nothing to do with each other, so it is
  // refused before any query.
  if (isSharedDomain(domain)) return false;
  const theirs = sql`organizationId = ${organizationId} and ${catches(allOf(domain))}`;
  // A customer's domain can have thousands, and the first of them tells enough.
  const other = get(
    sql`select 1 from tickets where ${theirs} and status <> 'spam' and id not in ${anyOf(suggested)} limit 1`,
  );
  // The suggested tickets did not count in that query. They are not marked yet, and the e-mail
  // that led to the proposal would otherwise prevent it.
  if (other) return false;
  // Two different addresses are enough to know, so it stops there. With one address the answer is
  // false, and the rule is made against that address alone.
  return all(sql`select distinct customerEmail from tickets where ${theirs} limit 2`).length > 1;
}

const allOf = (domain: string): RuleCondition => ({ field: 'from', op: 'ends_with', value: `@${domain}` });
