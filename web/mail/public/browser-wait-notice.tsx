/*
 * Tells the person to finish connecting in the browser and offers a way to cancel. Cancelling goes
 * to the desktop host; the notice itself stays until the caller changes waiting.
 */
import { varnoDesktop } from '#web/foundation/host.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import style from '../mailboxes/connecting/connecting.module.css';

/** In the desktop app, the provider's page opens in the browser. */
export function BrowserWaitNotice({ waiting }: { waiting: boolean }) {
  // Both are needed: outside the desktop app there is no host whose sign-in the button could
  // cancel.
  if (!waiting || !varnoDesktop) return null;
  return (
    <Notice kind="info">
      <span className={style.wait}>
        {translate('Finish connecting in your browser. Halvo Varno opens again when you are done.')}
        <Button variant="secondary" size="sm" onClick={() => varnoDesktop?.cancelSignIn()}>
          {translate('Cancel')}
        </Button>
      </span>
    </Notice>
  );
}
