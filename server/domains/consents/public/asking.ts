/**
 * Asks people for a consent, and takes what the provider says. Its answer comes through the person's browser or app, which
 * takes any answer that comes; only the `state` tells whose it is. So it belongs to who began, and works once.
 */
import { createHash, randomBytes } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { oneTimeValues } from '#server/core/one-time.ts';
import { isFromHere } from '#server/core/requests/callers.ts';
import { settings } from '#server/core/settings.ts';
import type { ConsentProvider } from '#shared/vocabulary/mailboxes.ts';
import { consentPage, isOffered, PROVIDERS } from '../providers.ts';
import { type GivenConsent, redeem } from '../redeeming.ts';

export { askProvider, isOffered, isStandIn as standsInFor } from '../providers.ts';

/** What the provider sent back with the person. */
export type ProviderAnswer = {
  state: string;
  code?: string | undefined;
  error?: string | undefined;
  error_description?: string | undefined;
};

export type ConsentProblem =
  | 'not_set_up'
  | 'expired'
  | 'wrong_person'
  | 'denied'
  | 'admin_approval'
  | 'provider_error'
  | 'exchange_failed'
  | 'connection_failed'
  | 'no_email'
  | 'no_refresh';

type Asker = Pick<Member, 'membershipId'>;

type Visit<About> = {
  asker: Asker;
  provider: ConsentProvider;
  about: About;
  /** Proves to the provider that whoever brings the code is who began (RFC 7636). */
  verifier: string;
  redirectUri: string;
  scopes: readonly string[];
};

/** As long as the apps wait. */
const VISIT_MS = 10 * 60_000;

type Purpose = {
  /** The path of this server to which the provider sends people back. Google and Microsoft have to know it. */
  returnPath: string;
  /** What is asked for. Microsoft gives tokens for one service at a time: those of the first one stand first. */
  scopes: Record<ConsentProvider, readonly string[]>;
};

/** One for each purpose: `const calendarConsents = consentsFor<CalendarConnect>({ … })`. */
export function consentsFor<About>({ returnPath, scopes }: Purpose) {
  const visits = oneTimeValues<Visit<About>>(VISIT_MS);
  return {
    /** Answers the provider's page. `about` comes back with the consent; `account`: the one that is wanted. */
    ask(
      { membershipId }: Asker,
      request: Request,
      provider: ConsentProvider,
      about: About,
      account?: string,
    ) {
      // At this computer, people know the server by several names, and only one of them has their session.
      const home = isFromHere(request) ? new URL(request.url).origin : settings.url;
      const verifier = randomBytes(32).toString('base64url');
      const redirectUri = home + returnPath;
      const visit = { asker: { membershipId }, provider, about, verifier, redirectUri };
      const state = visits.keep({ ...visit, scopes: scopes[provider] });
      const query = new URLSearchParams({
        client_id: settings.providers[provider].id,
        redirect_uri: redirectUri,
        response_type: 'code',
        scope: ['openid', 'email', 'profile', 'offline_access', ...scopes[provider]]
          .filter((scope) => provider === 'microsoft' || scope !== 'offline_access')
          .join(' '),
        state,
        code_challenge: createHash('sha256').update(verifier).digest('base64url'),
        code_challenge_method: 'S256',
        ...PROVIDERS[provider].asking,
        ...(account && { login_hint: account }),
      });
      return `${consentPage(provider, home)}?${query}`;
    },

    /** What a visit is about that has not come to its end. */
    find: (state: string): About | undefined => visits.find(state)?.about,

    async take(
      { membershipId }: Asker,
      answer: ProviderAnswer,
    ): Promise<{ problem: ConsentProblem } | { about: About; consent: GivenConsent }> {
      const visit = visits.take(answer.state);
      if (!visit) return { problem: 'expired' };
      if (visit.asker.membershipId !== membershipId) return { problem: 'wrong_person' };
      if (answer.error !== undefined || !answer.code) return { problem: problemOf(answer) };
      if (!isOffered(visit.provider)) return { problem: 'not_set_up' };
      const given = await redeem(visit, answer.code);
      return typeof given === 'string' ? { problem: given } : { about: visit.about, consent: given };
    },
  };
}

/** Microsoft's numbers for what an administrator has to allow first. */
const FOR_ADMINISTRATORS = /\bAADSTS(?:65001|90093|90094|90095)\b/;

function problemOf({ error, error_description: description = '' }: ProviderAnswer): ConsentProblem {
  if (error === 'consent_required' || FOR_ADMINISTRATORS.test(description)) return 'admin_approval';
  return error === 'access_denied' ? 'denied' : 'provider_error';
}
