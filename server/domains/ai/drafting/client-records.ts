/**
 * What a draft may tell a client of their invoices and quotes. It goes to whoever the reply goes to, so all of those addresses
 * have to be the client's own: a stranger can write in somebody's name, have the answer sent elsewhere, or add themselves to the
 * copies. And whoever asks for the draft gets no more to read than the CRM shows them.
 */
import type { Member } from '#server/core/accounts.ts';
import { get, sql } from '#server/core/database.ts';
import { clientSummary, lookUpAddress } from '#server/domains/crm/public/clients.ts';
import { linkOf } from '#server/domains/crm/public/link.ts';
import { answerGoesTo } from '#server/domains/tickets/public/drafting.ts';
import type { CrmSummary } from '#shared/rules/crm-exchange.ts';
import { moneyWith } from '#shared/texts/money.ts';

const MOST_LINES = 40;
const MOST_ADDRESSES = 5;

/** The ticket's client, if the next reply goes to nobody else. `insists`: it is worth waiting for the CRM. */
export async function onlyClientAnswered(
  organizationId: string,
  ticketId: string,
  options?: { insists: boolean },
): Promise<string | null> {
  const ticket = get<{ clientId: string | null }>(sql`select clientId from tickets where id = ${ticketId}`);
  const addresses = answerGoesTo(ticketId);
  const clientId = ticket?.clientId;
  if (!clientId || !linkOf(organizationId) || addresses.length === 0 || addresses.length > MOST_ADDRESSES)
    return null;
  const owners = await Promise.all(
    addresses.map((address) => lookUpAddress(organizationId, address, options)),
  );
  return owners.every((clients) => clients.some(({ id }) => id === clientId)) ? clientId : null;
}

/** Nothing where there is no CRM, or it does not answer: a draft does without. */
export async function clientRecordsFor(member: Member, ticketId: string): Promise<string[]> {
  if (!linkOf(member.organizationId)) return [];
  try {
    const clientId = await onlyClientAnswered(member.organizationId, ticketId);
    if (clientId === null) return [];
    const { summary, moneyHidden } = await clientSummary(member, clientId, { insists: true });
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

const moneyText = (minor: number, currency: string): string =>
  moneyWith(new Intl.NumberFormat('en', { style: 'currency', currency, currencyDisplay: 'code' }), minor);
