/*
 * Asks whether a waiting app may use the account of this browser. The page looks up the pending
 * app once, stays empty until the answer is there, and then shows either the question or a notice
 * that the sign-in expired. Allowing and cancelling leave as an ordinary form post, while changing
 * the account goes through a script call and a change of address.
 */
import { MonitorSmartphone } from 'lucide-react';
import { type SubmitEvent, useEffect, useState } from 'react';
import { Button } from '#web/foundation/ui/button.tsx';
import { AuthCard } from '#web/foundation/ui/page.tsx';
import { translate } from '#web/foundation/words.ts';
import { BesideIcon } from './beside-icon.tsx';
import style from './sign-in.module.css';
import { useFreshReturn } from './use-fresh-return.ts';
import { deviceText, pendingApp, switchAccount } from './waiting-app.ts';

type App = NonNullable<Awaited<ReturnType<typeof pendingApp>>>;

/** Where a person lets an app sign in with the account that this browser is signed in with. */
export function AppSignInPage() {
  // Three states: `undefined` while the answer is awaited, `null` when no app is waiting,
  // otherwise the app.
  const [app, setApp] = useState<App | null>();
  // `void` keeps the promise from being returned to React, which expects a cleanup function or
  // nothing.
  useEffect(() => void pendingApp().then(setApp), []);
  useFreshReturn();
  if (app === undefined) return null;
  return app ? <ContinuePage {...app} /> : <ExpiredPage />;
}

function ExpiredPage() {
  return (
    <AuthCard title={translate('Sign-in did not finish')}>
      <p>
        {translate(
          'This sign-in expired or was started somewhere else. Go back to the Halvo Varno app and sign in again.',
        )}
      </p>
    </AuthCard>
  );
}

function ContinuePage({ name, device }: App) {
  const [chosen, setChosen] = useState<string>();

  // `submitter` is the button that was pressed. Its value, `allow` or `deny`, is what the form
  // sends as `decision` and also what marks that button as busy.
  const submit = ({ nativeEvent: { submitter } }: SubmitEvent) => {
    // A button that is disabled before the form has left does not send its value.
    setTimeout(() => setChosen((submitter as HTMLButtonElement | null)?.value));
  };
  const changeAccount = async () => {
    setChosen('another');
    try {
      // Without an address to go to, the sign-in is treated as expired. After a success `chosen`
      // stays set, so the buttons remain disabled while the browser leaves; only a failure frees
      // them again.
      location.assign((await switchAccount()) ?? '/sign-in-problem?code=native_sign_in_expired');
    } catch {
      setChosen(undefined);
    }
  };
  // With `allow` chosen, that button is busy and all three are disabled, so a second answer cannot
  // follow the first.
  const whether = (value: string) => ({ busy: chosen === value, disabled: chosen !== undefined });

  return (
    <AuthCard title={translate('Continue to the app?')}>
      <form method="post" action="/api/auth/native/approve" onSubmit={submit} className={style.form}>
        <BesideIcon icon={<MonitorSmartphone />}>
          {translate("You're signed in as")} <b>{name}</b>
          {translate('. Continue only if you just started signing in on')} <b>{deviceText(device)}</b>.
        </BesideIcon>
        <Button type="submit" name="decision" value="allow" size="lg" block {...whether('allow')}>
          {translate('Continue to the app')}
        </Button>
        <Button
          type="submit"
          name="decision"
          value="deny"
          variant="ghost"
          size="lg"
          block
          {...whether('deny')}
        >
          {translate('Cancel')}
        </Button>
      </form>
      <Button variant="ghost" size="lg" block onClick={() => void changeAccount()} {...whether('another')}>
        {translate('Use another account')}
      </Button>
    </AuthCard>
  );
}
