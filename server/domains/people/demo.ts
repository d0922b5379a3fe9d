/** Two small companies, and the people one can be on this computer. */
import { randomUUID } from 'node:crypto';
import { insert } from '#server/core/database.ts';
import { CAFE_LINDEN, MARLOW_FINCH, workday } from '#server/core/demo.ts';
import type { Language } from '#shared/languages.ts';
import type { MemberRole } from '#shared/vocabulary/membership.ts';

/**
 * The company is given by name and becomes an id only when the membership is written. "guest" is
 * no role in the table: it is stored as a flag.
 */
type Job = [company: string, role: MemberRole | 'guest'];

/**
 * A person can have any number of jobs: one here has two, and the last has none, which gives a
 * user without a membership.
 */
const PEOPLE: readonly [name: string, email: string, ...jobs: Job[]][] = [
  ['Nora Finch', 'nora@marlowfinch.example', [MARLOW_FINCH, 'owner']],
  ['Priya Nair', 'priya@marlowfinch.example', [MARLOW_FINCH, 'admin']],
  ['Tomas Reyes', 'tomas@marlowfinch.example', [MARLOW_FINCH, 'manager']],
  ['Ben Marlow', 'ben@marlowfinch.example', [MARLOW_FINCH, 'staff']],
  ['Layla Haddad', 'layla@marlowfinch.example', [MARLOW_FINCH, 'staff']],
  ['Jonas Weber', 'jonas@marlowfinch.example', [MARLOW_FINCH, 'staff']],
  // She keeps the books of both companies.
  ['Ella Sorensen', 'ella@sorensen.example', [MARLOW_FINCH, 'staff'], [CAFE_LINDEN, 'admin']],
  ['Leo Brandt', 'leo@marlowfinch.example', [MARLOW_FINCH, 'read_only']],
  ['Dana Kowalski', 'dana@kowalski-parts.example', [MARLOW_FINCH, 'guest']],
  ['Rosa Lindqvist', 'rosa@cafelinden.example', [CAFE_LINDEN, 'owner']],
  ['Mateo Silva', 'mateo@cafelinden.example', [CAFE_LINDEN, 'staff']],
  ['Sam Carter', 'sam.carter@mail.example'],
];

/** All others follow their device. */
const LANGUAGES_OF = new Map<string, Language>([
  ['Jonas Weber', 'de'],
  ['Layla Haddad', 'ar'],
]);

/**
 * Writes organizations first, then each user followed by their memberships, so that both ids a
 * membership refers to are there before it.
 */
export function writeDemoPeople(): void {
  // All rows share this time. For somebody in both companies, meOf therefore falls back on the
  // order in which the organizations were inserted.
  const createdAt = workday(250, '07:00');
  const organizations = new Map([MARLOW_FINCH, CAFE_LINDEN].map((name) => [name, randomUUID()]));
  for (const [name, id] of organizations) insert('organizations', { id, name, createdAt });
  for (const [displayName, email, ...jobs] of PEOPLE) {
    const userId = randomUUID();
    insert('users', { id: userId, displayName, email, language: LANGUAGES_OF.get(displayName), createdAt });
    for (const [company, role] of jobs) {
      // A guest becomes role "read_only" with guest true; someone whose job is "read_only" gets
      // the same role with guest false.
      const guest = role === 'guest';
      insert('memberships', {
        id: randomUUID(),
        organizationId: organizations.get(company) ?? '',
        userId,
        role: guest ? 'read_only' : role,
        guest,
        createdAt,
      });
    }
  }
}
