/*
 * Asks for the reason why a mailbox is turned down and sends it with the mailbox's id. The typed
 * reason decides whether the form counts as complete and whether closing has something to lose.
 * The mutation goes to the sheet as a whole, and its success shows a toast and then closes the
 * dialog.
 */
import { useMutation } from '@tanstack/react-query';
import { useState } from 'react';
import type { Mailbox } from '#shared/records/mailboxes.ts';
import { MAILBOX_LIMITS } from '#shared/vocabulary/mailboxes.ts';
import { TextArea } from '#web/foundation/ui/fields.tsx';
import { FormSheet } from '#web/foundation/ui/form-sheet.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { declineMailbox } from '../queries.ts';

export function DeclineMailboxDialog({
  mailbox: { id, name },
  onClose,
}: {
  mailbox: Mailbox;
  onClose: () => void;
}) {
  const toast = useToast();
  const [reason, setReason] = useState('');
  // Three spaces count as no reason: the form stays incomplete and no loss is announced.
  const isGiven = reason.trim() !== '';
  const declining = useMutation({
    // The state keeps the text as typed, so it is trimmed again here: ' private ' goes out as
    // 'private'.
    mutationFn: () => declineMailbox(id, reason.trim()),
    onSuccess: () => {
      toast(translate('{name} is declined and removed.', { name }));
      onClose();
    },
  });
  return (
    <FormSheet
      title={translate('Decline {name}', { name })}
      danger
      verb={translate('Decline mailbox')}
      isWhole={isGiven}
      sending={declining}
      lost={isGiven && translate('The reason that you wrote is lost.')}
      onClose={onClose}
    >
      <p>
        {translate(
          'The person who asked sees your reason. The mailbox is removed and its saved passwords are deleted. Its address receives no more email.',
        )}
      </p>
      <TextArea
        autoFocus
        label={translate('Reason')}
        rows={3}
        maxLength={MAILBOX_LIMITS.declineReason}
        hint={translate(
          'For example: this is a personal mailbox, or it belongs to someone who is not on the team.',
        )}
        value={reason}
        onChange={({ target }) => setReason(target.value)}
      />
    </FormSheet>
  );
}
