/** Stands in for the maker's other apps, as far as this one asks them: which companies a person runs there. */
import { get, sql } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import type { CompanyElsewhere } from '#shared/records/companies-elsewhere.ts';

const COMPANIES: Readonly<Record<string, readonly CompanyElsewhere[]>> = {
  'sam.carter@mail.example': [
    {
      product: 'halvobookkeeping',
      orgId: 'carter-gardens',
      name: 'Carter Gardens',
      productName: 'Halvo Bookkeeping',
      address: '4 Orchard Lane\nBath BA1 2QP\nUnited Kingdom',
      // People write there what they like.
      phone: 'ask for Sam',
      email: 'hello@carter-gardens.example',
      website: 'carter-gardens.example',
      timezone: 'Europe/London',
    },
  ],
};

export const domain: Domain = { name: 'halvo-apps' };

/** By their address, which is the same in all of them. */
export function companiesOf(userId: string): readonly CompanyElsewhere[] {
  const person = get<{ email: string }>(sql`select email from users where id = ${userId}`);
  return COMPANIES[person?.email ?? ''] ?? [];
}
