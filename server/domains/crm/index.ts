import type { Domain } from '#server/core/domain.ts';
import { route } from '#server/core/routes.ts';
import type { CrmLink } from '#shared/records/crm.ts';

/** Until a CRM can be linked. */
export const noLink: CrmLink = {
  status: 'not_connected',
  organizationName: null,
  crmUrl: null,
  lastError: null,
  connectedAt: null,
};

export const domain: Domain = {
  name: 'crm',
  routes: [route('GET', '/crm-link', {}, () => noLink)],
};
