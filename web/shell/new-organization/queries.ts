/*
 * Sends the request that founds an organization, with the fields of its `Attempt` in the same body
 * as the name and time zone, in the form that `sendOnce` is given.
 */
import type { CompanyElsewhere } from '#shared/records/companies-elsewhere.ts';
import type { Organization } from '#shared/records/me.ts';
import type { Attempt } from '#shared/vocabulary/attempts.ts';
import { apiRequest } from '#web/foundation/api.ts';

type NewOrganization = Attempt & {
  name: string;
  timezone: string;
  /** Of the company that it begins with. */
  details?: Pick<CompanyElsewhere, 'address' | 'phone' | 'email' | 'website'>;
};

export const foundOrganization = (organization: NewOrganization) =>
  apiRequest<Organization>('POST', '/organizations', organization);
