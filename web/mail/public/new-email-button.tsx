/*
 * Opens the composer for a new email, and shows itself only to people who have the ticket.work
 * right and at least one mailbox to send from.
 */
import { MailPlus } from 'lucide-react';
import { useCan, useMe } from '#web/foundation/me.tsx';
import { useMailboxes } from '#web/foundation/queries.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { composeEmail } from '../new-email/composing.ts';
import { sendableMailboxes } from '../new-email/sendable.ts';

/** For those who can send from a mailbox. */
export function NewEmailButton() {
  const writer = useMe().me.membership?.id ?? '';
  const can = useCan();
  // The empty default keeps the button hidden until the mailboxes have been read.
  const { data: mailboxes = [] } = useMailboxes();
  if (!can('ticket.work') || sendableMailboxes(mailboxes).length === 0) return null;
  return (
    <Button icon={<MailPlus />} onClick={() => composeEmail(writer)}>
      {translate('New email')}
    </Button>
  );
}
