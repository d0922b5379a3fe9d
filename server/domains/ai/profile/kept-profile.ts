/*
 * Keeps one business profile for each organization as JSON text, and turns it into plain lines for
 * the engine. A save replaces the whole profile, whether the team or the CRM wrote it, and readers
 * get null or an empty text where none was kept.
 */
import { get, run, sql } from '#server/core/database.ts';
import type { SavedProfile } from '#shared/records/qimo-setup.ts';

export const profileTables = {
  'what the team tells of its business': `
  create table businessProfiles (
    organizationId text primary key references organizations on delete cascade,
    profile text not null,                    -- as JSON
    updatedAt text not null
  ) strict, without rowid;`,
};

export function profileOf(organizationId: string): SavedProfile | null {
  const row = get<{ profile: string }>(
    sql`select profile from businessProfiles where organizationId = ${organizationId}`,
  );
  return row ? (JSON.parse(row.profile) as SavedProfile) : null;
}

/** Part of a write. */
export function keepProfile(organizationId: string, profile: SavedProfile): void {
  // `updatedAt` is the profile's own time, not the time of this write: `takeIn` in crm-qimo.ts
  // compares it to tell which side is newer.
  run(sql`insert into businessProfiles (organizationId, profile, updatedAt)
      values (${organizationId}, ${JSON.stringify(profile)}, ${profile.updatedAt})
      on conflict do update set profile = excluded.profile, updatedAt = excluded.updatedAt`);
}

/** For the engine, a line each. */
export function profileText(organizationId: string): string {
  const profile = profileOf(organizationId);
  if (!profile) return '';
  const { businessName, whatWeDo, customers, goals, strengths, challenges, teamSize, region } = profile;
  const lines: [string, string][] = [
    ['Business', businessName],
    ['What they do', whatWeDo],
    ['Their customers', customers],
    ['What matters most to them', goals],
    ['Strengths', strengths],
    ['Challenges', challenges],
    ['People who answer customers', teamSize === null ? '' : String(teamSize)],
    ['Where they work', region],
  ];
  // Empty answers get no line. A `teamSize` of null became '' and drops out, while 0 became '0'
  // and stays.
  return lines.flatMap(([name, words]) => (words ? `${name}: ${words}` : [])).join('\n');
}
