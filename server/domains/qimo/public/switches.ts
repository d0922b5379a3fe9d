/** What Halvo Qimo does for a team, as somebody in charge turns it on and off. */
import type { Member } from '#server/core/accounts.ts';
import { fromAreas } from '#server/core/areas.ts';
import { now } from '#server/core/clock.ts';
import { get, run, sql, update } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { Refusal } from '#server/core/refusal.ts';
import type { AiSwitches } from '#shared/rules/ai-settings.ts';
import { allowQimo, switchedOff } from './access.ts';
import { engineIsAvailable } from './engine.ts';
import { callOffAll } from './work.ts';

/** Part of a write. */
export function turnSwitches({ organizationId, membershipId }: Member, wanted: Readonly<AiSwitches>): void {
  if (wanted.enabled && !engineIsAvailable()) {
    throw new Refusal(409, 'not_available', 'Halvo Qimo is not available on this Halvo Varno yet.');
  }
  run(sql`insert or ignore into qimoSwitches (organizationId) values (${organizationId})`);
  const before = get<Record<string, unknown>>(
    sql`select * from qimoSwitches where organizationId = ${organizationId}`,
  );
  // What comes again, since its answer was lost, turns nothing.
  const turned = Object.fromEntries(
    Object.entries(wanted).filter(([name, isOn]) => (before?.[name] === 1) !== isOn),
  ) as AiSwitches;
  const begins = turned.enabled && { enabledAt: now(), enabledById: membershipId };
  update('qimoSwitches', { ...wanted, ...begins }, sql`organizationId = ${organizationId}`);
  // Whoever switches it on is told so there.
  if (wanted.enabled) allowQimo(membershipId);
  if (turned.enabled === false) callOffAll(organizationId, switchedOff());
  for (const [, hear] of fromAreas('qimoSwitched')) hear(organizationId, turned);
  emit({ organizationId }, { type: 'settings' });
}
