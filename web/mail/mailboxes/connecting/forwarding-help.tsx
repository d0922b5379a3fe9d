/*
 * Shows the address to which a mailbox's provider must forward its mail, with a button that copies
 * it and folded instructions for two common providers. Nothing is saved or checked here: the
 * forwarding itself is set up at the provider.
 */
import { Copy } from 'lucide-react';
import { inEnglish } from '#shared/words.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useFailureToast } from '#web/foundation/ui/use-action.ts';
import { translate } from '#web/foundation/words.ts';
import style from './connecting.module.css';

/**
 * forwardTo is where the mail has to go, address is the mailbox that customers write to; swapping
 * them would tell people to forward the wrong way round.
 */
type ForwardingHelpProps = { forwardTo: string; address: string; isDevelopment: boolean };

/** Where the provider of the mailbox has to pass its mail on to, and how one tells it to. */
export function ForwardingHelp({ forwardTo, address, isDevelopment }: ForwardingHelpProps) {
  const toast = useToast();
  const tellFailure = useFailureToast();
  // The clipboard answers with a promise and may refuse, for example when the browser denies
  // permission. The success toast therefore waits for it, and a refusal goes to tellFailure as the
  // second argument of then. That handles the rejection, so the click handler can discard the
  // promise.
  const copy = () =>
    navigator.clipboard.writeText(forwardTo).then(() => toast(translate('Address copied')), tellFailure);
  return (
    <div className={style.forwarding}>
      <p>
        {translate('Forward')} <b>{address}</b> {translate('to:')}
      </p>
      <p className={style.forwardTo} data-help="forwarding-address">
        <code>{forwardTo}</code>
        <Button variant="secondary" size="sm" icon={<Copy />} onClick={() => void copy()}>
          {translate('Copy')}
        </Button>
      </p>
      <details>
        <summary>{translate('How to set up forwarding')}</summary>
        <ul>
          <li>
            <b>{inEnglish('Gmail / Google Workspace:')}</b>{' '}
            {translate(
              'Settings, See all settings, Forwarding and POP/IMAP, Add a forwarding address. Gmail sends a confirmation email, which arrives here as a ticket: open it and click the link.',
            )}
          </li>
          <li>
            <b>{inEnglish('Microsoft 365 / Outlook:')}</b>{' '}
            {translate(
              'Settings, Mail, Forwarding, Enable forwarding, and keep a copy. Your administrator may need to allow forwarding outside the organization.',
            )}
          </li>
          {isDevelopment && (
            <li>{translate('Development: no mail relay delivers here; use the pretend email below.')}</li>
          )}
        </ul>
      </details>
    </div>
  );
}
