/*
 * Decides from the sign-in state whether its children are drawn, and what stands there otherwise.
 * A person who is in is handed to `children` as `me`, except in a sign-in popup, which has only to
 * close. Somebody who is out gets a page for the host or the embedding frame, whose `onSignedIn`
 * runs `refresh`, or is sent away to sign in.
 */
import { type ReactNode, useEffect } from 'react';
import type { Me } from '#shared/records/me.ts';
import { isSignInPopup } from '#web/foundation/host/sign-in-popup.ts';
import { askSignIn, isFramed, isHosted } from '#web/foundation/host.ts';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { translate } from '#web/foundation/words.ts';
import { EmbeddedSignInPage } from '../sign-in/embedded-sign-in-page.tsx';
import { HostSignInPage } from '../sign-in/host-sign-in-page.tsx';
import { SignedInClosePage } from '../sign-in/signed-in-close-page.tsx';
import { useFreshReturn } from '../sign-in/use-fresh-return.ts';
import { LoadProblemPage } from './load-problem-page.tsx';
import style from './placeholder.module.css';
import { Placeholder } from './placeholder.tsx';
import type { SignedIn } from './signed-in.ts';

type Props = {
  signedIn: SignedIn;
  refresh: () => Promise<void>;
  /** What only signed-in people see. */
  children: (me: Me) => ReactNode;
};

/** Lets signed-in people through and leads all others to the sign-in that their place allows. */
export function SignInGate({ signedIn, refresh, children }: Props) {
  if (signedIn.state === 'loading') return <Placeholder />;
  if (signedIn.state === 'failed') return <LoadProblemPage error={signedIn.error} retry={refresh} />;
  if (signedIn.state === 'in') return isSignInPopup() ? <SignedInClosePage /> : children(signedIn.me);
  // Only 'out' is left from here on, so the place alone decides.
  if (isHosted()) return <HostSignInPage onSignedIn={refresh} />;
  return isFramed() ? <EmbeddedSignInPage onSignedIn={refresh} /> : <LeavingForSignIn />;
}

function LeavingForSignIn() {
  // In an effect, since leaving must not happen while React draws; the empty list asks once per
  // mount.
  useEffect(() => askSignIn('login'), []);
  useFreshReturn();
  return (
    <main className={style.leaving}>
      <Loading label={translate('Taking you to Halvo Account…')} />
    </main>
  );
}
