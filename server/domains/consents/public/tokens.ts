/** Consents that were given, and the tokens that the provider gives for them. */
import { randomUUID } from 'node:crypto';
import { now, nowInMs } from '#server/core/clock.ts';
import { all, get, insert, run, sql, update, whenWritten } from '#server/core/database.ts';
import { note } from '#server/core/no-room.ts';
import { seal, unseal } from '#server/core/secrets.ts';
import type { ConsentProvider } from '#shared/vocabulary/mailboxes.ts';
import { askProvider, PROVIDERS } from '../providers.ts';
import { askForTokens, type GivenConsent } from '../redeeming.ts';

export type { GivenConsent } from '../redeeming.ts';

/** Part of a write. `id`: the consent that this one takes the place of. */
export function saveConsent(organizationId: string, given: GivenConsent, id?: string | null): string {
  const { provider, account, scopes, refreshToken } = given;
  const columns = { provider, account, scopes: scopes.join(' '), sealed: seal(refreshToken), at: now() };
  if (id && update('consents', columns, sql`id = ${id}`) > 0) {
    whenWritten(() => forgetTokens(id));
    return id;
  }
  const newId = randomUUID();
  insert('consents', { id: newId, organizationId, ...columns });
  return newId;
}

type Row = { provider: ConsentProvider; account: string; scopes: string; sealed: string };

const consentOf = (id: string | null) =>
  get<Row>(sql`select provider, account, scopes, sealed from consents where id = ${id}`);

/** Whether it allows this. */
export const allows = (id: string | null, scope: string): boolean =>
  consentOf(id)?.scopes.split(' ').includes(scope) ?? false;

/** Part of a write: Halvo Varno forgets it, and asks the provider to forget it too. */
export function endConsent(id: string): void {
  const consent = consentOf(id);
  if (!consent) return;
  run(sql`delete from consents where id = ${id}`);
  const { provider, account } = consent;
  // The provider would forget all that this account ever allowed, also for something else.
  const isLast = !get(sql`select 1 from consents where provider = ${provider} and account = ${account}`);
  const revoke = isLast ? PROVIDERS[provider].revoke : undefined;
  const token = unseal(consent.sealed);
  whenWritten(() => {
    forgetTokens(id);
    if (!revoke || !token) return;
    askProvider(provider, revoke, {
      method: 'POST',
      body: new URLSearchParams({ token }),
    }).catch((error: unknown) => {
      console.error(`A consent could not be taken back at ${provider}. ${String(error)}`);
    });
  });
}

/** Part of the write in which somebody deletes the organization. */
export function endConsentsOf(organizationId: string): void {
  const consents = all<{ id: string }>(sql`select id from consents where organizationId = ${organizationId}`);
  for (const { id } of consents) endConsent(id);
}

/** By consent and scope. They are worth a login, so they are never written down. */
const tokens = new Map<string, { token: string; expires: number }>();
/** Several may want one at the same time, and some providers let each lasting token work only once. */
const underway = new Map<string, Promise<string | undefined>>();

const EARLY_MS = 60_000;

/** For one that did not work: the next is a new one. */
export function forgetTokens(id: string): void {
  for (const key of tokens.keys()) if (key.startsWith(id)) tokens.delete(key);
}

/**
 * What lets us in for `scope`; nothing once the consent is over. Fails when the provider cannot be reached, which says
 * nothing about the consent.
 */
export async function accessToken(id: string, scope: string): Promise<string | undefined> {
  const key = `${id} ${scope}`;
  const known = tokens.get(key);
  if (known && known.expires > nowInMs()) return known.token;
  const before = underway.get(id) ?? Promise.resolve();
  const asking = before.catch(() => {}).then(() => newToken(id, scope, key));
  underway.set(id, asking);
  return asking.finally(() => {
    if (underway.get(id) === asking) underway.delete(id);
  });
}

async function newToken(id: string, scope: string, key: string): Promise<string | undefined> {
  const known = tokens.get(key);
  if (known && known.expires > nowInMs()) return known.token;
  const consent = consentOf(id);
  const lasting = consent && unseal(consent.sealed);
  if (!lasting) return undefined;
  const answer = await askForTokens(consent.provider, {
    grant_type: 'refresh_token',
    refresh_token: lasting,
    // Google's work for all that was allowed.
    ...(consent.provider === 'microsoft' && { scope }),
  });
  if ('refusal' in answer) {
    if (answer.refusal === 'invalid_grant') return undefined;
    // Something about this server's own id or secret.
    throw new Error(`${consent.provider} gives this server no tokens: ${answer.refusal}`);
  }
  const { access_token: token, expires_in: seconds = 3600, refresh_token: next } = answer;
  // Connected again meanwhile, it has a newer one.
  const isThis = sql`id = ${id} and sealed = ${consent.sealed}`;
  if (next && next !== lasting) await note(() => update('consents', { sealed: seal(next) }, isThis));
  tokens.set(key, { token, expires: nowInMs() + seconds * 1000 - EARLY_MS });
  return token;
}
