/** What the root asks the server. None of it is cached: `useMe` gives the answer to every screen. */
import type { Me, MyLanguage } from '#shared/records/me.ts';
import { apiRequest, queryString } from '#web/foundation/api.ts';
import { deviceLanguage } from '#web/foundation/words.ts';

export const loadMe = () => apiRequest<Me>('GET', '/me');

export const loadMyLanguage = () => apiRequest<MyLanguage>('GET', '/me/language');

/** For the texts that the server writes to the person. Their own choice stays to follow the device. */
export const tellDeviceLanguage = () =>
  apiRequest('PUT', '/me/language', { language: deviceLanguage(), followsDevice: true });

/** In which of the person's organizations a link leads somewhere. */
export const readPlaceOf = (path: string) =>
  apiRequest<{ organizationId: string | null }>('GET', `/me/place${queryString({ path })}`);

export const activateOrganization = (organizationId: string) =>
  apiRequest('POST', '/me/active-organization', { organizationId });
