/**
 * What the server mails to an address, and only its reader can bring: a code to type, or a link that sets a new password. Whoever
 * asks learns nothing about the address: each request sends one e-mail, and the pages say the same. Of many requests only the
 * first few send one. What came with those goes on working, so nobody is kept out by them.
 */
import { randomInt } from 'node:crypto';
import { fromNow, now, nowInMs } from '#server/core/clock.ts';
import { get, insert, run, sql, write } from '#server/core/database.ts';
import { hashOf, newKey } from '#server/core/keys.ts';
import { Refusal } from '#server/core/refusal.ts';
import { settings } from '#server/core/settings.ts';
import { sendAppEmail } from '#server/domains/mail/public/app-email.ts';
import { ts } from '#shared/i18n-server/ts.ts';
import { isLanguage, type Language, languageFromTags } from '#shared/languages.ts';
import { HOUR_MS } from '#shared/vocabulary/durations.ts';
import { holderOf } from './addresses.ts';
import { countTry, isKnownBrowser, mailsTo, networkFor, TOO_MANY } from './guessing.ts';

export const mailTables = {
  'links that set a new password': `
  create table passwordLinks (
    keyHash text primary key,
    email text not null,                    -- in lower case: whoever brings the key reads what is mailed there
    expiresAt text not null
  ) strict, without rowid;`,
};

/** By address. A page that asks once more does not make what was mailed before worthless. */
const codes = new Map<string, { code: string; expires: number }>();

/** Without letters and digits that sound or look like others. So many that nobody finds one by guessing. */
const SIGNS = 'abcdefghjkmnpqrstuvwxyz23456789';
const newCode = () => Array.from({ length: 8 }, () => SIGNS[randomInt(SIGNS.length)]).join('');

function codeFor(email: string): string {
  for (const [key, { expires }] of codes) if (expires <= nowInMs()) codes.delete(key);
  const { code } = codes.get(email) ?? { code: newCode() };
  codes.set(email, { code, expires: nowInMs() + HOUR_MS });
  return code;
}

/** Whether that is what was mailed to the address. It works once. */
export function takeCode(email: string, typed: string): boolean {
  const mailed = codes.get(email);
  const given = typed.toLowerCase().replace(/[^a-z0-9]/g, '');
  if (!mailed || mailed.expires <= nowInMs() || hashOf(mailed.code) !== hashOf(given)) return false;
  return codes.delete(email);
}

type Mail = { subject: string; paragraphs: string[] };
type Composed = (language: Language, link: string) => Mail;

/** For somebody who makes an account, or confirms the address of theirs. Answers why none was sent. */
export const mailCode = (request: Request, email: string): Promise<string | undefined> =>
  mail(request, email, 'code', (language, link) => {
    if (holderOf(email)?.isProved) {
      const known =
        'There is a Halvo Account with this address already. Sign in with it, or set a new password.';
      const { subject, paragraphs } = newPassword(language, link);
      return { subject, paragraphs: [ts(language, known), ...paragraphs] };
    }
    const code = codeFor(email).replace(/(?=.{4}$)/, '-');
    return {
      subject: ts(language, 'Your code for Halvo Account: {code}', { code }),
      paragraphs: [
        `${ts(language, 'Type this code on the page that asked for it:')}\n${code}`,
        ts(language, LASTS),
      ],
    };
  });

/** For somebody who forgot their password. Answers why none was sent. */
export const mailPasswordLink = (request: Request, email: string): Promise<string | undefined> =>
  mail(request, email, 'link', (language, link) => {
    if (holderOf(email)) return newPassword(language, link);
    const unknown =
      'Somebody, perhaps you, asked for a new password for {email}. Try another address of yours, or create an account:';
    return {
      subject: ts(language, 'There is no Halvo Account with this address'),
      paragraphs: [`${ts(language, unknown, { email })}\n${link}`, ts(language, LASTS)],
    };
  });

const LASTS = 'It works once, for an hour. If you did not expect it, you can ignore this email.';

const newPassword: Composed = (language, link) => ({
  subject: ts(language, 'A new password for your Halvo Account'),
  paragraphs: [`${ts(language, 'Open this link to set a new password:')}\n${link}`, ts(language, LASTS)],
});

function newLink(email: string): string {
  const key = newKey();
  write(() => {
    run(sql`delete from passwordLinks where expiresAt <= ${now()}`);
    insert('passwordLinks', { keyHash: hashOf(key), email, expiresAt: fromNow(HOUR_MS) });
  });
  return `${settings.url}/halvo-account/password?key=${key}`;
}

/** The address to which the link was mailed. */
export const addressOfLink = (key: string): string | undefined =>
  get<{ email: string }>(
    sql`select email from passwordLinks where keyHash = ${hashOf(key)} and expiresAt > ${now()}`,
  )?.email;

async function mail(
  request: Request,
  email: string,
  kind: 'code' | 'link',
  compose: Composed,
): Promise<string | undefined> {
  const person = get<{ id: string; language: string | null }>(
    sql`select id, coalesce(language, deviceLanguage) as language from users where lower(email) = ${email}`,
  );
  // Strangers in the same network do not keep them from it.
  const isKnown = isKnownBrowser(request, email, person && { ...person, email });
  const takeBack = isKnown ? () => {} : countTry(networkFor(request, 'mail'));
  if (!takeBack) return TOO_MANY;
  const forget = countTry(mailsTo(email, kind));
  if (!forget) return undefined;
  const asked = (request.headers.get('accept-language') ?? '').split(/[,;]/).map((tag) => tag.trim());
  const language = isLanguage(person?.language) ? person.language : languageFromTags(asked);
  // Also where none is sent: an answer that takes longer for some would tell who has an account.
  const { subject, paragraphs } = compose(language, newLink(email));
  try {
    await sendAppEmail({ to: email, subject, text: paragraphs.join('\n\n') });
    return undefined;
  } catch (error) {
    takeBack();
    forget();
    return error instanceof Refusal ? error.message : 'The email could not be sent. Try again in a moment.';
  }
}
