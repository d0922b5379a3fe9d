/*
 * Tells a page what Sibbo can do for one person, with the hours and the time zone of their
 * organization. `statusFor` asks once whether the person has Qimo, and both the agent and the
 * money ability depend on it. Meetings depend on the areas alone, through `canLookUp`, so they can
 * be true where Sibbo is not available.
 */
import type { Member } from '#server/core/accounts.ts';
import { fromAreas } from '#server/core/areas.ts';
import { settings } from '#server/core/settings.ts';
import { crmRights } from '#server/domains/crm/public/rights.ts';
import { hasQimo } from '#server/domains/qimo/public/access.ts';
import { settingsOf, timezoneOf } from '#server/domains/settings/public/vavado-settings.ts';
import type { SibboStatus } from '#shared/records/sibbo.ts';
import type { LookupTool } from '#shared/rules/sibbo-lookups.ts';

/** Whether any area can look this up. */
export const canLookUp = (tool: LookupTool): boolean =>
  fromAreas('sibboLookups').some(([, lookups]) => lookups[tool] !== undefined);

export async function statusFor(member: Member): Promise<SibboStatus> {
  const { organizationId } = member;
  const available = hasQimo(member);
  return {
    available,
    agent: available && !settings.ai.isSimple,
    abilities: {
      money: available && (await crmRights(member)).money,
      meetings: canLookUp('meetings.search'),
    },
    vavado: { hours: settingsOf(organizationId).hours, timeZone: timezoneOf(organizationId) },
  };
}
