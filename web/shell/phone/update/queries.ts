import type { AppRelease } from '#shared/rules/small-requests.ts';
import { apiRequest } from '#web/foundation/api.ts';

/** The newest one in the phone's store; null where none is named. */
export const readRelease = (platform: 'ios' | 'android') =>
  apiRequest<AppRelease | null>('GET', `/app/release?platform=${platform}`);
