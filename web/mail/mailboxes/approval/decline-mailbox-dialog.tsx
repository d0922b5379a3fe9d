import { useMutation } from '@tanstack/react-query';
import { useId, useState } from 'react';
import type { Mailbox } from '#shared/records/mailboxes.ts';
import { MAILBOX_LIMITS } from '#shared/vocabulary/mailboxes.ts';
import { useAskToLeave } from '#web/foundation/ui/ask-to-leave.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { Drawer } from '#web/foundation/ui/dialogs.tsx';
import { TextArea } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { declineMailbox } from '../queries.ts';
import style from '../settings/settings.module.css';

export function DeclineMailboxDialog({
  mailbox: { id, name },
  onClose,
}: {
  mailbox: Mailbox;
  onClose: () => void;
}) {
  const formId = useId();
  const toast = useToast();
  const [reason, setReason] = useState('');
  const isGiven = reason.trim() !== '';
  const declining = useMutation({
    mutationFn: () => declineMailbox(id, reason.trim()),
    onSuccess: () => {
      toast(translate('{name} is declined and removed.', { name }));
      onClose();
    },
  });
  const { close, question } = useAskToLeave({
    isChanged: isGiven,
    text: translate('The reason that you wrote is lost.'),
    onLeave: onClose,
  });
  return (
    <Drawer
      open
      title={translate('Decline {name}', { name })}
      onClose={close}
      footer={
        <>
          <Button
            type="submit"
            form={formId}
            variant="danger-solid"
            busy={declining.isPending}
            disabled={!isGiven}
          >
            {translate('Decline mailbox')}
          </Button>
          <Button variant="secondary" onClick={close}>
            {translate('Cancel')}
          </Button>
        </>
      }
    >
      <form
        id={formId}
        className={style.form}
        onSubmit={(event) => {
          event.preventDefault();
          if (isGiven && !declining.isPending) declining.mutate();
        }}
      >
        <ErrorNotice error={declining.error} />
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
      </form>
      {question}
    </Drawer>
  );
}
