import type { CrmLink } from '#shared/records/crm.ts';

/** Until a CRM can be linked. */
export const noLink: CrmLink = {
  status: 'not_connected',
  organizationName: null,
  crmUrl: null,
  lastError: null,
  connectedAt: null,
};
