/**
 * The desktop app signs in through the person's browser. Meanwhile the browser carries the app's request in a cookie;
 * its own session stays as it is. In the end it brings the app a code, and only the app that began can turn it into
 * a session.
 */
import { createHash } from 'node:crypto';
import { accountOfToken, memberOf } from '#server/core/accounts.ts';
import { get, sql } from '#server/core/database.ts';
import { oneTimeValues } from '#server/core/one-time.ts';
import { notFound, Refusal } from '#server/core/refusal.ts';
import { MAX_STRANGER_BYTES, readForm, readJson } from '#server/core/requests/bodies.ts';
import { cookie } from '#server/core/requests/cookies.ts';
import { checked, cookieValue, openRoute, refuseOtherSites, sessionToken } from '#server/core/routes.ts';
import { type AppSignIn, appSignInRule, appTokenRule } from '#shared/rules/app-sign-in.ts';
import { applyRule } from '#shared/rules/form.ts';
import { visitAccount, visitIsOver } from './account-visit.ts';
import { redirect } from './browser.ts';
import { lastOrganizationOf, onlyOrganizationOf } from './organizations.ts';
import { beginSession, type HandedSession, sessionLike } from './sessions.ts';

/** What a visit to the account service is for, where web pages name the path to come back to. */
export const FOR_THE_APP = 'app';

const COOKIE = 'varno_app_sign_in';
const PATH = '/api/auth';
/** The app waits for as long. */
const COOKIE_SECONDS = 600;
/** Browsers ask before they open an app, and people may be slow to answer. */
const CODE_LIFE_MS = 5 * 60_000;

const codes = oneTimeValues<{ app: AppSignIn; session: HandedSession }>(
  CODE_LIFE_MS,
  ({ session }) => session.userId,
);

const EXPIRED = '/sign-in-problem?code=native_sign_in_expired';

export const appSignInRoutes = [
  openRoute('GET', '/api/auth/native/start', (request) => {
    const query = Object.fromEntries(new URL(request.url).searchParams);
    const asked = applyRule(appSignInRule, query);
    if (!asked.ok) return redirect('/sign-in-problem');
    const { intent } = asked.value;
    const value = Buffer.from(JSON.stringify(asked.value)).toString('base64url');
    const remember = cookie(COOKIE, value, PATH, COOKIE_SECONDS);
    // Others could have sent this person here: nobody is signed in to an app without a word.
    if (intent === 'login' && signedInHere(request)) return redirect('/app-sign-in', remember);
    return visitAccount(intent, FOR_THE_APP, remember);
  }),

  openRoute('GET', '/api/auth/native/pending', (request) => {
    const app = waitingApp(request);
    const account = signedInHere(request);
    const person =
      account &&
      get<{ name: string }>(sql`select displayName as name from users where id = ${account.userId}`);
    if (!app || !person) throw notFound();
    return { ...person, device: app.device };
  }),
  openRoute('GET', '/api/auth/native/waiting', (request) => {
    const app = waitingApp(request);
    return { waiting: app !== undefined, device: app?.device };
  }),

  openRoute('POST', '/api/auth/native/approve', async (request) => {
    const app = waitingApp(request);
    if (!app) return redirect(EXPIRED);
    const decision = (await readForm(request)).get('decision');
    if (decision !== 'allow') return answerApp(app, { error: 'access_denied' });
    const account = signedInHere(request);
    return account
      ? answerApp(app, codeFor(app, sessionLike(account)))
      : visitAccount(app.intent, FOR_THE_APP);
  }),
  openRoute('POST', '/api/auth/native/switch', (request) => {
    refuseOtherSites(request);
    if (!waitingApp(request)) throw notFound();
    return { redirectTo: '/api/auth/native/again' };
  }),
  openRoute('GET', '/api/auth/native/again', (request) => {
    const app = waitingApp(request);
    if (app) return visitAccount(app.intent, FOR_THE_APP);
    // Whoever has just set a new password comes here, too, and goes on in this browser.
    const isOnlyHere = new URL(request.url).searchParams.get('else') === 'login';
    return isOnlyHere ? visitAccount('login', '/app') : redirect(EXPIRED);
  }),

  openRoute('POST', '/api/auth/native/token', async (request) => {
    const { code, code_verifier, redirect_uri } = checked(
      appTokenRule,
      await readJson(request, MAX_STRANGER_BYTES),
    );
    const found = codes.take(code);
    const isSameApp =
      found?.app.redirect_uri === redirect_uri && found.app.code_challenge === digestOf(code_verifier);
    if (!found || !isSameApp) {
      throw new Refusal(400, 'invalid_grant', 'This sign-in has expired or was used before. Sign in again.');
    }
    const { userId, organizationId, authenticator, recentAuthUntil } = found.session;
    const access_token = beginSession(userId, organizationId, authenticator, recentAuthUntil, {
      kind: 'app',
      // The app names it to its person: "your Mac".
      name: (found.app.device ?? '').replace(/^your /, ''),
    });
    return Response.json(
      { access_token, token_type: 'Bearer' },
      { headers: { 'cache-control': 'no-store' } },
    );
  }),
];

/** A person has just signed in at the account service, for the app. */
export function signInApp(request: Request, person: { userId: string; authenticator: boolean }): Response {
  const app = waitingApp(request);
  if (!app) return redirect(EXPIRED, visitIsOver(request));
  // The app does not tell which session it has; who only confirms who they are goes on where they were.
  const isAgain = app.intent !== 'login';
  const organizationId = (isAgain ? lastOrganizationOf : onlyOrganizationOf)(person.userId);
  const here = signedInHere(request);
  const authenticator = person.authenticator || (here?.userId === person.userId && here.authenticator);
  const session = { userId: person.userId, organizationId, authenticator };
  // Or the app would send them to the browser once more.
  if (isAgain && memberOf({ ...session, sessionId: '' })?.authenticatorMissing) {
    return visitAccount('mfa', FOR_THE_APP, visitIsOver(request));
  }
  return answerApp(app, codeFor(app, session), visitIsOver(request));
}

const codeFor = (app: AppSignIn, session: HandedSession) => ({ code: codes.keep({ app, session }) });

/** Our own page opens the app, and tells the person how it goes on. Phones open the app in its place. */
function answerApp(
  { state, redirect_uri }: AppSignIn,
  answer: { code: string } | { error: string },
  ...cookies: string[]
): Response {
  const query = new URLSearchParams({ ...answer, state });
  const page = redirect_uri.endsWith('/app/auth') ? '/app/auth' : '/app/desktop-auth';
  return redirect(`${page}?${query}`, cookie(COOKIE, '', PATH, 0), ...cookies);
}

function waitingApp(request: Request): AppSignIn | undefined {
  const value = cookieValue(request, COOKIE);
  if (!value) return undefined;
  try {
    const app = applyRule(appSignInRule, JSON.parse(Buffer.from(value, 'base64url').toString()));
    return app.ok ? app.value : undefined;
  } catch {
    return undefined;
  }
}

const signedInHere = (request: Request) => accountOfToken(sessionToken(request) ?? '');

const digestOf = (verifier: string) => createHash('sha256').update(verifier).digest('base64url');
