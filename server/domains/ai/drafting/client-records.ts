/**
 * What a draft may tell a client of their invoices and quotes. It goes to whoever the reply goes to, so all of those addresses
 * have to be the client's own: a stranger can write in somebody's name, have the answer sent elsewhere, or add themselves to the
 * copies. And whoever asks for the draft gets no more to read than the CRM shows them.
 */
import type { Member } from '#server/core/accounts.ts';
import { get, sql } from '#server/core/database.ts';
import { askCrm } from '#server/domains/crm/public/ask.ts';
import { lookUpAddress } from '#server/domains/crm/public/clients.ts';
import { linkOf } from '#server/domains/crm/public/link.ts';
import { answerGoesTo } from '#server/domains/tickets/public/drafting.ts';
import { type CrmSummary, crmSummaryRule } from '#shared/rules/crm-exchange.ts';

const MOST_LINES = 40;

/** Nothing where there is no CRM, or it does not answer: a draft does without. */
export async function clientRecordsFor(member: Member, ticketId: string): Promise<string[]> {
  const ticket = get<{ clientId: string | null }>(sql`select clientId from tickets where id = ${ticketId}`);
  const link = linkOf(member.organizationId);
  const clientId = ticket?.clientId;
  const addresses = answerGoesTo(ticketId);
  if (!clientId || !link || addresses.length === 0 || addresses.length > 5) return [];
  try {
    const owners = await Promise.all(
      addresses.map((address) => lookUpAddress(member.organizationId, address)),
    );
    if (!owners.every((clients) => clients.some(({ id }) => id === clientId))) return [];
    const { summary, moneyHidden } = await askCrm(link, 'GET', `clients/${clientId}/summary`, {
      query: { byUserId: member.userId },
      answer: crmSummaryRule,
      insists: true,
    });
    return summary === null ? [] : linesOf(summary, moneyHidden).slice(0, MOST_LINES);
  } catch (error) {
    console.warn(`A draft does without the client's records. ${error}`);
    return [];
  }
}

function linesOf(
  { invoices, quotes, payments, money }: NonNullable<CrmSummary['summary']>,
  hidden: boolean,
): string[] {
  const amount = (minor: number | null, currency: string) =>
    minor === null || hidden ? '' : `, ${moneyText(minor, currency)}`;
  return [
    ...(money && !hidden && money.owingMinor > 0
      ? [`Owes ${moneyText(money.owingMinor, money.currency)} in all.`]
      : []),
    ...(invoices ?? []).map(
      ({ number, issuedOn, state, totalMinor, currency }) =>
        `Invoice ${number}, issued ${issuedOn}${amount(totalMinor, currency)}: ${state}.`,
    ),
    ...(payments ?? [])
      .filter(({ voided }) => !voided && !hidden)
      .map(
        ({ receivedOn, amountMinor, currency, invoiceNumber }) =>
          `Payment of ${moneyText(amountMinor, currency)} received ${receivedOn}${invoiceNumber ? ` for invoice ${invoiceNumber}` : ''}.`,
      ),
    ...(quotes ?? []).map(
      ({ number, issuedOn, state, validUntil, totalMinor, currency }) =>
        `Estimate ${number}, issued ${issuedOn}${amount(totalMinor, currency)}: ${state}${validUntil ? `, valid until ${validUntil}` : ''}.`,
    ),
  ].map((line) => line.slice(0, 300));
}

function moneyText(minor: number, currency: string): string {
  const format = new Intl.NumberFormat('en', { style: 'currency', currency, currencyDisplay: 'code' });
  return format.format(minor / 10 ** (format.resolvedOptions().maximumFractionDigits ?? 2));
}
