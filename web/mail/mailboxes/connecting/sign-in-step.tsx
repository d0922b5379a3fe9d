/*
 * Shows the second step of adding a mailbox: what is known about its servers, the ways to sign in,
 * and the settings for those who want to type them. The form and the way in are handed down, and
 * each input goes back up through `change`, so this step holds no copy of them. Which parts appear
 * follows from `way`, `found` and `forwarding` together. Connecting by consent runs beside this
 * with its own state and does not go through the form.
 */
import { ExternalLink } from 'lucide-react';
import type { MailboxDiscovery } from '#shared/records/mailboxes.ts';
import type { InboundWay } from '#shared/vocabulary/mailboxes.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { ApiError } from '#web/foundation/api.ts';
import controls from '#web/foundation/look/controls.module.css';
import text from '#web/foundation/look/text.module.css';
import { RadioChoices, TextField } from '#web/foundation/ui/fields.tsx';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { translate, translateSaid } from '#web/foundation/words.ts';
import { BrowserWaitNotice } from '../../public/browser-wait-notice.tsx';
import style from './connecting.module.css';
import { isUnsure, type NewMailboxForm, type Way } from './new-mailbox-form.ts';
import { ConnectButton, useOneClickProviders } from './one-click-connect.tsx';
import { providerNames } from './providers.tsx';
import { ServerFields } from './server-fields.tsx';
import { useConnectMailbox } from './use-connect-mailbox.ts';

type SignInStepProps = {
  form: NewMailboxForm;
  /**
   * Takes only the fields that changed. The rest of the form has to be kept by whoever stores it.
   */
  change: (changed: Partial<NewMailboxForm>) => void;
  /**
   * Worked out from the same `form` and `forwarding` by `wayOf`. If it lagged behind them, the
   * fields shown would not fit the choices above them.
   */
  way: Way;
  /** Whether forwarded mail can reach this server. */
  forwarding: boolean;
  isAdding: boolean;
  error: unknown;
};

/**
 * The summary takes the focus when it mounts, through a ref function that lives outside the
 * component. Written inline, that function would be new on each render and would pull the focus
 * out of the field being typed in.
 */
export function SignInStep({ form, change, way, forwarding, isAdding, error }: SignInStepProps) {
  const { found, address, password, sends, isByHand, imap, smtp } = form;
  const { inbound, needsPassword, isBlocked } = way;
  // The fields disappear while the servers are tried, but what was typed lives in `form` and is
  // there again if it fails. The step then mounts anew, so the focus returns to the summary at its
  // top.
  if (isAdding) return <SigningIn inbound={inbound} />;
  // A provider that takes no password, read by IMAP, gives `needsPassword` true and `isBlocked`
  // true, so neither the password nor the steps towards one are shown. The settings below depend
  // on `needsPassword` alone and stay within reach: opening them sets `isByHand`, with which
  // `wayOf` lifts the block and the password field appears.
  const asksForPassword = needsPassword && !isBlocked;
  return (
    <>
      <div tabIndex={-1} ref={focusOnce} className={style.found}>
        <DiscoverySummary found={found} address={address.trim()} />
      </div>
      {found?.connect && <EasiestWay form={form} found={found} />}
      {found?.note && (
        <Notice kind="warn">
          {translateSaid(found.note)} {forwarding && translate('You can use forwarding instead.')}
        </Notice>
      )}
      {forwarding && <WayIn inbound={inbound} onChange={(chosen) => change({ chosen })} />}
      {asksForPassword && found && found.steps.length > 0 && <BeforeYouContinue found={found} />}
      <ErrorNotice error={error} />
      {Boolean(error) && (
        <p className={style.hint}>
          {inbound === 'imap' &&
            isAboutSending(error) &&
            `${translate('This is about the outgoing mail server; the incoming one works.')} `}
          {translate(
            'Check the steps above. If the servers might be wrong, open “Enter settings myself” and change them; Halvo Varno tries again when you press Check and add.',
          )}
        </p>
      )}
      {asksForPassword && (
        <TextField
          label={found?.password === 'app_password' ? translate('App password') : translate('Password')}
          hint={
            found?.password === 'app_password'
              ? translate('The one you just made, not your normal password.')
              : translate('The password for {address}.', { address: address.trim() })
          }
          type="password"
          autoComplete="new-password"
          maxLength={500}
          value={password}
          onChange={({ target }) => change({ password: target.value })}
        />
      )}
      <label className={controls.choice}>
        <input type="checkbox" checked={sends} onChange={({ target }) => change({ sends: target.checked })} />
        <span>{translate('Send replies from this address (SMTP)')}</span>
      </label>
      {needsPassword && (
        <details
          className={style.more}
          open={isByHand}
          onToggle={({ currentTarget }) => {
            // The browser sends this event also when `open` was changed by rendering, for example
            // where the step begins with `isByHand` true. Comparing first means that only a
            // person's own opening or closing changes the form.
            if (currentTarget.open !== isByHand) change({ isByHand: currentTarget.open });
          }}
        >
          <summary>{translate('Enter settings myself')}</summary>
          <div>
            {inbound === 'imap' && (
              <ServerFields
                title={translate('Incoming mail (IMAP)')}
                form={imap}
                onChange={(next) => change({ imap: next })}
                withoutPassword
              />
            )}
            {sends && (
              <ServerFields
                title={translate('Outgoing mail (SMTP)')}
                form={smtp}
                onChange={(next) => change({ smtp: next })}
                withoutPassword
              />
            )}
          </div>
        </details>
      )}
      <p className={style.hint}>
        {translate(
          'Halvo Varno signs in to the servers before saving, so nothing is saved until it works. Passwords are encrypted and never shown again.',
        )}
      </p>
    </>
  );
}

