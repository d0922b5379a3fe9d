import type { TicketHead } from '#shared/records/tickets.ts';

/** Several mailboxes can have the same name. */
export function mailboxLabel({ name, address }: NonNullable<TicketHead['mailbox']>): string {
  const isItsName = address?.toLowerCase() === name.toLowerCase();
  return address && !isItsName ? `${name} (${address})` : address || name;
}
