/** How the apps sign in through a browser: the authorization code flow with PKCE (RFC 7636). */
import { z } from 'zod';
import { signInIntentOf } from '../vocabulary/sign-in.ts';
import { text } from './form.ts';

/** 32 bytes, as the verifier and its SHA-256 digest are written. */
const secret = z.string().regex(/^[\w-]{43}$/);

/** Where the browser hands the answer over: the app's own link, the page that opens it, or an address that phones open in it. */
const redirectUri = text(1, 500).regex(/^(halvovarno:\/\/auth|https?:\/\/[^/?#]+\/app\/(?:desktop-)?auth)$/);

/** GET /api/auth/native/start */
export const appSignInRule = z.object({
  redirect_uri: redirectUri,
  /** Comes back with the answer, by which the app knows its own sign-in. */
  state: z.string().regex(/^[\x21-\x7e]{1,200}$/),
  code_challenge: secret,
  code_challenge_method: z.literal('S256'),
  intent: z.unknown().transform(signInIntentOf),
  /** The app's words for where it runs. People read them, and anyone can write such a link. */
  device: z
    .string()
    .regex(/^[\p{L}\p{N} '’-]{1,40}$/u)
    .optional()
    .catch(undefined),
});
export type AppSignIn = z.output<typeof appSignInRule>;

/** POST /api/auth/native/token */
export const appTokenRule = z.object({
  grant_type: z.literal('authorization_code'),
  code: text(1, 200),
  code_verifier: secret,
  redirect_uri: redirectUri,
});
