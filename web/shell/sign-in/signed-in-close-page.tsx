import { useEffect } from 'react';
import { handOverSignIn } from '#web/foundation/host/sign-in-popup.ts';
import { AuthCard } from '#web/foundation/ui/page.tsx';
import { translate } from '#web/foundation/words.ts';

/** The end of a sign-in that ran in a pop-up window. */
export function SignedInClosePage() {
  useEffect(() => {
    handOverSignIn()
      .catch(() => {})
      .finally(() => window.close());
  }, []);
  return (
    <AuthCard title={translate('You are signed in')}>
      <p role="status">{translate('You are signed in. You can close this window.')}</p>
    </AuthCard>
  );
}
