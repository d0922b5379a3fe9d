/**
 * The link to the organization's CRM, and its clients. What becomes of them in tickets, chat and files is in `crm-records`.
 *
 * link-routes.ts        somebody connects it with a key, and ends that
 * public/ask.ts         `askCrm`, the one way to it; for a minute nobody waits for one that did not answer
 * public/link.ts        how the link stands, without asking
 * public/clients.ts     searches, new clients, and who has an address
 * public/for-person.ts  `askCrmFor` one person, as their role there allows; the other files there have what is asked so
 * top-clients.ts        the best tenth of the clients
 */
import type { Domain } from '#server/core/domain.ts';
import { route } from '#server/core/routes.ts';
import type { CrmClientEmail } from '#shared/records/addresses.ts';
import type { CrmClient } from '#shared/records/crm.ts';
import { crmClientsQuery } from '#shared/rules/crm.ts';
import { connectDemo } from './demo.ts';
import { endLink, linkRoutes } from './link-routes.ts';
import { findClients } from './public/clients.ts';
import { crmTables } from './tables.ts';

export const domain: Domain = {
  name: 'crm',
  after: ['halvo-crm'],
  demo: connectDemo,
  tables: crmTables,
  notExported: ['crmLinks', 'crmLookups', 'crmTopClients'],
  atEnd: { organization: ({ organizationId }) => endLink(organizationId) },
  routes: [
    ...linkRoutes,
    route('GET', '/crm/clients', { query: crmClientsQuery }, async ({ member, query }) => {
      const found = await findClients(member, query.q, { insists: true });
      return { data: found.map(({ id, name }): CrmClient => ({ id, name })) };
    }),
    route('GET', '/crm/clients/emails', { query: crmClientsQuery }, async ({ member, query }) => {
      const found = await findClients(member, query.q);
      return {
        data: found.flatMap(({ emails, ...client }): CrmClientEmail[] =>
          (emails.length > 0 ? emails : [null]).map((email) => ({ ...client, email })),
        ),
      };
    }),
  ],
};
