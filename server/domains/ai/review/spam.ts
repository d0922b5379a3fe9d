/** E-mails from senders whose earlier ones the team marked as spam, and rules that would keep the next ones away. */
import type { Member } from '#server/core/accounts.ts';
import { fromNow } from '#server/core/clock.ts';
import { all, anyOf, get, sql } from '#server/core/database.ts';
import { isSharedDomain } from '#server/domains/mail/public/shared-domains.ts';
import { visibleTickets } from '#server/domains/tickets/public/access.ts';
import { ticketLines } from '#server/domains/tickets/public/ticket-lines.ts';
import type { SpamRuleProposal } from '#shared/records/qimo-reviews.ts';
import type { RuleCondition } from '#shared/rules/sorting-rules.ts';
import { catches, hasRule } from '../asks/rule-offers.ts';
import { type Found, type Look, MOST_LISTED, ticketsOfSender } from './groups.ts';

const MOST_LOOKED_AT = 400;

type Suspect = { id: string; sender: string };

export function suspectedSpam({ member, whose }: Look): Found[] {
  // First which are new, from the index alone.
  const newest = sql`select rowKey from tickets
      where ${visibleTickets(member)} and ${whose} and inboxView in ('needs_reply', 'automatic')
      order by lastMessageAt desc limit ${MOST_LOOKED_AT}`;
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
  const ids = suspects.map(({ id }) => id);
  return suspects.flatMap(({ id, sender }) => {
    const evidence = ticketsOfSender(member, sender, sql`status = 'spam'`);
    const [latest] = evidence;
    if (!latest) return [];
    const alsoWrote = get(
      sql`select 1 from tickets where organizationId = ${member.organizationId} and customerEmail = ${sender}
            and status <> 'spam' and id not in ${anyOf(ids)} limit 1`,
    );
    return {
      ticketId: id,
      evidence,
      uncertain: alsoWrote !== undefined,
      reason: alsoWrote
        ? 'Your team marked an email from this sender as spam, but not all of them.'
        : 'Your team marked what this sender wrote before as spam.',
    };
  });
}

const MOST_RULES = 5;
const MOST_MATCHES = 50;
const LATELY_MS = 90 * 86_400_000;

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
  return [...conditions].map(([sender, condition]) => {
    const caught = ticketLines(
      member,
      sql`${catches(condition)} and lastMessageAt > ${fromNow(-LATELY_MS)} and deletedAt is null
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
  if (isSharedDomain(domain)) return false;
  const row = get<{ addresses: number; others: number }>(
    sql`select count(distinct customerEmail) as addresses,
          count(*) filter (where status <> 'spam' and id not in ${anyOf(suggested)}) as others
        from tickets where organizationId = ${organizationId} and ${catches(allOf(domain))}`,
  );
  return row !== undefined && row.addresses > 1 && row.others === 0;
}

const allOf = (domain: string): RuleCondition => ({ field: 'from', op: 'ends_with', value: `@${domain}` });
