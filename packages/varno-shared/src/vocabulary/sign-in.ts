import type { SignInOutcome } from '../records/sign-in-approvals.ts';
import { type Word, wordKey } from '../words.ts';

/** `login`: anyone; `reauth`: the same person once more; `mfa`: with their authenticator app. */
const SIGN_IN_INTENTS = ['login', 'reauth', 'mfa'] as const;
export type SignInIntent = (typeof SIGN_IN_INTENTS)[number];

/** Anything unknown is an ordinary sign-in. */
export const signInIntentOf = (value: unknown): SignInIntent =>
  SIGN_IN_INTENTS.find((intent) => intent === value) ?? 'login';

/** What is said once a sign-in somewhere else was answered. */
export const signInApprovalOutcomes: Record<SignInOutcome, { kind: 'ok' | 'warn' | 'error'; text: Word }> = {
  approved: { kind: 'ok', text: wordKey('Approved. The other sign-in continues.') },
  wrong_number: {
    kind: 'warn',
    text: wordKey('That was not the number on the sign-in screen, so the sign-in was refused.'),
  },
  denied: {
    kind: 'error',
    text: wordKey('Refused. We emailed you: someone knows your password, so change it now.'),
  },
};
