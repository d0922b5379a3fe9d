/** What people do about their own account: a new password when they forgot theirs, another one, and their address. */
import { type Account, accountOfToken } from '#server/core/accounts.ts';
import { sql, write } from '#server/core/database.ts';
import { oneTimeValues } from '#server/core/one-time.ts';
import { readForm } from '#server/core/requests/bodies.ts';
import { cookie } from '#server/core/requests/cookies.ts';
import { cookieValue, openRoute, sessionToken } from '#server/core/routes.ts';
import { onLoopback } from '#server/core/settings.ts';
import { emailAddress } from '#shared/rules/form.ts';
import { type Holder, holderOf, isAddressProved, proveAddress, settleIn } from './addresses.ts';
import { countTry, MOST_CODES, TOO_MANY } from './guessing.ts';
import { addressOfLink, mailCode, mailPasswordLink, takeCode } from './mails.ts';
import { tidyName } from './names.ts';
import {
  accountPage,
  confirmAddressPage,
  forgottenPage,
  keyField,
  linkEndedPage,
  linkSentPage,
  newPasswordPage,
  whosePage,
} from './pages.ts';
import { changePassword, hashOf, passwordProblem } from './passwords.ts';
import { hasNoPassword, people, personOf } from './people.ts';
import { accountPath, answer, redirect, type Visit, visitOf } from './visits.ts';

/** Who has just set a new password, on their way to the app: nobody types it a second time. */
const settled = oneTimeValues<{ userId: string }>(60_000, ({ userId }) => userId);
/**
 * The cookie holds a key to `settled`, not the user's id. It is set for the path of these pages,
 * where settledIn takes the value out, so it lets somebody in once.
 */
const SETTLED = 'halvo_account_settled';

/** Whoever comes from the page on which they set their new password. */
export const settledIn = (request: Request, { intent }: Visit): string | undefined =>
  intent === 'login' ? settled.take(cookieValue(request, SETTLED) ?? '')?.userId : undefined;

/**
 * Two ways to tell who is asking: the forgotten and password routes go by an address and the key
 * mailed to it, without a session; the others go by the session and send people to sign in when
 * there is none.
 */
export const ownAccountRoutes = [
  openRoute('GET', '/halvo-account/forgotten', (request) =>
    answer(forgottenPage(visitOf(new URL(request.url).searchParams))),
  ),
  openRoute('POST', '/halvo-account/forgotten', async (request) => {
    const form = await readForm(request);
    const [visit, email] = [visitOf(form), form.get('email') ?? ''];
    const address = emailAddress.safeParse(email);
    // Undefined means no problem to show. That is also the answer when the address has had its
    // share of mails, so linkSentPage looks the same then.
    const problem = address.success
      ? await mailPasswordLink(request, address.data)
      : 'Enter an email address, like name@example.com.';
    return answer(
      problem ? forgottenPage(visit, { problem, email }) : linkSentPage(visit, address.data ?? ''),
    );
  }),

  // Mail programs look at links before people do, so this one changes nothing.
  openRoute('GET', '/halvo-account/password', (request) =>
    answer(pageBehind(new URL(request.url).searchParams)),
  ),
  openRoute('POST', '/halvo-account/password', async (request) => {
    const form = await readForm(request);
    const password = form.get('password');
    // No password field at all means that this is the answer from whosePage, which sends only the
    // key and `whose`. An empty field is '' instead, and goes on to passwordProblem.
    if (password === null) return answer(pageBehind(form));
    const name = tidyName(form.get('name') ?? '');
    // newPasswordPage shows the name field only for a new account, so a name is demanded only when
    // the form had that field.
    const problem =
      passwordProblem(password) ?? (form.has('name') && name === '' ? 'Enter your name.' : undefined);
    if (problem) return answer(pageBehind(form, problem));
    // Spares the slow hash when the link has ended. The answer is not relied on further down.
    if (!addressOfLink(form.get('key') ?? '')) return answer(linkEndedPage());
    const hash = await hashOf(password);
    const userId = write(() => {
      const email = addressOfLink(form.get('key') ?? '');
      if (!email) return undefined;
      const chosen = { email, name: name || email.replace(/@.*/, ''), password: hash };
      return settleIn(chosen, isTheirs(holderOf(email), form.get('whose')) === true);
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
    // The address comes from the account, not from the form, so nobody can confirm another one
    // here. It is put in lower case because codes are kept by the exact text: mailCode and
    // takeCode must get the same.
    const email = account && personOf(account.userId)?.email.toLowerCase();
    if (!account || !email) return signInFirst();
    const code = form.get('code');
    // Both steps use this route. The button on the account page sends no code and so asks for the
    // mail; the form of confirmAddressPage sends one.
    if (code === null) {
      const problem = await mailCode(request, email);
      return problem ? ownPage(account, { problem }) : answer(confirmAddressPage(email));
    }
    // Counted by session, since there is no secret here, and before the code is compared.
    const takeBack = countTry([`code of ${account.sessionId}`, MOST_CODES]);
    if (!takeBack) return answer(confirmAddressPage(email, TOO_MANY));
    if (!takeCode(email, code)) {
      return answer(
        confirmAddressPage(email, 'That is not the code from the email. Check it and try again.'),
      );
    }
    takeBack();
    write(() => proveAddress(account.userId));
    return ownPage(account, { done: 'Your email address is confirmed.' });
  }),
];

/** Whether an account with the address of the link is its reader's. `said`: what they say, where only they know. */
function isTheirs(holder: Holder | undefined, said: string | null): boolean | undefined {
  // An account nobody uses is theirs only if its address is proved, and no account gives false. A
  // used one is theirs when proved or on loopback; otherwise `said` decides, and undefined means
  // they must be asked first.
  if (!holder?.isUsed) return holder?.isProved === true;
  if (holder.isProved || onLoopback()) return true;
  return said === null ? undefined : said === 'mine';
}

/** What a link from an e-mail leads to. */
function pageBehind(form: URLSearchParams, problem?: string) {
  const key = form.get('key') ?? '';
  const email = addressOfLink(key);
  if (!email) return linkEndedPage();
  const holder = holderOf(email);
  const isOld = isTheirs(holder, form.get('whose'));
  if (isOld === undefined) {
    return whosePage(holder && personOf(holder.id), {
      action: '/halvo-account/password',
      fields: keyField(key),
    });
  }
  // The page sends `whose` along again, so a refused password comes back here without the question
  // being asked a second time.
  return newPasswordPage({ key, email, problem, isNew: !isOld, name: form.get('name') ?? '' });
}

function ownPage({ userId }: Account, said: { problem?: string; done?: string } = {}): Response {
  const person = personOf(userId);
  if (!person) return signInFirst();
  // Looks for this user among people without a password: no row found means they have one.
  const hasPassword = people(sql`users.id = ${userId} and ${hasNoPassword}`).length === 0;
  return answer(accountPage(person, { ...said, hasPassword, isProved: isAddressProved(userId) }));
}

const signInFirst = () => redirect(`/api/auth/login?${new URLSearchParams({ returnTo: accountPath })}`);
