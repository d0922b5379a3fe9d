/** Turns what the provider gave into tokens: first its code, later the token that lasts. */
import { settings } from '#server/core/settings.ts';
import type { ConsentProvider } from '#shared/vocabulary/mailboxes.ts';
import { askProvider, PROVIDERS } from './providers.ts';

export type GivenConsent = {
  provider: ConsentProvider;
  /** The address of the account, in lower case. */
  account: string;
  scopes: readonly string[];
  /** Lasts until the person takes the consent back. */
  refreshToken: string;
  /** Works at once, for an hour, and at Microsoft for the first scope alone. */
  accessToken: string;
};

type Tokens = {
  access_token: string;
  expires_in?: number;
  refresh_token?: string;
  scope?: string;
  id_token?: string;
};

type Visit = {
  provider: ConsentProvider;
  verifier: string;
  redirectUri: string;
  scopes: readonly string[];
};

export async function redeem(
  { provider, verifier, redirectUri, scopes }: Visit,
  code: string,
): Promise<GivenConsent | 'connection_failed' | 'exchange_failed' | 'no_email' | 'no_refresh'> {
  const tokens = await askForTokens(provider, {
    grant_type: 'authorization_code',
    code,
    code_verifier: verifier,
    redirect_uri: redirectUri,
    ...(provider === 'microsoft' && { scope: ['openid email profile offline_access', scopes[0]].join(' ') }),
  }).catch(() => 'connection_failed' as const);
  if (tokens === 'connection_failed') return tokens;
  if ('refusal' in tokens) return 'exchange_failed';
  const account = accountIn(tokens.id_token);
  if (!account) return 'no_email';
  if (!tokens.refresh_token) return 'no_refresh';
  // Google lets people untick what they do not want to allow. Microsoft gives all or nothing, and names a part of it.
  const allowed = provider === 'google' && tokens.scope !== undefined ? tokens.scope.split(' ') : scopes;
  const { refresh_token: refreshToken, access_token: accessToken } = tokens;
  return { provider, account, scopes: allowed, refreshToken, accessToken };
}

/** It came from the provider itself, over TLS, so nobody else can have written it. */
function accountIn(idToken = ''): string | undefined {
  try {
    const claims = JSON.parse(Buffer.from(idToken.split('.')[1] ?? '', 'base64url').toString()) as {
      email?: string;
      preferred_username?: string;
    };
    const address = (claims.email ?? claims.preferred_username ?? '').trim().toLowerCase();
    return address.includes('@') ? address : undefined;
  } catch {
    return undefined;
  }
}

/** Fails when the provider cannot be reached, or has trouble of its own. */
export async function askForTokens(
  provider: ConsentProvider,
  form: Record<string, string>,
): Promise<Tokens | { refusal: string }> {
  const { id, secret } = settings.providers[provider];
  const answer = await askProvider(provider, PROVIDERS[provider].tokens, {
    method: 'POST',
    body: new URLSearchParams({ client_id: id, client_secret: secret, ...form }),
  });
  if (answer.status >= 500 || answer.status === 429) {
    throw Object.assign(new Error(`${provider} answered ${answer.status}.`), { code: 'ECONNECTION' });
  }
  const told = (await answer.json()) as Partial<Tokens> & { error?: string };
  const { access_token } = told;
  return answer.ok && access_token ? { ...told, access_token } : { refusal: told.error ?? 'unknown' };
}
