import type { CompanyElsewhere } from '#shared/records/companies-elsewhere.ts';
import type { Organization } from '#shared/records/me.ts';
import { apiRequest } from '#web/foundation/api.ts';

type NewOrganization = {
  name: string;
  timezone: string;
  /** Of the company that it begins with. */
  details?: Pick<CompanyElsewhere, 'address' | 'phone' | 'email' | 'website'>;
  /** The same until the answer is there, so that no second one is made. */
  clientKey: string;
};

export const foundOrganization = (organization: NewOrganization) =>
  apiRequest<Organization>('POST', '/organizations', organization);
