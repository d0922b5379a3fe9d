/*
 * Lays out what is known of a mailbox as a list of terms and values: how it connects, how mail
 * comes and goes, who sees it and how full it is. CardDetails decides which rows appear, and small
 * helpers turn the fields into sentences. Everything comes from the one mailbox record except the
 * colleagues' names, which AccessText looks up. Nothing here changes anything.
 */
import { Lock } from 'lucide-react';
import type { ReactNode } from 'react';
import type { Mailbox } from '#shared/records/mailboxes.ts';
import { useAgoText } from '#web/foundation/ago.tsx';
import { formatSize } from '#web/foundation/format.ts';
import text from '#web/foundation/look/text.module.css';
import { usePeople } from '#web/foundation/queries.ts';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { translate, withCommas } from '#web/foundation/words.ts';
import { ProviderMark, providerMailNames, providerNames } from '../connecting/providers.tsx';
import { housekeepingSummary } from '../housekeeping/housekeeping-summary.ts';
import { OlderMailSummary } from '../housekeeping/older-mail-summary.tsx';
import style from './mailbox-card.module.css';

export function CardDetails({ mailbox }: { mailbox: Mailbox }) {
  const { inbound, approval, housekeeping, quota, older, acknowledgement } = mailbox;
  // Approval, housekeeping, quota and older mail have a row only when the record holds them; the
  // other rows are there for each mailbox.
  return (
    <dl className={style.details}>
      <Detail label={translate('Connection')}>
        <ConnectionText mailbox={mailbox} />
      </Detail>
      <Detail label={translate('Mail arrives')}>
        {arrivalText(mailbox)}
        {mailbox.lastReceivedAt && <LastEmail at={mailbox.lastReceivedAt} />}
      </Detail>
      <Detail label={translate('Replies from its email app')}>
        {inbound === 'imap'
          ? translate('Shown on their tickets: Halvo Varno also reads this mailbox’s Sent folder.')
          : translate(
              'Not shown: forwarding only passes on what comes in. Connect the mailbox with Google, Microsoft or a password to see them.',
            )}
      </Detail>
      <Detail label={translate('Who sees it')}>
        <AccessText mailbox={mailbox} />
      </Detail>
      {approval && (
        <Detail label={translate('Added by')}>
          <span dir="auto">{approval.requestedBy?.name ?? translate('Former member')}</span>
        </Detail>
      )}
      {housekeeping && (
        <Detail label={translate('On the mail server')}>{housekeepingSummary(housekeeping)}</Detail>
      )}
      {quota && (
        <Detail label={translate('Space on the server')}>
          <QuotaText quota={quota} />
        </Detail>
      )}
      {older && (
        <Detail label={translate('Older email on the server')}>
          <OlderMailSummary older={older} />
        </Detail>
      )}
      <Detail label={translate('Replies')}>
        <RepliesText mailbox={mailbox} />
      </Detail>
      <Detail label={translate('“We got your email”')}>
        {acknowledgement.enabled
          ? translate('On: every new conversation gets your automatic reply')
          : translate('Off')}
      </Detail>
    </dl>
  );
}

/**
 * The div keeps a term and its value together, which HTML allows inside a dl.
 */
const Detail = ({ label, children }: { label: string; children: ReactNode }) => (
  <div>
    <dt>{label}</dt>
    <dd>{children}</dd>
  </div>
);

/**
 * Tells three cases apart with two fields, since a forwarding mailbox also has 'password' as its
 * connection.
 */
function ConnectionText({ mailbox: { connection, inbound } }: { mailbox: Mailbox }) {
  if (connection === 'password') {
    return inbound === 'forwarding' ? translate('Forwarding') : translate('Password (IMAP)');
  }
  // Here the connection can't be 'password' any more, so it can serve as a key of providerNames.
  return (
    <span className={style.marked}>
      <ProviderMark provider={connection} />
      {translate('Connected with {name}', { name: providerNames[connection] })}
    </span>
  );
}

/**
 * Asks for the connection first: a mailbox connected through a provider names that provider's
 * mail, whatever `inbound` says. After that come forwarding and IMAP, the latter with its host if
 * one is known.
 */
function arrivalText({ connection, inbound, imap }: Mailbox): string {
  if (connection !== 'password') {
    return translate('Read directly from {mail}', { mail: providerMailNames[connection] });
  }
  if (inbound === 'forwarding') return translate('Forwarded by your mail provider');
  return imap ? translate('Read with IMAP from {host}', { host: imap.host }) : translate('Read with IMAP');
}

