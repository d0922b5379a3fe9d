/*
 * Takes the first that applies of name, e-mail address, product and live chat, and otherwise
 * answers "Internal".
 */
import type { TicketHead } from '#shared/records/tickets.ts';
import { reportProducts } from '#shared/vocabulary/products.ts';
import { translate } from '#web/foundation/words.ts';

/** How texts call a ticket's customer. */
export function customerLabel({
  customer,
  product,
  liveChat,
}: Pick<TicketHead, 'customer' | 'product' | 'liveChat'>): string {
  // With `||` an empty name falls through to the address, as a missing one does.
  const known = customer?.name || customer?.email;
  if (known) return known;
  if (product) return translate('{product} customer', { product: reportProducts[product] });
  return liveChat ? translate('Website visitor') : translate('Internal');
}
