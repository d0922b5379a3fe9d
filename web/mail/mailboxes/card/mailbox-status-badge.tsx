/*
 * Sums up a mailbox's state in one badge. The checks run from the most pressing state down and the
 * first match wins, so their order is the rule: approval, failure and pause come before anything
 * about when mail last arrived. The small components below fix the tone and wording of the
 * outcomes.
 */
import type { Mailbox } from '#shared/records/mailboxes.ts';
import { useAgoText } from '#web/foundation/ago.tsx';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { translate } from '#web/foundation/words.ts';

export function MailboxStatusBadge({ mailbox, forwarding }: { mailbox: Mailbox; forwarding: boolean }) {
  const { status, approval, inbound, lastReceivedAt, lastCheckedAt } = mailbox;
  if (status === 'pending_approval') return <Waits>{translate('Waiting for approval')}</Waits>;
  if (status === 'failing') {
    return (
      <Badge tone="bad" dot>
        {translate('Not working')}
      </Badge>
    );
  }
  // The leaver's name is used only when the pause came from somebody leaving; if the requester is
  // no longer known, “Former member” takes its place.
  if (status === 'paused') {
    return (
      <Waits>
        {approval?.pausedForLeaver
          ? translate('Paused: {name} left the team', {
              name: approval.requestedBy?.name ?? translate('Former member'),
            })
          : translate('Paused')}
      </Waits>
    );
  }
  if (inbound === 'forwarding') {
    // Comes before the date on purpose: a mailbox that received mail last week still shows “Not
    // receiving” while forwarding is unavailable.
    if (!forwarding) return <Waits>{translate('Not receiving')}</Waits>;
    return lastReceivedAt ? (
      <LastEmail at={lastReceivedAt} />
    ) : (
      <Badge tone="sky">{translate('No email yet')}</Badge>
    );
  }
  // Mailboxes that do not use forwarding are judged by the last check, not the last email, so a
  // quiet inbox still counts as working.
  return lastCheckedAt ? <Read at={lastCheckedAt} /> : <Badge tone="sky">{translate('Not read yet')}</Badge>;
}

const Waits = ({ children }: { children: string }) => (
  <Badge tone="warn" dot>
    {children}
  </Badge>
);

/**
 * A component of its own because useAgoText is a hook: the badge returns early in several places,
 * and hooks must not be called conditionally.
 */
const LastEmail = ({ at }: { at: string }) => (
  <Badge tone="good" dot>
    {translate('Last email {when}', { when: useAgoText(at) })}
  </Badge>
);

const Read = ({ at }: { at: string }) => (
  <Badge tone="good" dot>
    {translate('Read {when}', { when: useAgoText(at) })}
  </Badge>
);