/**
 * A component of its own because useAgoText is a hook. CardDetails shows it only where a last
 * e-mail exists, and a hook can't be called under a condition there.
 */
const LastEmail = ({ at }: { at: string }) => (
  <span className={text.muted}> · {translate('last email {when}', { when: useAgoText(at) })}</span>
);

/**
 * Goes from the request to the real access: while approval is pending it tells what was asked for,
 * and only afterwards reads `access`. The order matters, because otherwise a waiting mailbox would
 * be described as if its access were already settled.
 */
function AccessText({ mailbox: { approval, access, people } }: { mailbox: Mailbox }) {
  const { data: team } = usePeople();
  if (approval?.state === 'pending') {
    return (
      <span className={text.muted}>
        {translate('Waiting for approval. Asked for: {access}', {
          access:
            approval.requestedAccess === 'team'
              ? translate('everyone on the team')
              : translate('only the people chosen'),
        })}
      </span>
    );
  }
  // Needs no names, so it comes before the wait for the team.
  if (access === 'team') return translate('Everyone on the team');
  // Nobody is called a former member before the names are there.
  if (!team) return '\u00A0';
  // Everyone who saw it may have left.
  const names = (people?.length === 0 ? [''] : people)?.map(
    (id) => team.find(({ membershipId }) => membershipId === id)?.name ?? translate('Former member'),
  );
  // There are names when the record lists people: ids of Ann and of someone who left give 'Ann'
  // and 'Former member'. Without such a list the sentence stays general and names nobody.
  return (
    <span className={style.marked}>
      <Lock aria-hidden="true" />
      {names
        ? translate('Only {names}', { names: withCommas(names) })
        : translate('Only the people an Owner chose')}
    </span>
  );
}

/**
 * The badge follows the given percent and isn't worked out from the bytes: 79 shows none, 80 up to
 * just below 95 warns, and from 95 on it is the 'bad' one. The two ranges don't overlap, so there
 * is at most one badge. The used and total sizes show in each case.
 */
function QuotaText({ quota: { percent, usedBytes, limitBytes } }: { quota: NonNullable<Mailbox['quota']> }) {
  return (
    <>
      {percent >= 95 && <Badge tone="bad">{translate('Nearly full: {percent}%', { percent })}</Badge>}
      {percent >= 80 && percent < 95 && (
        <Badge tone="warn">{translate('Getting full: {percent}%', { percent })}</Badge>
      )}{' '}
      <span className={text.muted}>
        {translate('{used} of {limit} used', { used: formatSize(usedBytes), limit: formatSize(limitBytes) })}
      </span>
    </>
  );
}

/**
 * Adds notes to the main sentence. The one on development depends on `replies`, the two on
 * Microsoft on `microsoftSend`, so they can appear next to different sentences. With neither
 * 'graph' nor 'smtp' there is no note on Microsoft.
 */
function RepliesText({ mailbox }: { mailbox: Mailbox }) {
  const { microsoftSend } = mailbox;
  return (
    <>
      {repliesText(mailbox)}
      {mailbox.replies === 'dev_outbox' && (
        <span className={text.muted}> ({translate('development keeps them in Halvo Varno')})</span>
      )}
      {microsoftSend === 'graph' && (
        <span className={style.line}>{translate('Sends through Microsoft')}</span>
      )}
      {microsoftSend === 'smtp' && (
        <small className={style.line}>
          {translate('Update the connection to keep sending if Microsoft switches off the old way.')}
        </small>
      )}
    </>
  );
}

/**
 * Chooses the sentence by `replies`, and looks at the connection only for 'smtp'.
 */
function repliesText({ replies, address, sendAs, connection, smtp }: Mailbox): string {
  if (replies === 'varno') {
    // Two addresses can be in play: customers see sendAs, or the product's name without it, while
    // their answers go to the mailbox's address.
    return translate('Sent from {from}; the customer’s answer comes back to {address}', {
      from: sendAs ?? 'Halvo Varno',
      address,
    });
  }
  if (replies === 'smtp') {
    // With a password the outgoing host is named, or 'your mail server' if none is stored.
    // Otherwise the provider sends, and the mailbox's own address is named with it.
    return connection === 'password'
      ? translate('Sent through {host}', { host: smtp?.host ?? translate('your mail server') })
      : translate('Sent from {address} through {provider}', { address, provider: providerNames[connection] });
  }
  // Whatever is left counts as unable to send, so a new value of `replies` would land here unless
  // it gets a branch above.
  return replies === 'dev_outbox'
    ? translate('Not sent: no outgoing server')
    : translate('Cannot be sent until an outgoing server is added');
}
