/** Keys of the API: who has them, makes and revokes them. `server/core/api-keys.ts` lets them in. */
import { API_KEY_PREFIX, apiKeyTables } from '#server/core/api-keys.ts';
import { put, withId } from '#server/core/attempts.ts';
import { now } from '#server/core/clock.ts';
import { all, run, type Sql, sql, write } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { hashOf, newKey } from '#server/core/keys.ts';
import { emit } from '#server/core/live-events.ts';
import { ofOrganization, recordOf } from '#server/core/records.ts';
import { route } from '#server/core/routes.ts';
import { memberName } from '#server/domains/people/public/members.ts';
import type { ApiKey, NewApiKeyAnswer } from '#shared/records/apps.ts';
import { apiKeySchema } from '#shared/rules/apps.ts';

const HINT_LETTERS = 4;
const keyFor = recordOf<object>(sql`apiKeys`, ofOrganization, 'This key is revoked already.');

/**
 * The columns leave out `secretHash`, so it reaches no list and no answer. `rowid` settles the
 * order of keys with the same `createdAt`.
 */
function keysWhere(which: Sql): ApiKey[] {
  return all<Omit<ApiKey, 'owner'> & { owner: string }>(
    sql`select id, name, access, ${memberName(sql`membershipId`)} as owner, hint, createdAt, lastUsedAt
        from apiKeys where ${which} order by createdAt, rowid`,
  ).map(({ owner, ...key }) => ({ ...key, owner: { name: owner } }));
}

export const domain: Domain = {
  name: 'api-keys',
  tables: apiKeyTables,
  notExported: ['apiKeys', 'apiRequests'],
  atEnd: {
    // Whoever comes back does not bring it back.
    membership: ({ membershipId }) => void run(sql`delete from apiKeys where membershipId = ${membershipId}`),
    organization: ({ organizationId }) =>
      void run(sql`delete from apiKeys where organizationId = ${organizationId}`),
  },
  routes: [
    route('GET', '/api-keys', { can: 'varno.manage' }, ({ member }) => ({
      data: keysWhere(ofOrganization(member)),
    })),
    route('POST', '/api-keys', { can: 'varno.manage', body: apiKeySchema }, ({ member, body }) =>
      write((): NewApiKeyAnswer => {
        const { organizationId, membershipId } = member;
        const made = withId(member, body);
        // Nobody has read the one that a lost answer told.
        const secret = API_KEY_PREFIX + newKey();
        // The last four characters stay readable so that people can tell their keys apart; of the
        // whole secret the row keeps just the hash.
        const hint = secret.slice(-HINT_LETTERS);
        const ofNew = { organizationId, membershipId, createdAt: now() };
        // `hint` and `secretHash` are cut from the same secret and written together, so the hint
        // in the list fits the key that works.
        put('apiKeys', { ...made, hint, secretHash: hashOf(secret) }, ofNew);
        emit({ organizationId }, { type: 'settings' });
        // Read back inside the same write, so the answer has the very shape of an entry in the
        // list. The secret goes out beside it here and cannot be read again later.
        const [key] = keysWhere(sql`id = ${made.id}`);
        return { key: key as ApiKey, secret };
      }),
    ),
    route(
      'DELETE',
      '/api-keys/:key',
      { can: 'varno.manage', sees: { key: keyFor } },
      ({ member: { organizationId }, key }) =>
        write(() => {
          // Revoking leaves no mark, the row is simply gone. A second DELETE therefore finds no
          // key, which is what the message of `keyFor` speaks of.
          run(sql`delete from apiKeys where id = ${key.id}`);
          emit({ organizationId }, { type: 'settings' });
        }),
    ),
  ],
};
