/** What address fields offer. */

/** GET /customers/suggest. The name may be empty. */
export type CustomerSuggestion = { name: string; email: string };

/** GET /crm/clients/emails: clients of the CRM, also those without an address. */
export type CrmClientEmail = {
  id: string;
  name: string;
  email: string | null;
  /** The client's page in the CRM. */
  url: string;
};
