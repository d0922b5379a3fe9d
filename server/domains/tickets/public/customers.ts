import type { Member } from '#server/core/accounts.ts';
import { suggestCustomers } from '../inbox/customers.ts';

/** What the tickets that the person sees call whoever has the address. */
export function customerNameOf(member: Member, address: string): string | null {
  return suggestCustomers(member, address).find(({ email }) => email === address)?.name || null;
}
