/**
 * Stands in for the accounts that people have at Google and Microsoft: their consent pages, and what answers apps that were
 * let in. Everything else asks it at the providers' own addresses, as it would ask them. Any e-mail address has an
 * account.
 *
 * Other services of theirs, such as calendars, join in `SERVICES`: `grantOf(request)` tells whose account asks.
 */

import type { Domain } from '#server/core/domain.ts';
import { notFound } from '#server/core/refusal.ts';
import { readForm } from '#server/core/requests/bodies.ts';
import { isFromHere } from '#server/core/requests/callers.ts';
import { openRoute } from '#server/core/routes.ts';
import { onLoopback } from '#server/core/settings.ts';
import { CONSENT_PROVIDERS, type ConsentProvider } from '#shared/vocabulary/mailboxes.ts';
import { answerCalendar, answerOutlook, calendarTables, GOOGLE_EVENTS, OUTLOOK_EVENTS } from './calendars.ts';
import { codeFor, giveTokens, grantOfToken, grants, tableChanges, withdraw } from './grants.ts';
import { accountPage, consentPage } from './pages.ts';
import { takeGraphMail } from './sent-mail.ts';

const ADDRESS = '/mail-providers';

export const standInPage = (provider: ConsentProvider, home: string): string =>
  `${home}${ADDRESS}/${provider}/consent`;

type Service = (request: Request) => Response | Promise<Response>;

/** By the address at the provider, without its query. One that ends with a slash answers for all that stands below it. */
const SERVICES: Readonly<Record<string, Service>> = {
  'https://oauth2.googleapis.com/token': giveTokens,
  'https://login.microsoftonline.com/common/oauth2/v2.0/token': giveTokens,
  'https://oauth2.googleapis.com/revoke': async (request) => {
    withdraw((await readForm(request)).get('token') ?? '');
    return Response.json({});
  },
  'https://graph.microsoft.com/v1.0/me/sendMail': takeGraphMail,
  [GOOGLE_EVENTS]: answerCalendar,
  [`${GOOGLE_EVENTS}/`]: answerCalendar,
  [OUTLOOK_EVENTS]: answerOutlook,
};

/** What the provider would answer. */
export async function answerInPlace(request: Request): Promise<Response> {
  const { origin, pathname } = new URL(request.url);
  const address = origin + pathname;
  const service = SERVICES[address] ?? SERVICES[address.slice(0, address.lastIndexOf('/') + 1)];
  return service ? service(request) : new Response('This is not stood in for.', { status: 404 });
}

export const domain: Domain = {
  name: 'mail-providers',
  notExported: ['standInGrants', 'standInEvents'],
  tables: { ...tableChanges, ...calendarTables },
  routes: [
    openRoute('GET', `${ADDRESS}/:provider/consent`, (request, { provider }) => {
      const query = new URL(request.url).searchParams;
      return page(consentPage(needProvider(request, provider), query));
    }),
    openRoute('POST', `${ADDRESS}/:provider/consent`, async (request, { provider: name }) => {
      const provider = needProvider(request, name);
      const form = await readForm(request);
      const visit = new URLSearchParams(form.get('visit') ?? '');
      const account = (form.get('account') ?? '').trim().toLowerCase();
      const answers: Record<string, Record<string, string>> = {
        allow: { code: codeFor(provider, account, visit) },
        administrator: {
          error: 'access_denied',
          error_description: 'AADSTS90094: The grant requires administrator permission.',
        },
      };
      const answer = answers[form.get('decision') ?? ''] ?? { error: 'access_denied' };
      const back = new URL(visit.get('redirect_uri') ?? '', request.url);
      for (const [key, value] of Object.entries({ ...answer, state: visit.get('state') ?? '' })) {
        back.searchParams.set(key, value);
      }
      return new Response(null, { status: 303, headers: { location: back.href } });
    }),
    openRoute('GET', `${ADDRESS}/:provider/account`, (request, { provider: name }) => {
      const provider = needProvider(request, name);
      return page(accountPage(provider, grants(provider)));
    }),
    openRoute('POST', `${ADDRESS}/:provider/account`, async (request, { provider: name }) => {
      const provider = needProvider(request, name);
      withdraw((await readForm(request)).get('grant') ?? '');
      return new Response(null, { status: 303, headers: { location: `${ADDRESS}/${provider}/account` } });
    }),
    // Mail servers that take tokens ask here whose they are.
    openRoute('GET', `${ADDRESS}/token`, (request) => {
      const grant =
        isHere(request) && grantOfToken(new URL(request.url).searchParams.get('access_token') ?? '');
      return grant
        ? { email: grant.account, scope: grant.scopes }
        : Response.json({ error: 'invalid_token' }, { status: 400 });
    }),
  ],
};

const isHere = (request: Request) => onLoopback() && isFromHere(request);

function needProvider(request: Request, name: string): ConsentProvider {
  const provider = CONSENT_PROVIDERS.find((provider) => provider === name);
  if (!provider || !isHere(request)) throw notFound();
  return provider;
}

const page = (content: { toString: () => string }) =>
  new Response(String(content), {
    headers: {
      'content-type': 'text/html; charset=utf-8',
      'cache-control': 'no-store',
      'x-frame-options': 'DENY',
    },
  });
