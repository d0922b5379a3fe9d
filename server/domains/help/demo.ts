import { randomUUID } from 'node:crypto';
import { get, insert, run, sql } from '#server/core/database.ts';
import { workday } from '#server/core/demo.ts';
import { settings } from '#server/core/settings.ts';

const TEAM = [
  ['Ines Okafor', 'ines@halvo.example', 'owner'],
  ['Victor Lang', 'victor@halvo.example', 'staff'],
] as const;

/** The team that people reach as Halvo Support. */
export function writeDemoSupport(): void {
  const organizationId = settings.supportOrganization;
  // One that another server has may be named.
  if (get(sql`select 1 from organizations where id = ${organizationId}`)) return;
  const createdAt = workday(250, '07:00');
  insert('organizations', { id: organizationId, name: 'Halvo Support', createdAt });
  for (const [displayName, email, role] of TEAM) {
    const userId = randomUUID();
    insert('users', { id: userId, displayName, email, createdAt });
    insert('memberships', { id: randomUUID(), organizationId, userId, role, createdAt });
  }
  // Everyone in the demo data has worked with the app for months.
  run(sql`update users set introSeenAt = createdAt`);
}
