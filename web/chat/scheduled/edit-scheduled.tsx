import { type ReactNode, useState } from 'react';
import type { ScheduledMessage } from '#shared/records/chat.ts';
import { SendLaterDialog } from '#web/foundation/compose/send-later-dialog.tsx';
import { translate } from '#web/foundation/words.ts';
import { useScheduledActions } from './use-scheduled-actions.ts';

/**
 * Changes messages of a list that wait. The dialog stands beside the list: a message may go while somebody writes it anew, and
 * must not take their words along.
 */
export function useEditScheduled(): { edit: (message: ScheduledMessage) => void; dialog: ReactNode } {
  const [edited, setEdited] = useState<ScheduledMessage | null>(null);
  return {
    edit: setEdited,
    dialog: edited && <EditDialog message={edited} onClose={() => setEdited(null)} />,
  };
}

function EditDialog({ message, onClose }: { message: ScheduledMessage; onClose: () => void }) {
  const { text, sendAt } = message;
  const { edit } = useScheduledActions(message);
  return (
    <SendLaterDialog
      open
      title={translate('Edit scheduled message')}
      text={text || undefined}
      at={sendAt}
      confirmLabel={translate('Save')}
      busy={edit.isPending}
      error={edit.error}
      onClose={onClose}
      onChoose={(at, changed = text) => edit.mutate({ sendAt: at, text: changed }, { onSuccess: onClose })}
    />
  );
}
