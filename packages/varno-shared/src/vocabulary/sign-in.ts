/** `login`: anyone; `reauth`: the same person once more; `mfa`: with their authenticator app. */
const SIGN_IN_INTENTS = ['login', 'reauth', 'mfa'] as const;
export type SignInIntent = (typeof SIGN_IN_INTENTS)[number];

/** Anything unknown is an ordinary sign-in. */
export const signInIntentOf = (value: unknown): SignInIntent =>
  SIGN_IN_INTENTS.find((intent) => intent === value) ?? 'login';