/** The step begins with what was found, and so does reading it out. */
const focusOnce = (place: HTMLElement | null) => place?.focus({ preventScroll: true });

/**
 * True only for an answer of the API that names `smtp` among its fields. A dropped connection or
 * any other error gets the general hint alone. The caller also asks for `imap` as the way in,
 * since with forwarding there is no incoming server to say anything about.
 */
const isAboutSending = (error: unknown) => error instanceof ApiError && error.fields.includes('smtp');

/**
 * Stands in for the whole step while the mailbox is being added. With forwarding there is no
 * incoming server to sign in to, so only the outgoing one is named.
 */
function SigningIn({ inbound }: { inbound: InboundWay }) {
  return (
    <div className={style.block}>
      <Loading
        label={
          inbound === 'imap'
            ? translate('Signing in to the incoming mail server, then the outgoing one…')
            : translate('Signing in to the outgoing mail server…')
        }
      />
      <p className={style.hint}>{translate('This can take up to half a minute.')}</p>
    </div>
  );
}

/**
 * Partial on purpose of its type: a source without a text here simply gets no explanation after
 * the provider's name.
 */
const discoverySourceTexts: Partial<Record<MailboxDiscovery['source'], Word>> = {
  list: wordKey('We know this provider.'),
  mx: wordKey('Found from your domain’s mail records.'),
  directory: wordKey('Found in a public list of email providers.'),
};

/**
 * Has three outcomes: nothing to go by, a guess, or a provider that was recognised. The order of
 * the checks matters, because `isUnsure` is true for null as well, and the text for a guess needs
 * the domain from `found`.
 */
function DiscoverySummary({ found, address }: { found: MailboxDiscovery | null; address: string }) {
  // Without a discovery there is no domain or provider to name, so the text uses the address as it
  // was typed, trimmed by the caller.
  if (!found) {
    return (
      <Notice kind="info">
        {translate(
          'Enter the servers for {address} below. Your email provider or IT person can tell you them.',
          { address },
        )}
      </Notice>
    );
  }
  const { domain, provider, source } = found;
  // Covers the kinds `guessed` and `unknown`. A provider may still be known by name: “Small
  // Hosting” is added as “ (Small Hosting)” after the domain, and null adds nothing.
  if (isUnsure(found)) {
    return (
      <p>
        <b>
          {translate('We couldn’t tell who runs the email for {domain}{provider}.', {
            domain,
            provider: provider === null ? '' : ` (${provider})`,
          })}
        </b>{' '}
        {translate('The settings filled in below are our best guess.')}
      </p>
    );
  }
  const how = discoverySourceTexts[source];
  return (
    <p>
      {translate('We found:')} <b>{provider}</b> {how && <span className={style.hint}>{translate(how)}</span>}
    </p>
  );
}

/** By consent, where this server offers that. */
function EasiestWay({ form, found }: { form: NewMailboxForm; found: MailboxDiscovery }) {
  const offered = useOneClickProviders();
  // A connect state of its own, so waiting or failing here leaves the error and the progress of
  // the password form alone.
  const connect = useConnectMailbox();
  // The discovery may name a provider that this server does not offer, or the offer may not have
  // loaded yet. Either way nothing matches and the block stays away, leaving the password as the
  // way in where one is accepted.
  const provider = offered.find((one) => one === found.connect);
  if (!provider) return null;
  return (
    <div className={style.block}>
      <p>
        <b>{translate('Easiest:')}</b>{' '}
        {translate('sign in on {provider}’s own page. No password needed.', {
          provider: providerNames[provider],
        })}
      </p>
      <ConnectButton provider={provider} connect={connect} access={form.access} />
      <BrowserWaitNotice waiting={connect.waitsFor !== undefined} />
      <ErrorNotice error={connect.error} />
      {found.password !== 'not_supported' && (
        <p className={style.or}>{translate('or use an app password')}</p>
      )}
    </div>
  );
}

/**
 * Shown only where forwarded mail can arrive, as there is nothing to choose otherwise. It displays
 * the way in that applies, not the one chosen: before anybody chooses, `wayOf` gives `forwarding`
 * and that option is already marked.
 */
function WayIn({ inbound, onChange }: { inbound: InboundWay; onChange: (inbound: InboundWay) => void }) {
  return (
    <RadioChoices
      legend={translate('How should mail reach Halvo Varno?')}
      name="way-in"
      value={inbound}
      onChange={onChange}
      options={[
        {
          value: 'forwarding',
          label: translate('Forwarding'),
          text: translate('Your provider forwards a copy to Halvo Varno. No password is stored.'),
        },
        {
          value: 'imap',
          label: translate('Read the mailbox (IMAP)'),
          text: translate(
            'Halvo Varno checks the mailbox about every minute with a password or app password.',
          ),
        },
      ]}
    />
  );
}

/**
 * The caller makes sure that there is at least one step, whereas links may be missing. Steps and
 * addresses serve as keys, so neither list should hold the same one twice.
 */
function BeforeYouContinue({ found: { steps, links } }: { found: MailboxDiscovery }) {
  return (
    <section className={style.todo}>
      <h3>{translate('Before you continue')}</h3>
      <ol>
        {steps.map((step) => (
          <li key={step}>{translateSaid(step)}</li>
        ))}
      </ol>
      {links.length > 0 && (
        <p className={style.links}>
          {links.map(({ url, label }) => (
            <a key={url} href={url} target="_blank" rel="noreferrer" className={text.link}>
              {label}
              <ExternalLink aria-hidden="true" />
            </a>
          ))}
        </p>
      )}
    </section>
  );
}
