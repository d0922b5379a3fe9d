/** What a person may see in the CRM, for pages that show or hide a button by it. The CRM itself decides each time anew. */
import { setTimeout } from 'node:timers/promises';
import { steadyInMs } from '#server/core/clock.ts';
import { type CrmRights, crmRightsRule } from '#shared/rules/crm-work.ts';
import { type Asking, askCrmFor } from './for-person.ts';
import { linkOf } from './link.ts';

const NONE: CrmRights = { member: false, money: false };
/** Roles change seldom. */
const LASTS_MS = 10 * 60_000;
/** Pages wait for this as they open. */
const PATIENCE_MS = 1500;
const MOST = 5000;

const known = new Map<string, { rights: CrmRights; until: number }>();

export async function crmRights(person: Asking): Promise<CrmRights> {
  const link = linkOf(person.organizationId);
  if (!link) return NONE;
  const key = `${link.id} ${person.userId}`;
  const earlier = known.get(key);
  if (earlier && earlier.until > steadyInMs()) return earlier.rights;
  const asked = askCrmFor(person, 'GET', 'rights', { answer: crmRightsRule }).then(
    (rights) => {
      if (known.size >= MOST) known.clear();
      known.set(key, { rights, until: steadyInMs() + LASTS_MS });
      return rights;
    },
    () => earlier?.rights ?? NONE,
  );
  return earlier?.rights ?? Promise.race([asked, setTimeout(PATIENCE_MS, NONE, { ref: false })]);
}
