/** What people have allowed, and the codes and tokens that stand for it. */
import { createHash, randomUUID } from 'node:crypto';
import { now } from '#server/core/clock.ts';
import { all, get, insert, run, sql, write } from '#server/core/database.ts';
import { hashOf, newKey } from '#server/core/keys.ts';
import { oneTimeValues } from '#server/core/one-time.ts';
import { readForm } from '#server/core/requests/bodies.ts';
import type { ConsentProvider } from '#shared/vocabulary/mailboxes.ts';

export const tableChanges = {
  'accounts at stand-ins': `
  create table standInGrants (                  -- what people allowed Halvo Varno at the stand-in of a provider
    id text primary key,
    provider text not null,
    account text not null,
    scopes text not null,
    tokenHash text not null unique,
    at text not null
  ) strict, without rowid;`,
};

export type Grant = { id: string; provider: ConsentProvider; account: string; scopes: string; at: string };

type Visit = {
  provider: ConsentProvider;
  account: string;
  scopes: string;
  challenge: string;
  redirectUri: string;
};

const codes = oneTimeValues<Visit>(60_000);
const TOKEN_SECONDS = 3600;
const accessTokens = oneTimeValues<string>(TOKEN_SECONDS * 1000);

export const codeFor = (provider: ConsentProvider, account: string, visit: URLSearchParams): string =>
  codes.keep({
    provider,
    account,
    scopes: visit.get('scope') ?? '',
    challenge: visit.get('code_challenge') ?? '',
    redirectUri: visit.get('redirect_uri') ?? '',
  });

/** Takes a code or a lasting token, and gives one that works for an hour. */
export async function giveTokens(request: Request): Promise<Response> {
  const form = await readForm(request);
  const isFirst = form.get('grant_type') === 'authorization_code';
  const given = isFirst ? allowed(form) : known(form.get('refresh_token') ?? '');
  if (!given) return Response.json({ error: 'invalid_grant' }, { status: 400 });
  const { grant, lasting } = given;
  return Response.json({
    access_token: accessTokens.keep(grant.id),
    expires_in: TOKEN_SECONDS,
    scope: grant.scopes,
    ...(isFirst && { refresh_token: lasting, id_token: idTokenOf(grant.account) }),
  });
}

function allowed(form: URLSearchParams) {
  const visit = codes.take(form.get('code') ?? '');
  const verifier = form.get('code_verifier') ?? '';
  const isSame =
    visit?.redirectUri === form.get('redirect_uri') &&
    visit?.challenge === createHash('sha256').update(verifier).digest('base64url');
  if (!visit || !isSame) return undefined;
  const { provider, account, scopes } = visit;
  const lasting = newKey();
  const grant: Grant = { id: randomUUID(), provider, account, scopes, at: now() };
  write(() => insert('standInGrants', { ...grant, tokenHash: hashOf(lasting) }));
  return { grant, lasting };
}

function known(lasting: string) {
  const grant = get<Grant>(sql`select * from standInGrants where tokenHash = ${hashOf(lasting)}`);
  return grant && { grant, lasting };
}

/** Nothing once the token has run out or the person has taken back what they allowed. */
export const grantOfToken = (token: string): Grant | undefined =>
  get(sql`select * from standInGrants where id = ${accessTokens.find(token)}`);

/** For services of the provider: whose account a request is about. */
export const grantOf = (request: Request): Grant | undefined =>
  grantOfToken(/^Bearer (\S+)$/.exec(request.headers.get('authorization') ?? '')?.[1] ?? '');

export const grants = (provider: ConsentProvider): Grant[] =>
  all(sql`select * from standInGrants where provider = ${provider} order by at desc`);

/** By its id, its lasting token or the address of the account. */
export const withdraw = (which: string): void =>
  write(() => {
    run(
      sql`delete from standInGrants where id = ${which} or tokenHash = ${hashOf(which)} or account = ${which}`,
    );
  });

/** Not signed: whoever asks got it from here. */
const idTokenOf = (email: string) =>
  [{ alg: 'none' }, { email }]
    .map((part) => Buffer.from(JSON.stringify(part)).toString('base64url'))
    .concat('')
    .join('.');
