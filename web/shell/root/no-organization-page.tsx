/*
 * Tells a person without an organization which e-mail address has to be invited, so that the
 * invitation reaches this very account, and offers to sign out, for instance to come back with
 * another one.
 */
import { useMe } from '#web/foundation/me.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { AuthCard } from '#web/foundation/ui/page.tsx';
import { translate } from '#web/foundation/words.ts';
import { useSignOut } from '../sign-in/use-sign-out.ts';

/** For people who are signed in and belong to no organization. */
export function NoOrganizationPage() {
  const { email } = useMe().me.user;
  const signOut = useSignOut();
  return (
    <AuthCard title={translate('You are not in a team yet')}>
      <p>{translate('Ask your vavado’s Owner or an Administrator to invite {email}.', { email })}</p>
      <Button variant="secondary" size="lg" block onClick={signOut}>
        {translate('Sign out')}
      </Button>
    </AuthCard>
  );
}
