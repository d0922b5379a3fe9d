/*
 * Picks one of two explanations by the `code` in the address and offers to begin again.
 * `mfa_required` gets the sentence about the authenticator; an unknown or missing `code` gets the
 * one about an expired sign-in. The button starts the same `login` in both cases.
 */
import { useSearchParams } from 'react-router';
import { inEnglish } from '#shared/words.ts';
import { signInRedirect } from '#web/foundation/api.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { AuthCard } from '#web/foundation/ui/page.tsx';
import { asEnglish } from '#web/foundation/words.ts';

/** Where the server sends the browser when a sign-in fails. */
export function SignInProblemPage() {
  const [query] = useSearchParams();
  return (
    <AuthCard title={inEnglish('Sign-in did not finish')}>
      <p>
        {query.get('code') === 'mfa_required'
          ? asEnglish(inEnglish('Your authenticator code is needed for this.'))
          : asEnglish(inEnglish('The sign-in expired or was started in a different browser or tab.'))}
      </p>
      <Button size="lg" block onClick={() => signInRedirect('login', '/app')}>
        {inEnglish('Try again')}
      </Button>
    </AuthCard>
  );
}
