/**
 * Stands in for the Halvo Account service, and hands the server a code as that does. Demo people are chosen instead of
 * signing in, on this computer only, because they have no password. Everyone else makes an account with one.
 */
import { readFileSync } from 'node:fs';
import { accountOfToken } from '#server/core/accounts.ts';
import { all, type Sql, sql } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { oneTimeValues } from '#server/core/one-time.ts';
import { forbidden, notFound } from '#server/core/refusal.ts';
import { readForm } from '#server/core/requests/bodies.ts';
import { callerAddress, isFromHere } from '#server/core/requests/callers.ts';
import { openRoute, sessionToken } from '#server/core/routes.ts';
import { deviceLabel } from '#shared/texts/device-label.ts';
import { type MemberRole, ROLE_LABELS } from '#shared/vocabulary/membership.ts';
import { signInIntentOf } from '#shared/vocabulary/sign-in.ts';
import { approvedBy, askOtherDevices, signInOf } from './approvals.ts';
import {
  type AccountPerson,
  accountPage,
  approvalPage,
  choosePersonPage,
  confirmPersonPage,
  newAccountPage,
  ownPasswordPage,
  passwordPage,
  type Typed,
  type Visit,
} from './pages.ts';
import { makeAccount, signInWithPassword } from './passwords.ts';
import { chooseOwnPassword } from './temporary-passwords.ts';

/** What a code stands for. */
type SignIn = { userId: string; authenticator: boolean };

type Job = { role: MemberRole; guest: number; company: string };

const codes = oneTimeValues<SignIn>(60_000);
/** Who came with a temporary password, while they choose another. */
const choosing = oneTimeValues<{ userId: string; temporary: string }>(10 * 60_000);

export const accountPath = '/halvo-account';
export const signInPage = (state: string, intent: string) =>
  `/halvo-account/sign-in?${new URLSearchParams({ state, intent })}`;

export const redeemCode = (code: string): SignIn | undefined => codes.take(code);

export const domain: Domain = {
  name: 'halvo-account',
  notExported: ['accountPasswords'],
  tables: {
    'passwords of accounts': `
    create table accountPasswords (
      userId text primary key references users on delete cascade,
      password text not null                  -- its salt and its hash
    ) strict, without rowid;`,
    'temporary passwords of accounts': `
    alter table accountPasswords add column temporaryUntil text;    -- null once their person has chosen one`,
  },
  routes: [
    openRoute('GET', '/halvo-account/sign-in', (request) => {
      const query = new URL(request.url).searchParams;
      const visit = visitOf(query);
      const person = signedInPerson(request);
      // An app that asks may be signed in as somebody else than its person's browser.
      const isOther = query.has('other');
      if (person && visit.intent !== 'login' && !isOther) return answer(confirmPage(request, visit, person));
      return answer(signInPageFor(request, visit));
    }),
    openRoute('POST', '/halvo-account/sign-in', async (request) => {
      const form = await readForm(request);
      const visit = visitOf(form);
      if (form.has('person')) {
        refuseStrangers(request);
        const [person] = people(sql`users.id = ${form.get('person')} and ${hasNoPassword}`);
        if (!person) throw notFound();
        // The six digits of an authenticator app, too, are a press for them.
        return letIn(request, form, person.id, visit.intent === 'mfa');
      }
      const email = form.get('email') ?? '';
      const signed = await signInWithPassword(
        callerAddress(request) ?? '',
        email,
        form.get('password') ?? '',
      );
      if (signed.problem !== undefined) return answer(signInPageFor(request, visit, { ...signed, email }));
      const { userId, temporary } = signed;
      if (temporary) return answer(ownPasswordPage(visit, choosing.keep({ userId, temporary })));
      return letIn(request, form, userId);
    }),
    openRoute('POST', '/halvo-account/own-password', async (request) => {
      const form = await readForm(request);
      const [visit, secret] = [visitOf(form), form.get('secret') ?? ''];
      const person = choosing.find(secret);
      if (!person) return answer(signInPageFor(request, visit, { problem: 'Sign in once more.' }));
      const problem = await chooseOwnPassword(person, form.get('password') ?? '');
      if (problem) return answer(ownPasswordPage(visit, secret, problem));
      choosing.take(secret);
      return goBack(visit, person.userId);
    }),
    openRoute('GET', '/halvo-account/approval', (request) => {
      const query = new URL(request.url).searchParams;
      const secret = query.get('secret') ?? '';
      const person = approvedBy(secret);
      return person
        ? goBack(visitOf(query), person.userId, person.authenticator)
        : answer(approvalPage(visitOf(query), signInOf(secret)));
    }),
    openRoute('GET', '/halvo-account/approval/state', (request) => {
      const secret = new URL(request.url).searchParams.get('secret') ?? '';
      return { state: signInOf(secret)?.state ?? 'ended' };
    }),
    openRoute('GET', '/halvo-account/new', (request) =>
      answer(newAccountPage(visitOf(new URL(request.url).searchParams))),
    ),
    openRoute('POST', '/halvo-account/new', async (request) => {
      const form = await readForm(request);
      const visit = visitOf(form);
      const [name = '', email = '', password = ''] = ['name', 'email', 'password'].map(
        (field) => form.get(field) ?? '',
      );
      const made = await makeAccount(callerAddress(request) ?? '', name, email, password);
      if (made.problem !== undefined) return answer(newAccountPage(visit, { ...made, name, email }));
      return goBack(visit, made.userId);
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

const visitOf = (values: URLSearchParams): Visit => ({
  state: values.get('state') ?? '',
  intent: signInIntentOf(values.get('intent')),
});

/** Back to the app, with a code for who it is. */
function goBack({ state }: Visit, userId: string, authenticator = false): Response {
  const code = codes.keep({ userId, authenticator });
  const location = `/api/auth/callback?${new URLSearchParams({ code, state })}`;
  return new Response(null, { status: 303, headers: { location } });
}

/** At once, or when the person confirms it on another device: they are sent back from the page that waits for that. */
function letIn(request: Request, form: URLSearchParams, userId: string, authenticator = false): Response {
  const visit = visitOf(form);
  const secret =
    form.has('confirm') &&
    askOtherDevices({
      userId,
      authenticator,
      sessionId: accountOfToken(sessionToken(request) ?? '')?.sessionId,
      device: deviceLabel(request.headers.get('user-agent') ?? ''),
      network: callerAddress(request),
    });
  if (!secret) return goBack(visit, userId, authenticator);
  const location = `/halvo-account/approval?${new URLSearchParams({ ...visit, secret })}`;
  return new Response(null, { status: 303, headers: { location } });
}

const hasNoPassword = sql`users.id not in (select userId from accountPasswords)`;

const signInPageFor = (request: Request, visit: Visit, typed?: Typed) =>
  isFromHere(request) ? choosePersonPage(visit, people(hasNoPassword), typed) : passwordPage(visit, typed);

/** A press is enough for demo people; whoever has a password types it again. */
function confirmPage(request: Request, visit: Visit, person: AccountPerson) {
  const isDemo = people(sql`users.id = ${person.id} and ${hasNoPassword}`).length > 0;
  return isDemo && isFromHere(request)
    ? confirmPersonPage(visit, person)
    : passwordPage(visit, { email: person.email });
}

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
