/** Google and Microsoft, as other apps reach them. */
import { onLoopback, settings } from '#server/core/settings.ts';
import { answerInPlace, standInPage } from '#server/outside/mail-providers/index.ts';
import type { ConsentProvider } from '#shared/vocabulary/mailboxes.ts';

type Provider = {
  /** Where people allow it. */
  page: string;
  /** What its page has to be told besides, or it would give no lasting token. */
  asking: Readonly<Record<string, string>>;
  /** Gives tokens. */
  tokens: string;
  /** Takes them back, where the provider has that. */
  revoke?: string;
};

export const PROVIDERS: Record<ConsentProvider, Provider> = {
  google: {
    page: 'https://accounts.google.com/o/oauth2/v2/auth',
    asking: { access_type: 'offline', prompt: 'consent' },
    tokens: 'https://oauth2.googleapis.com/token',
    revoke: 'https://oauth2.googleapis.com/revoke',
  },
  microsoft: {
    page: 'https://login.microsoftonline.com/common/oauth2/v2.0/authorize',
    asking: { prompt: 'select_account' },
    tokens: 'https://login.microsoftonline.com/common/oauth2/v2.0/token',
  },
};

/** Only a server for this very computer has stand-ins, and only for providers that do not know it. */
export const isStandIn = (provider: ConsentProvider): boolean =>
  settings.providers[provider].id === '' && onLoopback();

export const isOffered = (provider: ConsentProvider): boolean =>
  settings.providers[provider].id !== '' || isStandIn(provider);

/** `home`: the address under which the person's browser knows this server. */
export const consentPage = (provider: ConsentProvider, home: string): string =>
  isStandIn(provider) ? standInPage(provider, home) : PROVIDERS[provider].page;

const PATIENCE_MS = 20_000;

/** Failures of a connection over which nothing has gone yet. */
const NEVER_LEFT = /^(ECONNREFUSED|EHOSTUNREACH|ENETUNREACH|ENOTFOUND|EAI_AGAIN|UND_ERR_CONNECT_TIMEOUT)$/;

/**
 * A request to the provider. It fails as connections to mail servers do: with `ECONNECTION` it has surely not arrived. A large
 * one brings a signal of its own, with more patience.
 */
export async function askProvider(
  provider: ConsentProvider,
  address: string,
  request: RequestInit,
): Promise<Response> {
  if (isStandIn(provider)) return answerInPlace(new Request(address, request));
  try {
    return await fetch(address, { signal: AbortSignal.timeout(PATIENCE_MS), ...request });
  } catch (cause) {
    const isLate = (cause as Error).name === 'TimeoutError';
    const reason = ((cause as Error).cause as { code?: string } | undefined)?.code ?? '';
    throw Object.assign(new Error(`${provider} could not be reached.`, { cause }), {
      code: isLate ? 'ETIMEDOUT' : NEVER_LEFT.test(reason) ? 'ECONNECTION' : 'ECONNRESET',
    });
  }
}
