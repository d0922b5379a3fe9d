/** Who gets a reply, and what the composer calls them. */
import type { Ticket } from '#shared/records/tickets.ts';
import { EMAIL_LIMITS } from '#shared/vocabulary/emails.ts';
import { translate } from '#web/foundation/words.ts';

export type Recipients = { to: string; cc: readonly string[] };
type Addressed = Pick<Ticket, 'customer' | 'replyTo' | 'replyAll'>;

const customerAddress = ({ customer }: Pick<Ticket, 'customer'>): string =>
  customer?.email?.toLowerCase() ?? '';

export const replyToAddress = (ticket: Addressed): string => ticket.replyTo?.email ?? customerAddress(ticket);

/** Whoever the latest e-mail puts there, until the person chooses somebody else. */
export const usualRecipients = (ticket: Addressed): Recipients => ({
  to: replyToAddress(ticket),
  cc: ticket.replyAll,
});

/** The address itself when nobody knows a name for it. */
export function nameForAddress(
  ticket: Pick<Ticket, 'customer' | 'replyTo' | 'messages'>,
  address: string,
): string {
  if (address === '') return '';
  const { customer, replyTo, messages } = ticket;
  const written = messages.findLast(({ from }) => from.name && from.email?.toLowerCase() === address);
  return (
    (replyTo?.email === address && replyTo.name) ||
    (customerAddress(ticket) === address && customer?.name) ||
    written?.from.name ||
    address
  );
}

export const recipientName = (ticket: Parameters<typeof nameForAddress>[0], address: string): string =>
  nameForAddress(ticket, address) || translate('the customer');

/** Those whom Reply all copies. */
export const othersThan = (to: string, { replyAll }: Pick<Ticket, 'replyAll'>): string[] =>
  replyAll.filter((address) => address !== to);

/** They come first, so that they are not the ones for whom there is no room. */
export const copyOthers = (others: readonly string[], cc: readonly string[]): string[] =>
  [...others, ...cc.filter((address) => !others.includes(address))].slice(0, EMAIL_LIMITS.recipients);
