import type { Member } from '#server/core/accounts.ts';
import { timezoneOf } from '#server/domains/settings/public/vavado-settings.ts';

/** In which "until Monday" is meant: the browser's, or the organization's where that tells none. */
export function zoneFor({ organizationId }: Member, zone: string | null | undefined): string {
  try {
    if (zone) return new Intl.DateTimeFormat('en', { timeZone: zone }).resolvedOptions().timeZone;
  } catch {
    // A browser may name one that is not known here.
  }
  return timezoneOf(organizationId);
}
