import type { SignInApprovals, SignInOutcome } from '#shared/records/sign-in-approvals.ts';
import type { SignInAnswer } from '#shared/rules/sign-in-approvals.ts';
import { apiRequest } from '#web/foundation/api.ts';

/** Sign-ins that wait for the person. Not cached: each of them lasts two minutes. */
export const fetchSignInApprovals = () => apiRequest<SignInApprovals>('GET', '/sign-in-approvals');

export const answerSignIn = (id: string, answer: SignInAnswer) =>
  apiRequest<{ outcome: SignInOutcome }>('POST', `/sign-in-approvals/${id}`, answer);
