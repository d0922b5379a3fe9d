/** Keys with which scripts use the API as the person who made them, on the routes that let keys in (`key`). */
import type { ApiKeyAccess } from '#shared/vocabulary/apps.ts';
import type { Attempt } from '#shared/vocabulary/attempts.ts';
import type { Account } from './accounts.ts';
import { keyIsTaken } from './attempts.ts';
import { fromNow, now } from './clock.ts';
import { get, insert, sql, update, write } from './database.ts';
import { hashOf } from './keys.ts';
import { limitOfEach } from './limits.ts';
import { passes } from './no-room.ts';
import { forbidden, Refusal } from './refusal.ts';

/** All of them begin so, and no session's token does. */
export const API_KEY_PREFIX = 'varno_';

export const apiKeyTables = {
  'keys of the API': `
  create table apiKeys (
    id text primary key,
    organizationId text not null references organizations on delete cascade,
    membershipId text not null references memberships on delete cascade,
    name text not null,
    access text not null,                   -- read, write
    secretHash text not null unique,
    hint text not null,                     -- how it ends
    createdAt text not null,
    lastUsedAt text
  ) strict;
  create index keysOfOrganization on apiKeys (organizationId, createdAt);
  create index keysOfMember on apiKeys (membershipId);`,

  'what was sent under which client key': `
  create table apiRequests (
    request text primary key,               -- whose, where and under which client key, as a hash
    organizationId text not null references organizations on delete cascade,
    words text not null                     -- their hash
  ) strict, without rowid;
  create index apiRequestsOfOrganization on apiRequests (organizationId);`,
};

/** How exactly people are told when a key was last used. */
const USE_NOTED_MS = 60_000;

const keyLimit = limitOfEach({
  most: 300,
  withinMs: 60_000,
  message: 'An API key may send 300 requests a minute. Wait a moment.',
});

type Row = {
  id: string;
  access: ApiKeyAccess;
  userId: string;
  organizationId: string;
  lastUsedAt: string | null;
};

/** The person whose key it is. `reach`: which keys the route lets in; without it, none. */
export function holderOfKey(key: string, reach: ApiKeyAccess | undefined): Account {
  const row = get<Row>(
    sql`select apiKeys.id, access, userId, apiKeys.organizationId, lastUsedAt
        from apiKeys join members on members.id = membershipId where secretHash = ${hashOf(key)}`,
  );
  if (!row) throw new Refusal(401, 'signed_out', 'There is no such API key. It may have been revoked.');
  const { id, access, userId, organizationId, lastUsedAt } = row;
  keyLimit(id);
  if (!reach) throw forbidden('API keys do not reach this.');
  if (reach === 'write' && access !== 'write') throw forbidden('This API key may only read.');
  if (!lastUsedAt || lastUsedAt < fromNow(-USE_NOTED_MS)) noteUse(id);
  // Whoever made it had confirmed their sign-in.
  return { sessionId: '', userId, organizationId, authenticator: true };
}

const noteUse = (id: string): void =>
  noteIfPossible(() => update('apiKeys', { lastUsedAt: now() }, sql`id = ${id}`));

function noteIfPossible(change: () => unknown): void {
  try {
    write(change);
  } catch (error) {
    // Whoever only reads still can, and what was made is made.
    if (!passes(error)) throw error;
  }
}

type Sent = Partial<Attempt> & { settle?: boolean };

/**
 * Our pages take a new client key for new words (`sendOnce`), scripts may take a used one: their words would be answered with what was
 * made of the earlier ones. Answers what notes them once they have arrived.
 */
export function refuseOtherWords(holder: Account, path: string, body: unknown): () => void {
  const { clientKey, insteadOf: _, settle, ...words } = (body ?? {}) as Sent;
  const { userId, organizationId } = holder;
  // Whoever settles a request asks what became of it.
  if (!clientKey || settle || !organizationId) return () => {};
  const request = hashOf([userId, organizationId, path, clientKey].join(' '));
  const sent = { request, organizationId, words: hashOf(JSON.stringify(words)) };
  const earlier = get<{ words: string }>(sql`select words from apiRequests where request = ${request}`);
  if (earlier && earlier.words !== sent.words) throw keyIsTaken();
  return () => earlier ?? noteIfPossible(() => insert('apiRequests', sent));
}
