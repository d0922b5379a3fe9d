/**
 * Stands in for the Halvo Account service: a person is chosen instead of signing in. It hands the server a code,
 * as the real service does, and works on this computer only, because it asks for no password.
 */
import { readFileSync } from 'node:fs';
import { accountOfToken } from '#server/core/accounts.ts';
import { readForm } from '#server/core/bodies.ts';
import { isFromHere } from '#server/core/callers.ts';
import { all, type Sql, sql } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { oneTimeValues } from '#server/core/one-time.ts';
import { forbidden, notFound } from '#server/core/refusal.ts';
import { openRoute, sessionToken } from '#server/core/routes.ts';
import { type MemberRole, ROLE_LABELS } from '#shared/vocabulary/membership.ts';
import { signInIntentOf } from '#shared/vocabulary/sign-in.ts';
import { type AccountPerson, accountPage, choosePersonPage, confirmPersonPage } from './pages.ts';

/** What a code stands for. */
type SignIn = { userId: string; authenticator: boolean };

type Job = { role: MemberRole; guest: number; company: string };

const codes = oneTimeValues<SignIn>(60_000);

export const accountPath = '/halvo-account';
export const signInPage = (state: string, intent: string) =>
  `/halvo-account/sign-in?${new URLSearchParams({ state, intent })}`;

export const redeemCode = (code: string): SignIn | undefined => codes.take(code);

export const domain: Domain = {
  name: 'halvo-account',
  routes: [
    openRoute('GET', '/halvo-account/sign-in', (request) => {
      refuseStrangers(request);
      const query = new URL(request.url).searchParams;
      const state = query.get('state') ?? '';
      const intent = signInIntentOf(query.get('intent'));
      const person = signedInPerson(request);
      // An app that asks may be signed in as somebody else than its person's browser.
      const isOther = query.has('other');
      if (person && intent !== 'login' && !isOther) return answer(confirmPersonPage(state, intent, person));
      return answer(choosePersonPage(state, intent, people(sql`true`)));
    }),
    openRoute('POST', '/halvo-account/sign-in', async (request) => {
      refuseStrangers(request);
      const form = await readForm(request);
      const [person] = people(sql`users.id = ${form.get('person')}`);
      if (!person) throw notFound();
      const code = codes.keep({ userId: person.id, authenticator: form.get('intent') === 'mfa' });
      const result = new URLSearchParams({ code, state: form.get('state') ?? '' });
      return new Response(null, { status: 303, headers: { location: `/api/auth/callback?${result}` } });
    }),
    openRoute('GET', accountPath, (request) => {
      const person = signedInPerson(request);
      if (person) return answer(accountPage(person));
      const location = `/api/auth/login?${new URLSearchParams({ returnTo: accountPath })}`;
      return new Response(null, { status: 303, headers: { location } });
    }),
    openRoute('GET', '/halvo-account/look.css', () => {
      const look = '../../../web/foundation/look';
      const sheets = [`${look}/tokens.css`, `${look}/base.css`, './look.css'];
      return file(
        sheets.map((sheet) => readFileSync(new URL(sheet, import.meta.url), 'utf8')).join('\n'),
        'text/css',
      );
    }),
    openRoute('GET', '/halvo-account/font.woff2', () => {
      const font = '@fontsource-variable/hanken-grotesk/files/hanken-grotesk-latin-wght-normal.woff2';
      return file(readFileSync(new URL(import.meta.resolve(font))), 'font/woff2');
    }),
  ],
};

function refuseStrangers(request: Request): void {
  if (!isFromHere(request)) {
    throw forbidden('Demo people can only be chosen on the computer the server runs on.');
  }
}

function signedInPerson(request: Request): AccountPerson | undefined {
  const account = accountOfToken(sessionToken(request) ?? '');
  return account && people(sql`users.id = ${account.userId}`)[0];
}

function people(condition: Sql): AccountPerson[] {
  const rows = all<{ id: string; name: string; email: string; jobs: string }>(
    sql`select users.id, displayName as name, email,
          json_group_array(json_object('role', role, 'guest', guest, 'company', organizations.name))
            filter (where role is not null) as jobs
        from users left join members on userId = users.id left join organizations on organizations.id = organizationId
        where ${condition} group by users.id order by users.createdAt, users.rowid`,
  );
  return rows.map(({ jobs, ...person }) => ({
    ...person,
    about: (JSON.parse(jobs) as Job[])
      .map(({ role, guest, company }) => `${guest ? 'Guest' : ROLE_LABELS[role]} at ${company}`)
      .join(', '),
  }));
}

function answer(page: { toString: () => string }): Response {
  const headers = { 'cache-control': 'no-store', 'x-frame-options': 'SAMEORIGIN' };
  return file(String(page), 'text/html; charset=utf-8', headers);
}

const file = (
  content: string | Uint8Array<ArrayBuffer>,
  type: string,
  headers: Record<string, string> = {},
) => new Response(content, { headers: { 'content-type': type, ...headers } });
