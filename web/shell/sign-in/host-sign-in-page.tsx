/*
 * Hands the sign-in to the app around the page through `bridgeSignIn` and waits for it to settle.
 * `busy` and `error` decide what is shown: with a desktop bridge, waiting replaces the button by a
 * status and a way to cancel; without one, the button stays and shows itself busy. Success goes on
 * to `onSignedIn`, and failure comes back as a notice above the button.
 */
import { type ReactNode, useState } from 'react';
import type { SignInIntent } from '#shared/vocabulary/sign-in.ts';
import { bridgeSignIn, SignInError, varnoDesktop } from '#web/foundation/host.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { UserError } from '#web/foundation/ui/errors.ts';
import { Spinner } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { AuthCard } from '#web/foundation/ui/page.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './sign-in.module.css';

type Props = {
  onSignedIn: () => Promise<void>;
  intent?: SignInIntent;
  title?: string;
  /** In place of what the app is. */
  children?: ReactNode;
};

/** Signing in inside the desktop or the phone app, which leads through a browser and back. */
export function HostSignInPage({ onSignedIn, intent = 'login', title, children }: Props) {
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState<UserError>();

  const signIn = async () => {
    setBusy(true);
    // Cleared before the attempt, so that an old failure does not stand beside the new wait.
    setError(undefined);
    // A rejected `onSignedIn` is caught inside this block and reloads the page. It must not reach
    // the outer `catch`, which would tell somebody who is signed in that signing in failed.
    try {
      await bridgeSignIn(intent);
      // The page that loads anew tells why nothing comes, and goes on once it does.
      await onSignedIn().catch(() => location.reload());
    } catch (failure) {
      // Breaking off was the person's own choice and needs no notice. Everything else is wrapped
      // with a text that can be shown.
      if (!(failure instanceof SignInError && failure.canceled)) setError(new UserError(messageOf(failure)));
    }
    // Reached after success, failure and cancelling alike, so the button comes back in each case.
    setBusy(false);
  };

  return (
    <AuthCard title={title ?? translate('Welcome to Halvo Varno')}>
      <p>{children ?? translate('Team chat and your shared inbox. Sign in with your Halvo Account.')}</p>
      <ErrorNotice error={error} />
      {busy && varnoDesktop ? (
        <WaitingForBrowser cancel={varnoDesktop.cancelSignIn} />
      ) : (
        <Button size="lg" block busy={busy} onClick={() => void signIn()}>
          {intent === 'mfa' ? translate('Continue with Halvo Account') : translate('Sign in')}
        </Button>
      )}
    </AuthCard>
  );
}

/**
 * `cancel` does not end the waiting by itself: this stays until `bridgeSignIn` settles and `busy`
 * falls.
 */
function WaitingForBrowser({ cancel }: { cancel: () => void }) {
  return (
    <>
      <p role="status" tabIndex={-1} ref={takeFocus} className={style.waiting}>
        <Spinner />
        {translate('Finish signing in in your browser. Halvo Varno opens again when you are done.')}
      </p>
      <Button variant="secondary" size="lg" block onClick={() => cancel()}>
        {translate('Cancel')}
      </Button>
    </>
  );
}

/** The button that had it is gone. */
const takeFocus = (element: HTMLElement | null) => element?.focus();

/**
 * `||` and not `??`, so that an error with the message '' also gets the general sentence, as does
 * a thrown value that is no `Error`.
 */
const messageOf = (failure: unknown) =>
  (failure instanceof Error && failure.message) || translate('Signing in did not finish. Try again.');
