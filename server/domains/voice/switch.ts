import type { Member } from '#server/core/accounts.ts';
import { get, sql } from '#server/core/database.ts';
import { Refusal } from '#server/core/refusal.ts';

/** Before anything is written down for the person's team. */
export function needVoice({ organizationId }: Member): void {
  const isOn = get(sql`select 1 from voiceSwitches where organizationId = ${organizationId} and enabled`);
  if (!isOn) throw new Refusal(409, 'switched_off', 'Voice is switched off here.');
}
