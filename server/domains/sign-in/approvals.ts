/** Confirming on one device that one signs in on another. The account service asks, and waits for the answer. */
import { type Account, memberOf } from '#server/core/accounts.ts';
import { fromNow, now } from '#server/core/clock.ts';
import { get, sql, whenWritten, write } from '#server/core/database.ts';
import { dueJob, schedule } from '#server/core/jobs.ts';
import { note } from '#server/core/no-room.ts';
import { notFound } from '#server/core/refusal.ts';
import { accountRoute } from '#server/core/routes.ts';
import { sendAppEmail } from '#server/domains/mail/public/app-email.ts';
import { tellDevicesOf } from '#server/domains/notifications/public/account-news.ts';
import {
  answerSignIn,
  askedSignIn,
  signInsFor,
  type WaitingSignIn,
  whenSignInWaits,
} from '#server/outside/halvo-account/approvals.ts';
import { ts } from '#shared/i18n-server/ts.ts';
import type { Language } from '#shared/languages.ts';
import type { SignInApprovals } from '#shared/records/sign-in-approvals.ts';
import { signInApprovalAnswer } from '#shared/rules/sign-in-approvals.ts';

/**
 * One and the same 404 for an unknown id, another person's request and one that is over, so the
 * answer does not tell which it was.
 */
const hasEnded = () => notFound('This sign-in request has ended.');

/** What is over, or somebody else's, is not there. */
function signInOfPath(id: string, account: Account): WaitingSignIn {
  const signIn = askedSignIn(id, account);
  // The same condition as in the list below: a session that still lacks its authenticator cannot
  // answer by guessing or knowing an id, either.
  if (!signIn || memberOf(account)?.authenticatorMissing) throw hasEnded();
  return signIn;
}

export const approvalRoutes = [
  accountRoute('GET', '/sign-in-approvals', {}, ({ account }): SignInApprovals => {
    // Or somebody with the password alone could let themselves in elsewhere.
    if (memberOf(account)?.authenticatorMissing) {
      // An ordinary answer, not a refusal, so the page can show the reason in place of the list.
      return {
        data: [],
        canApprove: false,
        reason: 'mfa_required',
        message: 'Confirm this sign-in with your authenticator app first.',
      };
    }
    return { data: signInsFor(account).map(({ approval }) => approval), canApprove: true };
  }),
  accountRoute(
    'POST',
    '/sign-in-approvals/:approval',
    { sees: { approval: signInOfPath }, body: signInApprovalAnswer },
    ({ account, approval, body }) => {
      // Has to be read before `answerSignIn`, after which the request no longer waits. An answer
      // that got lost may be given again and has the same outcome; without this, a repeated "deny"
      // would send a second e-mail.
      const isFirst = approval.state === 'waiting';
      const outcome = answerSignIn(approval, body);
      // Found, but not to be answered this way any more, for example a "deny" after an "approve".
      if (!outcome) throw hasEnded();
      if (isFirst && outcome === 'denied') {
        const { device } = approval;
        // Due at once, yet as a job, so the answer does not wait for the mail. `at` travels with
        // it: the e-mail names the time of the refusal, however late it is sent.
        write(() => schedule(tellOfRefusal, now(), { userId: account.userId, device, at: now() }));
      }
      return { outcome };
    },
  ),
];

type Person = { email: string; language: Language | null };
/**
 * The language the person chose comes before that of the device; null if neither is known, and
 * both callers then take English.
 */
const personOf = (userId: string) =>
  get<Person>(
    sql`select email, coalesce(language, deviceLanguage) as language from users where id = ${userId}`,
  );

const RETRY_MS = 10 * 60_000;

/** The device that refused told the person of this e-mail, so it goes, also when the mail server is away for a while. */
const tellOfRefusal = dueJob(
  'tell-of-refused-sign-in',
  (refused: { userId: string; device: string; at: string }) => {
    // Looked up when the job runs, so a retry uses the address and language of that moment. If the
    // person is gone by then, the job ends without a mail.
    const person = personOf(refused.userId);
    if (!person) return;
    const language = person.language ?? 'en';
    // Always in GMT, whatever the server's time zone: "2025-01-02T03:04:05.000Z" becomes "Thu, 02
    // Jan 2025 03:04:05 GMT".
    const time = new Date(refused.at).toUTCString();
    const email = {
      to: person.email,
      subject: ts(language, 'A sign-in to your Halvo Account was refused'),
      text: [
        ts(language, 'You refused a sign-in with {device} on {time}.', { device: refused.device, time }),
        ts(
          language,
          'Whoever tried it knows your password. Change it now in Halvo Account, under Security, and anywhere else you use it.',
        ),
      ].join('\n\n'),
    };
    // Nobody awaits the sending, so the job itself is done by then. A failure therefore schedules
    // a new job with the same data, ten minutes on.
    whenWritten(() => {
      sendAppEmail(email).catch(() => note(() => schedule(tellOfRefusal, fromNow(RETRY_MS), refused)));
    });
  },
);

// Registered once, when this module is loaded.
whenSignInWaits(({ userId, sessionId, approval }) => {
  const language = personOf(userId)?.language ?? 'en';
  tellDevicesOf(userId, sessionId, {
    title: ts(language, 'Is it you signing in?'),
    body: ts(language, 'Tap to approve or refuse a sign-in to your Halvo Account.'),
    url: '/app/approve-sign-in',
    sound: true,
    tag: approval.id,
    data: { kind: 'sign_in_approval' },
  });
});
