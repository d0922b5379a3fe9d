/**
 * A mail provider's consent for a mailbox. Its answer reaches the server through the person's app, which takes any
 * answer that comes; only the `state` tells whose it is. So it belongs to who began, and works once.
 */
import type { Member } from '#server/core/accounts.ts';
import { oneTimeValues } from '#server/core/one-time.ts';

type Asker = Pick<Member, 'membershipId'>;

/** As long as the apps wait. */
const consents = oneTimeValues<Asker>(10 * 60_000);

/** Answers the `state` to send along to the provider. */
export const beginConsent = ({ membershipId }: Asker): string => consents.keep({ membershipId });

/** The code of why the mailbox cannot be connected. */
export function consentProblem(
  { membershipId }: Asker,
  answer: { state: string; error?: string },
): string | undefined {
  const asker = consents.take(answer.state);
  if (!asker) return 'expired';
  if (asker.membershipId !== membershipId) return 'wrong_person';
  if (answer.error) return answer.error === 'access_denied' ? 'denied' : 'provider_error';
  return undefined;
}
