/**
 * Stands in for the Halvo Account service, and hands the server a code as that does. Demo people are chosen instead of
 * signing in, on this computer only, because they have no password. Everyone else makes an account with one.
 *
 * newcomers.ts        making an account; own-account.ts: a new password, and one's own page
 * addresses.ts        whose an e-mail address is; mails.ts: codes and links by which people prove theirs
 * passwords.ts        what lets people in; temporary-passwords.ts: for the first time; guessing.ts: how often they may try
 * approvals.ts        asking another device of theirs
 * visits.ts           the way back to the app; pages.ts, people.ts: what the pages show
 */
import { readFileSync } from 'node:fs';
import { accountOfToken } from '#server/core/accounts.ts';
import { sql } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { oneTimeValues } from '#server/core/one-time.ts';
import { forbidden, notFound } from '#server/core/refusal.ts';
import { readForm } from '#server/core/requests/bodies.ts';
import { callerAddress, isFromHere } from '#server/core/requests/callers.ts';
import { openRoute, sessionToken } from '#server/core/routes.ts';
import { deviceLabel } from '#shared/texts/device-label.ts';
import { addressTables } from './addresses.ts';
import { approvedBy, askOtherDevices, signInOf } from './approvals.ts';
import { mailTables } from './mails.ts';
import { newcomerRoutes } from './newcomers.ts';
import { ownAccountRoutes, settledIn } from './own-account.ts';
import {
  type AccountPerson,
  approvalPage,
  choosePersonPage,
  confirmPersonPage,
  ownPasswordPage,
  passwordPage,
  type Typed,
} from './pages.ts';
import { signInWithPassword } from './passwords.ts';
import { hasNoPassword, people, signedInPerson } from './people.ts';
import { chooseOwnPassword } from './temporary-passwords.ts';
import { answer, file, goBack, redirect, type Visit, visitOf } from './visits.ts';

/** Who came with a temporary password, while they choose another. */
const choosing = oneTimeValues<{ userId: string; temporary: string }>(10 * 60_000, ({ userId }) => userId);

export const domain: Domain = {
  name: 'halvo-account',
  notExported: ['accountPasswords', 'passwordLinks'],
  tables: {
    'passwords of accounts': `
    create table accountPasswords (
      userId text primary key references users on delete cascade,
      password text not null                  -- its salt and its hash
    ) strict, without rowid;`,
    'temporary passwords of accounts': `
    alter table accountPasswords add column temporaryUntil text;    -- null once their person has chosen one`,
    ...addressTables,
    ...mailTables,
  },
  routes: [
    openRoute('GET', '/halvo-account/sign-in', (request) => {
      const query = new URL(request.url).searchParams;
      const visit = visitOf(query);
      const settled = settledIn(request, visit);
      if (settled) return goBack(visit, settled);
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
      const signed = await signInWithPassword(request, email, form.get('password') ?? '');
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
    ...newcomerRoutes,
    ...ownAccountRoutes,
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
  return redirect(`/halvo-account/approval?${new URLSearchParams({ ...visit, secret })}`);
}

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
