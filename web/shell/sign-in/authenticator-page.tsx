/** The organization asks its Owners and Administrators for an authenticator app, which this sign-in did not use. */
import { ShieldCheck } from 'lucide-react';
import { ROLE_LABELS } from '#shared/vocabulary/membership.ts';
import { inEnglish } from '#shared/words.ts';
import { askSignIn, isHosted } from '#web/foundation/host.ts';
import { useMe } from '#web/foundation/me.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { AuthCard } from '#web/foundation/ui/page.tsx';
import { translate } from '#web/foundation/words.ts';
import { BesideIcon } from './beside-icon.tsx';
import { HostSignInPage } from './host-sign-in-page.tsx';

/**
 * The choice is made between two components, so each calls its own hooks and neither depends on
 * what the other needs.
 */
export const AuthenticatorPage = () =>
  isHosted() ? <AuthenticatorConfirmPage /> : <AuthenticatorStepPage />;

/**
 * Hands `refresh` on as `onSignedIn`, where the step page names `/app` as the place to return to.
 * Both ask for the same intent, `mfa`.
 */
function AuthenticatorConfirmPage() {
  const { me, refresh } = useMe();
  // The sentence below has a placeholder for the name, so a general word fills it when there is no
  // organization.
  const organization = me.organization?.name ?? translate('This organization');
  return (
    <HostSignInPage onSignedIn={refresh} intent="mfa" title={translate('Confirm with your authenticator')}>
      {translate(
        '{organization} asks Owners and Administrators to sign in with an authenticator app. Continue with Halvo Account to confirm.',
        { organization },
      )}
    </HostSignInPage>
  );
}

/**
 * The sentence goes through `inEnglish` and not `translate`, so it is English in every language of
 * the app. The `bdi` with `dir="ltr"` keeps its pieces in order on a page that runs from right to
 * left.
 */
function AuthenticatorStepPage() {
  // May be absent, which is why the role is looked up only behind a check.
  const { organization } = useMe().me;
  return (
    <AuthCard title={inEnglish('One more step')}>
      <BesideIcon icon={<ShieldCheck />}>
        <bdi dir="ltr">
          {inEnglish('As')} {organization && ROLE_LABELS[organization.role]} {inEnglish('of')}{' '}
          <b>{organization?.name}</b>
          {inEnglish(
            ', you sign in with a code from an authenticator app too. If you have not set one up yet, Halvo Account will walk you through it. It takes about a minute.',
          )}
        </bdi>
      </BesideIcon>
      <Button size="lg" block onClick={() => askSignIn('mfa', '/app')}>
        {inEnglish('Continue with Halvo Account')}
      </Button>
    </AuthCard>
  );
}
