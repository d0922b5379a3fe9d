/**
 * What people allow Halvo Varno to do with their accounts at Google and Microsoft. They allow it on the provider's own page,
 * which sends them back with a code; for that code the provider gives tokens.
 *
 * public/asking.ts   the way there and back, for any purpose: `consentsFor`
 * public/tokens.ts   what was allowed, for as long as it is: `accessToken`
 * providers.ts       where each provider answers. A server for this computer alone has stand-ins for them
 */
import type { Domain } from '#server/core/domain.ts';
import { endConsentsOf } from './public/tokens.ts';

export const domain: Domain = {
  name: 'consents',
  notExported: ['consents'],
  atEnd: { organization: ({ organizationId }) => endConsentsOf(organizationId) },
  tables: {
    'consents of providers': `
    create table consents (
      id text primary key,
      organizationId text not null references organizations on delete cascade,
      provider text not null,                   -- google, microsoft
      account text not null,                    -- its address, in lower case
      scopes text not null,                     -- what was allowed, with spaces between
      sealed text not null,                     -- the token for which the provider gives others
      at text not null
    ) strict, without rowid;`,
  },
};
