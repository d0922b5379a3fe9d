/*
 * Opens the sign-in window and then asks the server again and again whether there is a session.
 * `openedAt` is both the sign that the page waits and the start of its time limit; the effect that
 * depends on it does the polling. A session handed over by the window sets `hasSession`, which
 * runs the effect anew and looks at once.
 */
import { useEffect, useState } from 'react';
import { postToCrmHost } from '#web/foundation/host/crm-embed.ts';
import { openSignInPopup, signInGiveUpMs, signInPollMs } from '#web/foundation/host/sign-in-popup.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { AuthCard } from '#web/foundation/ui/page.tsx';
import { translate } from '#web/foundation/words.ts';
import { loadMe } from '../root/queries.ts';

/** Signing in while another page holds this one: in a window of its own, for which this page waits. */
export function EmbeddedSignInPage({ onSignedIn }: { onSignedIn: () => Promise<void> }) {
  const [openedAt, setOpenedAt] = useState<number>();
  const [hasSession, setHasSession] = useState(false);

  useEffect(() => {
    if (openedAt === undefined) return undefined;
    let timer = setTimeout(look, hasSession ? 0 : signInPollMs);
    let hasLeft = false;
    async function look() {
      // The limit counts from the last press, as each press sets `openedAt` and restarts the
      // effect. `Number` is there for the type, since the check above does not narrow inside this
      // function.
      if (Date.now() - Number(openedAt) > signInGiveUpMs) {
        setOpenedAt(undefined);
        return;
      }
      try {
        await loadMe();
        // Clearing the timer cannot stop a look that already awaits its answer. Without this flag
        // a replaced run would also report the sign-in.
        if (hasLeft) return;
        postToCrmHost({ v: 1, type: 'varno:signed-in' });
        await onSignedIn();
      } catch {
        // Not signed in yet, or not to be learnt just now.
        if (!hasLeft) timer = setTimeout(look, signInPollMs);
      }
    }
    return () => {
      hasLeft = true;
      clearTimeout(timer);
    };
  }, [openedAt, hasSession, onSignedIn]);

  const open = () => {
    openSignInPopup('login', () => setHasSession(true));
    setOpenedAt(Date.now());
  };

  const isWaiting = openedAt !== undefined;
  return (
    <AuthCard title={translate('Sign in to Halvo Varno')}>
      <p role="status">
        {isWaiting
          ? translate('Finish signing in in the window that opened. This page updates by itself.')
          : translate('Sign in with your Halvo Account to use Halvo Varno here.')}
      </p>
      <Button size="lg" block onClick={open}>
        {isWaiting ? translate('Open the sign-in window again') : translate('Sign in')}
      </Button>
    </AuthCard>
  );
}
