/*
 * Chooses one of three pages from two independent answers: whether an app waits for a sign-in in
 * this browser, and whether the person is still signed in. Nothing is drawn until both are known.
 * A waiting app comes first, whatever the session's state; otherwise the page confirms the
 * sign-out or says that it did not finish.
 */
import { useEffect, useState } from 'react';
import { Link } from 'react-router';
import { inEnglish } from '#shared/words.ts';
import { productName, signInRedirect } from '#web/foundation/api.ts';
import { Button, buttonLook } from '#web/foundation/ui/button.tsx';
import { AuthCard } from '#web/foundation/ui/page.tsx';
import { asEnglish, translate } from '#web/foundation/words.ts';
import type { SignedIn } from '../root/signed-in.ts';
import { useSignOut } from './use-sign-out.ts';
import { deviceText, waitingApp } from './waiting-app.ts';

/** Where signing out ends. An app that waits for another account to sign in here goes on from this page. */
export function SignedOutRoute({ signedIn }: { signedIn: SignedIn }) {
  // `undefined` until the answer is there, `null` when no app waits. The two must stay apart, as
  // only the first holds the page back.
  const [app, setApp] = useState<Awaited<ReturnType<typeof waitingApp>>>();
  // `void` keeps the promise from being returned, which React would take for a cleanup function.
  // No `catch` is needed, since `waitingApp` turns failed requests into `null`.
  useEffect(() => void waitingApp().then(setApp), []);
  if (app === undefined || signedIn.state === 'loading') return null;
  if (app) return <WaitingAppPage device={deviceText(app.device)} />;
  // Only `out` counts as signed out; any other state that is not `loading` leads to the warning.
  return signedIn.state === 'out' ? <SignedOutPage /> : <SignOutProblemPage />;
}

/**
 * `device` arrives as finished text from `deviceText`, which falls back to a phone or tablet when
 * the app named none.
 */
function WaitingAppPage({ device }: { device: string }) {
  return (
    <AuthCard title={translate('You are signed out')}>
      <p>
        {translate('Sign in with the account you want to use in the Halvo Varno app on')} <b>{device}</b>.
      </p>
      <Button size="lg" block onClick={() => location.assign('/api/auth/native/again')}>
        {translate('Sign in with another account')}
      </Button>
    </AuthCard>
  );
}

function SignedOutPage() {
  return (
    <AuthCard title={inEnglish('You are signed out')}>
      <p>
        <bdi dir="ltr">
          {inEnglish('You have been signed out of')} {productName()}{' '}
          {inEnglish('and your Halvo Account on this device.')}
        </bdi>
      </p>
      <Button size="lg" block onClick={() => signInRedirect('login', '/app')}>
        {inEnglish('Sign in again')}
      </Button>
    </AuthCard>
  );
}

/** Nobody should leave a shared computer in the false belief that they are signed out. */
function SignOutProblemPage() {
  // The busy state is shared by all users of the hook and stays on after a successful sign-out
  // until the page goes.
  const { isSigningOut, signOut } = useSignOut();
  return (
    <AuthCard title={inEnglish('Signing out did not finish')}>
      <p>{asEnglish(inEnglish('You may still be signed in on this device.'))}</p>
      <Button size="lg" block busy={isSigningOut} onClick={signOut}>
        {inEnglish('Sign out')}
      </Button>
      <Link to="/app" className={buttonLook({ variant: 'ghost', size: 'lg', block: true })}>
        {inEnglish('Back to Halvo Varno')}
      </Link>
    </AuthCard>
  );
}
