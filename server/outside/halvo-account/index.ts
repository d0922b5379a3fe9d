/**
 * Stands in for the Halvo Account service: a person is chosen instead of signing in. It hands the server a code,
 * as the real service does, and works on this computer only, because it asks for no password.
 */
import { randomBytes } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { all, get, sql } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { forbidden, notFound } from '#server/core/refusal.ts';
import { openRoute } from '#server/core/routes.ts';
import { onLoopback } from '#server/core/settings.ts';
import { choosePersonPage } from './pages.ts';

const codes = new Map<string, { userId: string; expires: number }>();
const CODE_LIFE_MS = 60_000;

export const signInPage = (state: string) => `/halvo-account/sign-in?${new URLSearchParams({ state })}`;
export const accountPage = '/halvo-account';

/** Who a code stands for. A code works once. */
export function redeemCode(code: string): string | undefined {
  const found = codes.get(code);
  codes.delete(code);
  return found && found.expires > Date.now() ? found.userId : undefined;
}

export const halvoAccount: Domain = {
  name: 'halvo-account',
  routes: [
    openRoute('GET', '/halvo-account/sign-in', async (request) => {
      refuseStrangers(request);
      const state = new URL(request.url).searchParams.get('state') ?? '';
      const tokens = readFileSync(
        new URL('../../../web/foundation/look/tokens.css', import.meta.url),
        'utf8',
      );
      return htmlAnswer(await choosePersonPage(tokens, state, demoPeople()));
    }),
    openRoute('POST', '/halvo-account/sign-in', async (request) => {
      refuseStrangers(request);
      const form = new URLSearchParams(await request.text());
      const userId = form.get('person');
      if (!userId || !get(sql`select id from users where id = ${userId}`)) throw notFound();
      const code = randomBytes(24).toString('base64url');
      codes.set(code, { userId, expires: Date.now() + CODE_LIFE_MS });
      const answer = new URLSearchParams({ code, state: form.get('state') ?? '' });
      return new Response(null, { status: 303, headers: { location: `/api/auth/callback?${answer}` } });
    }),
  ],
};

/** Another site's name that points at this computer must not reach the people either. */
function refuseStrangers(request: Request): void {
  const { hostname } = new URL(request.url);
  const local = ['127.0.0.1', 'localhost', '[::1]'].includes(hostname) || hostname.endsWith('.localhost');
  if (!onLoopback() || !local)
    throw forbidden('Demo people can only be chosen on the computer the server runs on.');
}

function demoPeople() {
  return all<{ id: string; name: string; email: string; about: string }>(
    sql`select users.id, displayName as name, email,
          coalesce(group_concat(organizations.name || ' (' || iif(guest, 'guest', replace(role, '_', ' ')) || ')', ', '), 'no organization') as about
        from users left join memberships on userId = users.id left join organizations on organizations.id = organizationId
        group by users.id order by users.createdAt, users.rowid`,
  );
}

function htmlAnswer(page: { toString: () => string }): Response {
  return new Response(String(page), {
    headers: {
      'content-type': 'text/html; charset=utf-8',
      'cache-control': 'no-store',
      'x-frame-options': 'SAMEORIGIN',
    },
  });
}
