/** GET /crm-link: the organization's connection to its CRM. */
export type CrmLink = {
  /** `not_connected`, `connected`; anything else means that it does not work. */
  status: string;
  /** The organization's name in the CRM. */
  organizationName: string | null;
  crmUrl: string | null;
  lastError: string | null;
  connectedAt: string | null;
};
