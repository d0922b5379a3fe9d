/*
 * Draws one mailbox as a list row with its name, address, status badge and a signature button. The
 * badge first looks for a state in which the mailbox is stopped, and otherwise tells when it was
 * last read. The error text belongs to the failing state alone, so a leftover `lastError` does not
 * show once the status has changed.
 */
import type { Mailbox } from '#shared/records/mailboxes.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { useAgoText } from '#web/foundation/ago.tsx';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { mailErrorText } from '#web/foundation/mail-errors.ts';
import { Avatar } from '#web/foundation/ui/avatar.tsx';
import { Badge, type Tone } from '#web/foundation/ui/badge.tsx';
import { translate } from '#web/foundation/words.ts';
import { MySignatureButton } from '../signature/my-signature-button.tsx';
import style from './mailbox-row.module.css';

export function MailboxRow({ mailbox }: { mailbox: Mailbox }) {
  const { name, address, status, lastError } = mailbox;
  return (
    <li className={classes(panel.row, style.mailbox)}>
      <Avatar name={name} size={36} square />
      <span className={panel.text}>
        <b className={text.clip} title={name} dir="auto">
          {name}
        </b>
        <small className={style.address}>{address}</small>
        {status === 'failing' && lastError && (
          <small className={style.error}>{mailErrorText(lastError)}</small>
        )}
      </span>
      <span className={style.side}>
        <MailboxStatusBadge mailbox={mailbox} />
        <MySignatureButton address={address} />
      </span>
    </li>
  );
}

/** Any other state works. */
const stoppedStates: Partial<Record<string, { tone: Tone; words: Word }>> = {
  pending_approval: { tone: 'warn', words: wordKey('Waiting for approval') },
  failing: { tone: 'bad', words: wordKey('Not working') },
  paused: { tone: 'warn', words: wordKey('Paused') },
};

function MailboxStatusBadge({ mailbox: { status, lastCheckedAt } }: { mailbox: Mailbox }) {
  // A stopped state wins over the time of the last check: a mailbox paused a minute after being
  // read shows "Paused", not "Read". A status missing from the table, even one added later, falls
  // through to the badges below.
  const stopped = stoppedStates[status];
  if (stopped) {
    return (
      <Badge tone={stopped.tone} dot>
        {translate(stopped.words)}
      </Badge>
    );
  }
  return lastCheckedAt ? (
    <ReadBadge at={lastCheckedAt} />
  ) : (
    <Badge tone="sky">{translate('Not read yet')}</Badge>
  );
}

/**
 * A component of its own because `useAgoText` is a hook: `MailboxStatusBadge` returns early for
 * stopped states and can't call it conditionally.
 */
function ReadBadge({ at }: { at: string }) {
  return (
    <Badge tone="good" dot>
      {translate('Read {when}', { when: useAgoText(at) })}
    </Badge>
  );
}
