import { askSignIn } from '#web/foundation/host.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { AuthCard } from '#web/foundation/ui/page.tsx';
import { translate } from '#web/foundation/words.ts';

/** Where the page itself cannot leave for the sign-in: in a frame and in the desktop and phone apps. */
export function SignInCard() {
  return (
    <AuthCard title={translate('Welcome to Halvo Varno')}>
      <p>{translate('Team chat and your shared inbox. Sign in with your Halvo Account.')}</p>
      <Button size="lg" block onClick={() => askSignIn('login')}>
        {translate('Sign in')}
      </Button>
    </AuthCard>
  );
}
