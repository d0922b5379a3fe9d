/*
 * Offers consent with a mail provider as an alternative to typing a password. The providers come
 * from the app's own list, cut down to those the server reports as offered. One connect state is
 * shared by the whole block, so the buttons, the notice about waiting and the error all speak of
 * the same attempt. The single button is exported too, for places that bring their own connect
 * state.
 */
import type { ConsentProvider } from '#shared/vocabulary/mailboxes.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { BrowserWaitNotice } from '../../public/browser-wait-notice.tsx';
import { useMailProviders } from '../queries.ts';
import { type AccessChoice, accessPayload } from './access-choice.ts';
import style from './connecting.module.css';
import { oneClickProviders, ProviderMark, providerNames } from './providers.tsx';
import { type MailboxConnect, useConnectMailbox } from './use-connect-mailbox.ts';

/** Those that this server offers. */
export function useOneClickProviders(): ConsentProvider[] {
  // Until the answer is there, `offered` is undefined and the list is empty. Filtering the fixed
  // list keeps the order of the buttons, whatever order the answer has.
  const { data: offered } = useMailProviders();
  return oneClickProviders.filter((provider) => offered?.[provider]);
}

/** A button for each provider whose mailboxes need no password here. `lead`: with a word about what happens. */
export function OneClickConnect({ lead = false, access }: { lead?: boolean; access: AccessChoice }) {
  const offered = useOneClickProviders();
  const connect = useConnectMailbox();
  if (offered.length === 0) return null;
  // The joining word carries the first possessive and the sentence adds the last one: two names
  // give “Google’s or Microsoft’s own page”, a single one “Google’s own page”.
  const names = offered.map((provider) => providerNames[provider]).join(translate('’s or '));
  return (
    <div className={style.block}>
      {lead && (
        <p>
          <b>{translate('Connect in one click.')}</b>{' '}
          {translate(
            'Sign in to the mailbox on {names}’s own page. Halvo Varno never sees the password, and you can disconnect it at any time.',
            { names },
          )}
        </p>
      )}
      <div className={style.providers}>
        {offered.map((provider) => (
          <ConnectButton key={provider} provider={provider} connect={connect} access={access} />
        ))}
      </div>
      <BrowserWaitNotice waiting={connect.waitsFor !== undefined} />
      <ErrorNotice error={connect.error} />
    </div>
  );
}

type ConnectButtonProps = { provider: ConsentProvider; connect: MailboxConnect; access: AccessChoice };

/**
 * While one provider is waited for, its button looks busy and the others are disabled as well,
 * since `connect` follows one attempt at a time.
 */
export function ConnectButton({ provider, connect, access }: ConnectButtonProps) {
  return (
    <Button
      variant="secondary"
      size="lg"
      block
      icon={<ProviderMark provider={provider} />}
      busy={connect.waitsFor === provider}
      disabled={connect.waitsFor !== undefined}
      data-help={`connect-${provider}`}
      onClick={() => connect.connect({ provider, ...accessPayload(access) })}
    >
      {translate('Connect {name}', { name: providerNames[provider] })}
    </Button>
  );
}
