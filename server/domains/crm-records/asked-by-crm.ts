/** What the CRM asks and tells us, with the key that connects it. */
import type { z } from 'zod';
import { now } from '#server/core/clock.ts';
import { all, get, insert, type Sql, sql, write } from '#server/core/database.ts';
import { Refusal } from '#server/core/refusal.ts';
import { readJson } from '#server/core/requests/bodies.ts';
import { bearerToken, checked, openRoute } from '#server/core/routes.ts';
import { asClient, knownClients } from '#server/domains/crm/public/clients.ts';
import { type LinkRow, linkWithKey } from '#server/domains/crm/public/link.ts';
import { clientAnswered } from '#server/domains/tickets/public/clients.ts';
import {
  type CrmQuoteAnswer,
  type CrmQuoteOutcome,
  crmMailboxesRule,
  crmQuoteAnswerRule,
} from '#shared/rules/crm-exchange.ts';
import { moneyWith } from '#shared/texts/money.ts';

/**
 * Both routes are open ones, with no signed-in member: the key in the bearer token decides which
 * organization is meant. Nothing in the body or the path can name another.
 */
export const routesForCrm = [
  openRoute(
    'GET',
    '/api/crm/inboxes',
    (request): z.input<typeof crmMailboxesRule> => ({
      inboxes: inboxesOf(needCrm(request).organizationId, isShared),
    }),
  ),
  openRoute('POST', '/api/crm/quote-answers', async (request): Promise<CrmQuoteOutcome> => {
    // Comes before the body is read, so a caller without a known key gets 401 whatever it sends.
    // The call inside the write finds the organization that is then used.
    needCrm(request);
    const answer = checked(crmQuoteAnswerRule, await readJson(request));
    // The link may have ended while the answer came.
    return write(() => takeAnswer(needCrm(request), answer));
  }),
];

function needCrm(request: Request): LinkRow {
  // A request without a bearer token is looked up as an empty key, and so ends in the same refusal
  // as a wrong one.
  const link = linkWithKey(bearerToken(request) ?? '');
  if (link) return link;
  throw new Refusal(401, 'unknown_key', 'This connection key is not known here.');
}

type Inbox = { id: string; name: string; address: string };

/** Nobody there sends from a colleague's own. */
const isShared = sql`(access <> 'chosen'
    or (select count(*) from mailboxPeople where mailboxPeople.mailboxId = mailboxes.id) > 1)`;

/**
 * The comparison in the order is 0 or 1, so mailboxes with chosen people come after the others,
 * and the oldest leads within each group. takeAnswer relies on this when it falls back to the
 * first.
 */
const inboxesOf = (organizationId: string, which: Sql): Inbox[] =>
  all(
    sql`select id, name, address from mailboxes
        where organizationId = ${organizationId} and removedAt is null and status <> 'pending_approval' and ${which}
        order by access = 'chosen', createdAt, name limit 50`,
  );

/** The same answer is taken once, however often it comes. */
function takeAnswer({ organizationId }: LinkRow, answer: CrmQuoteAnswer): CrmQuoteOutcome {
  const { id, client, to, name, mailboxId } = answer;
  const known = get<{ ticketId: string }>(
    sql`select ticketId from crmAnswers where id = ${id} and organizationId = ${organizationId}`,
  );
  // A repeat gets the ticket of the first time and adds no second message to it.
  if (known) return { ok: true, ticketId: known.ticketId };
  // The mailbox that the answer names goes first, even if it is not shared. Once it is removed or
  // waits for approval, the first shared one steps in.
  const [inbox] = [
    ...inboxesOf(organizationId, sql`mailboxes.id = ${mailboxId}`),
    ...inboxesOf(organizationId, isShared),
  ];
  // Nothing is noted in this case, so the same answer can still be taken when it comes again
  // later.
  if (!inbox) return { ok: false, error: 'There is no mailbox in Halvo Varno yet.' };
  const ticketId = clientAnswered({
    organizationId,
    ticketId: answer.ticketId,
    mailboxId: inbox.id,
    subject: subjectOf(answer),
    text: wordsOf(answer),
    from: { name: name || client?.name || null, email: to },
    client: client && {
      ...asClient({ id: client.id, title: client.name, url: '' }),
      url: pageOf(organizationId, answer),
    },
  });
  // Must stay in the same write as the message: this row is what makes a repeat harmless.
  insert('crmAnswers', { id, organizationId, ticketId, at: now() });
  return { ok: true, ticketId };
}

/** The page of the client there, as far as it is known here. */
const pageOf = (organizationId: string, { client, to }: CrmQuoteAnswer): string | null =>
  knownClients(organizationId, to).clients.find(({ id }) => id === client?.id.toLowerCase())?.url ?? null;

const DID: Record<CrmQuoteAnswer['kind'], string> = {
  accepted: 'accepted',
  declined: 'declined',
  changes: 'asked for changes to',
  deposit_paid: 'paid the deposit for',
};

const subjectOf = ({ kind, quote: { word, number } }: CrmQuoteAnswer) =>
  ({
    accepted: `${word} ${number} accepted`,
    declined: `${word} ${number} declined`,
    changes: `Changes to ${word.toLowerCase()} ${number}`,
    deposit_paid: `Deposit paid for ${word.toLowerCase()} ${number}`,
  })[kind];

/** In English, as all that this server writes itself. */
function wordsOf(answer: CrmQuoteAnswer): string {
  const { kind, quote, client, name, note, amountMinor, currency } = answer;
  // An amount of 0 is still shown; null alone leaves out the brackets.
  const amount = amountMinor === null ? '' : ` (${moneyText(amountMinor, currency)})`;
  const who = name || client?.name || 'The client';
  // With kind "changes", word "Quote", number "7" and the client Helen, this gives "Helen asked
  // for changes to quote 7."
  const sentence = `${who} ${DID[kind]} ${quote.word.toLowerCase()} ${quote.number}${amount}.`;
  return [sentence, note, quote.url].filter(Boolean).join('\n\n');
}

function moneyText(minor: number, currency: string): string {
  try {
    // Intl throws on a currency code that is not three letters, and the answer should not be lost
    // over that.
    return moneyWith(new Intl.NumberFormat('en', { style: 'currency', currency }), minor);
  } catch {
    // 12050 with the code "EURO" becomes "120.5 EURO".
    return `${minor / 100} ${currency}`;
  }
}
