/** What people do about their own account: a new password when they forgot theirs, another one, and their address. */
import { type Account, accountOfToken } from '#server/core/accounts.ts';
import { sql, write } from '#server/core/database.ts';
import { oneTimeValues } from '#server/core/one-time.ts';
import { readForm } from '#server/core/requests/bodies.ts';
import { cookie } from '#server/core/requests/cookies.ts';
import { cookieValue, openRoute, sessionToken } from '#server/core/routes.ts';
import { onLoopback } from '#server/core/settings.ts';
import { emailAddress } from '#shared/rules/form.ts';
import { holderOf, isAddressProved, proveAddress, settleIn } from './addresses.ts';
import { countTry, networkFor, TOO_MANY } from './guessing.ts';
import { addressOfLink, endLinksTo, mailCode, mailPasswordLink, takeCode } from './mails.ts';
import { tidyName } from './names.ts';
import {
  accountPage,
  confirmAddressPage,
  forgottenPage,
  linkEndedPage,
  linkSentPage,
  newPasswordPage,
} from './pages.ts';
import { changePassword, hashOf, passwordProblem } from './passwords.ts';
import { hasNoPassword, people, personOf } from './people.ts';
import { accountPath, answer, redirect, type Visit, visitOf } from './visits.ts';

/** Who has just set a new password, on their way to the app: nobody types it a second time. */
const settled = oneTimeValues<{ userId: string }>(60_000, ({ userId }) => userId);
const SETTLED = 'halvo_account_settled';

/** Whoever comes from the page on which they set their new password. */
export const settledIn = (request: Request, { intent }: Visit): string | undefined =>
  intent === 'login' ? settled.take(cookieValue(request, SETTLED) ?? '')?.userId : undefined;

export const ownAccountRoutes = [
  openRoute('GET', '/halvo-account/forgotten', (request) =>
    answer(forgottenPage(visitOf(new URL(request.url).searchParams))),
  ),
  openRoute('POST', '/halvo-account/forgotten', async (request) => {
    const form = await readForm(request);
    const [visit, email] = [visitOf(form), form.get('email') ?? ''];
    const address = emailAddress.safeParse(email);
    const problem = address.success
      ? await mailPasswordLink(request, address.data)
      : 'Enter an email address, like name@example.com.';
    return answer(
      problem ? forgottenPage(visit, { problem, email }) : linkSentPage(visit, address.data ?? ''),
    );
  }),

  // Mail programs look at links before people do, so this one changes nothing.
  openRoute('GET', '/halvo-account/password', (request) => {
    const key = new URL(request.url).searchParams.get('key') ?? '';
    return answer(pageBehind(key));
  }),
  openRoute('POST', '/halvo-account/password', async (request) => {
    const form = await readForm(request);
    const [key, password] = [form.get('key') ?? '', form.get('password') ?? ''];
    const problem = passwordProblem(password);
    if (problem) return answer(pageBehind(key, problem));
    const hash = await hashOf(password);
    const userId = write(() => {
      const email = addressOfLink(key);
      if (!email) return undefined;
      const holder = holderOf(email);
      const name = tidyName(form.get('name') ?? '') || holder?.name || email.replace(/@.*/, '');
      const isTheirs = holder?.isProved || (holder?.isUsed && form.get('whose') !== 'new');
      endLinksTo(email);
      return settleIn({ email, name, password: hash }, isTheirs === true);
    });
    if (!userId) return answer(linkEndedPage());
    // The app may wait for them in this browser.
    return redirect(
      '/api/auth/native/again?else=login',
      cookie(SETTLED, settled.keep({ userId }), '/halvo-account', 60),
    );
  }),

  openRoute('GET', accountPath, (request) => {
    const account = accountOfToken(sessionToken(request) ?? '');
    return account ? ownPage(account) : signInFirst();
  }),
  openRoute('POST', '/halvo-account/change-password', async (request) => {
    const form = await readForm(request);
    const account = accountOfToken(sessionToken(request) ?? '');
    if (!account) return signInFirst();
    const problem = await changePassword(account, form.get('before') ?? '', form.get('password') ?? '');
    return ownPage(
      account,
      problem
        ? { problem }
        : { done: 'Your password is changed. Wherever else you were signed in, you are signed out.' },
    );
  }),
  openRoute('POST', '/halvo-account/confirm', async (request) => {
    const form = await readForm(request);
    const account = accountOfToken(sessionToken(request) ?? '');
    const email = account && personOf(account.userId)?.email.toLowerCase();
    if (!account || !email) return signInFirst();
    const code = form.get('code');
    if (code === null) {
      const problem = await mailCode(request, email);
      return problem ? ownPage(account, { problem }) : answer(confirmAddressPage(email));
    }
    const takeBack = countTry(networkFor(request, 'code'));
    if (!takeBack) return answer(confirmAddressPage(email, TOO_MANY));
    if (!takeCode(email, code)) {
      return answer(confirmAddressPage(email, 'That is not the code of the newest email. Look once more.'));
    }
    takeBack();
    write(() => proveAddress(account.userId));
    return ownPage(account, { done: 'Your email address is confirmed.' });
  }),
];

function pageBehind(key: string, problem?: string) {
  const email = addressOfLink(key);
  if (!email) return linkEndedPage();
  const holder = holderOf(email);
  const isTheirs = holder !== undefined && (holder.isProved || (holder.isUsed && onLoopback()));
  return newPasswordPage({
    key,
    email,
    problem,
    ...(!isTheirs && { name: holder?.name ?? '' }),
    ...(!isTheirs && holder?.isUsed && { person: personOf(holder.id) }),
  });
}

function ownPage({ userId }: Account, said: { problem?: string; done?: string } = {}): Response {
  const person = personOf(userId);
  if (!person) return signInFirst();
  const hasPassword = people(sql`users.id = ${userId} and ${hasNoPassword}`).length === 0;
  return answer(accountPage(person, { ...said, hasPassword, isProved: isAddressProved(userId) }));
}

const signInFirst = () => redirect(`/api/auth/login?${new URLSearchParams({ returnTo: accountPath })}`);
