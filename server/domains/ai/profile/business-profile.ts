/**
 * What the team tells of its business. Halvo Qimo reads it for each set-up and each reply draft, so that its words fit. Once the two
 * products share it, the CRM's may be newer than ours.
 */
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { get, sql, write } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { forbidden } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { memberName } from '#server/domains/people/public/members.ts';
import { type BusinessProfile, businessProfileRule } from '#shared/rules/qimo-setup.ts';
import { joinCrm, newsFromCrm, sendToCrm } from './crm-qimo.ts';
import { keepProfile, profileOf } from './kept-profile.ts';

export const profileRoutes = [
  route('GET', '/ketto-ai/profile', { can: 'varno.manage' }, async ({ member: { organizationId } }) => {
    await newsFromCrm(organizationId);
    return { profile: profileOf(organizationId) };
  }),
  route('PUT', '/ketto-ai/profile', { can: 'varno.manage', body: businessProfileRule }, ({ member, body }) =>
    write(() => {
      saveProfile(member, body);
      return { profile: profileOf(member.organizationId) };
    }),
  ),
  route('POST', '/ketto-ai/link/join', { can: 'varno.manage' }, async ({ member }) => {
    if (member.role !== 'owner') throw forbidden('Only an Owner can join them.');
    await joinCrm(member);
  }),
];

function saveProfile({ organizationId, membershipId }: Member, profile: BusinessProfile): void {
  const by = get<{ name: string }>(sql`select ${memberName(sql`${membershipId}`)} as name`)?.name ?? null;
  keepProfile(organizationId, { ...profile, updatedAt: now(), updatedBy: by });
  sendToCrm(organizationId);
  emit({ organizationId }, { type: 'settings' });
}
