/** Making an account, and proving its address: with a code that is mailed there, or with an invitation that was. */
import { fromAreas } from '#server/core/areas.ts';
import { write } from '#server/core/database.ts';
import { oneTimeValues } from '#server/core/one-time.ts';
import { readForm } from '#server/core/requests/bodies.ts';
import { openRoute } from '#server/core/routes.ts';
import { onLoopback } from '#server/core/settings.ts';
import { emailAddress } from '#shared/rules/form.ts';
import { HOUR_MS } from '#shared/vocabulary/durations.ts';
import { type Chosen, type Holder, holderOf, settleIn } from './addresses.ts';
import { countTry, MOST_CODES, networkFor, TOO_MANY, uncount } from './guessing.ts';
import { mailCode, takeCode } from './mails.ts';
import { tidyName } from './names.ts';
import { codePage, newAccountPage, secretField, whosePage } from './pages.ts';
import { hashOf, passwordProblem } from './passwords.ts';
import { personOf } from './people.ts';
import { answer, goBack, type Visit, visitOf } from './visits.ts';

/**
 * What waits between the form and the code. Its password is a hash already, so an entry can go to
 * settleIn as it is, and what was typed is not kept.
 */
type Newcomer = Chosen & {
  isProved: boolean;
  /** Once they have their account: the answer may have been lost on its way. */
  userId?: string;
};

/**
 * The forms carry the secret of an entry, not its name or hash. The routes look it up with find
 * and leave it in place, because one secret has to last through wrong codes and through the
 * question of whosePage.
 */
const newcomers = oneTimeValues<Newcomer>(HOUR_MS, ({ userId }) => userId);

const wasInvited = (email: string, invitation: string): boolean =>
  fromAreas('invitedAddress').some(([, addressOf]) => addressOf(invitation) === email);

export const newcomerRoutes = [
  openRoute('GET', '/halvo-account/new', (request) =>
    answer(newAccountPage(visitOf(new URL(request.url).searchParams))),
  ),
  openRoute('POST', '/halvo-account/new', async (request) => {
    const form = await readForm(request);
    const visit = visitOf(form);
    const typed = { name: form.get('name') ?? '', email: form.get('email') ?? '' };
    const password = form.get('password') ?? '';
    const refuse = (problem: string) => answer(newAccountPage(visit, { ...typed, problem }));
    // A name of spaces alone passes the browser's required, but is empty after this.
    const name = tidyName(typed.name);
    const address = emailAddress.safeParse(typed.email);
    if (name === '') return refuse('Enter your name.');
    if (!address.success) return refuse('Enter an email address, like name@example.com.');
    const problem = passwordProblem(password);
    if (problem) return refuse(problem);

    const email = address.data;
    const isProved = onLoopback() || wasInvited(email, form.get('invitation') ?? '');
    // First, since it is counted: hashing takes long.
    const unsent = isProved ? undefined : await mailCode(request, email);
    if (unsent) return refuse(unsent);
    const newcomer: Newcomer = { name, email, password: await hashOf(password), isProved };
    const secret = newcomers.keep(newcomer);
    // Whoever is proved already skips the code page. If letSettle has to ask whose an account is,
    // the answer still goes to the code route, which then asks for no code.
    return isProved ? letSettle(visit, secret, newcomer) : answer(codePage(visit, { secret, email }));
  }),
  openRoute('POST', '/halvo-account/code', async (request) => {
    const form = await readForm(request);
    const [visit, secret] = [visitOf(form), form.get('secret') ?? ''];
    const newcomer = newcomers.find(secret);
    if (!newcomer) {
      return answer(newAccountPage(visit, { problem: 'That took too long. Create your account once more.' }));
    }
    const { email } = newcomer;
    if (!newcomer.isProved) {
      // Counted before the code is compared, so a wrong one has used up a try already. The count
      // belongs to this secret, and a right code gives the try back.
      const takeBack = countTry([`code of ${secret}`, MOST_CODES]);
      if (!takeBack) return answer(codePage(visit, { secret, email, problem: TOO_MANY }));
      if (!takeCode(email, form.get('code') ?? '')) {
        const problem = 'That is not the code from the email. Check it and try again.';
        return answer(codePage(visit, { secret, email, problem }));
      }
      takeBack();
      uncount(networkFor(request, 'mail'));
      // Set on the kept entry, because takeCode has just used up the code: the answer from
      // whosePage brings the same secret but no code, and must get past this block.
      newcomer.isProved = true;
    }
    return letSettle(visit, secret, newcomer, form.get('whose') ?? undefined);
  }),
];

/** The address is theirs. `whose`: what they say of an account that somebody has with it. */
function letSettle(visit: Visit, secret: string, newcomer: Newcomer, whose?: string): Response {
  const { email, name } = newcomer;
  // A form sent again after the account was made skips settleIn and only goes back to the app.
  if (newcomer.userId === undefined) {
    const holder = holderOf(email);
    if (holder && isTaken(holder)) {
      const problem = 'There is an account with this address. Sign in with it.';
      return answer(newAccountPage(visit, { problem, name, email }));
    }
    if (holder?.isUsed && whose === undefined) {
      const form = { action: '/halvo-account/code', fields: secretField(visit, secret) };
      return answer(whosePage(personOf(holder.id), form));
    }
    // Only "mine" joins the account that is there. With "new", or when nothing had to be asked,
    // settleIn gets false.
    newcomer.userId = write(() => settleIn(newcomer, whose === 'mine'));
  }
  return goBack(visit, newcomer.userId);
}

/**
 * A proved address is taken everywhere. One that is used but unproved is taken only on loopback,
 * where newcomers count as proved without reading any mail; elsewhere letSettle asks whose it is.
 */
const isTaken = ({ isProved, isUsed }: Holder) => isProved || (isUsed && onLoopback());
