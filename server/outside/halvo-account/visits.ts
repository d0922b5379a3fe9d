/** What the app wants of the account service, and its way back from there. */
import { get, sql } from '#server/core/database.ts';
import { oneTimeValues } from '#server/core/one-time.ts';
import { type SignInIntent, signInIntentOf } from '#shared/vocabulary/sign-in.ts';
import { knownFromNowOn } from './guessing.ts';

/** `state`: by which word the app knows its own visit. Without one, the person came by an e-mail. */
export type Visit = { state: string; intent: SignInIntent };

/** What a code stands for. */
type SignIn = { userId: string; authenticator: boolean };

const codes = oneTimeValues<SignIn>(60_000, ({ userId }) => userId);

export const accountPath = '/halvo-account';
export const signInPage = (state: string, intent: string) =>
  `/halvo-account/sign-in?${new URLSearchParams({ state, intent })}`;

export const redeemCode = (code: string): SignIn | undefined => codes.take(code);

export const visitOf = (values: URLSearchParams): Visit => ({
  state: values.get('state') ?? '',
  intent: signInIntentOf(values.get('intent')),
});

/** Back to the app, with a code for who it is. */
export function goBack({ state }: Visit, userId: string, authenticator = false): Response {
  const code = codes.keep({ userId, authenticator });
  const person = get<{ email: string }>(sql`select lower(email) as email from users where id = ${userId}`);
  return redirect(
    `/api/auth/callback?${new URLSearchParams({ code, state })}`,
    knownFromNowOn({ id: userId, email: person?.email ?? '' }),
  );
}

export function redirect(location: string, cookie?: string): Response {
  return new Response(null, { status: 303, headers: { location, ...(cookie && { 'set-cookie': cookie }) } });
}

export function answer(page: { toString: () => string }): Response {
  const headers = { 'cache-control': 'no-store', 'x-frame-options': 'SAMEORIGIN' };
  return file(String(page), 'text/html; charset=utf-8', headers);
}

export const file = (
  content: string | Uint8Array<ArrayBuffer>,
  type: string,
  headers: Record<string, string> = {},
) => new Response(content, { headers: { 'content-type': type, ...headers } });
