/*
 * Moves a ticket to Deleted and brings it back. Deletion always begins with a confirmation; for
 * some mailboxes a second dialog follows, and the request is sent only after that one agrees. Both
 * directions go through useTicketAction, whose pending state keeps the pressed button busy and
 * whose second callback tells the person with a toast. The notice for a deleted ticket stands
 * apart from the delete button and shares no state with it.
 */
import { Trash2 } from 'lucide-react';
import { useState } from 'react';
import type { Ticket } from '#shared/records/tickets.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { DELETED_DAYS } from '#shared/vocabulary/tickets.ts';
import { formatDateTime } from '#web/foundation/format.ts';
import { useMailboxes } from '#web/foundation/queries.ts';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { ConfirmDialog } from '#web/foundation/ui/dialogs.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { mailboxAskingServerDelete } from '../picking/server-delete.ts';
import { ServerDeleteDialog } from '../picking/server-delete-dialog.tsx';
import { deleteTicket, restoreTicket } from '../queries.ts';
import { useTicketAction } from '../use-ticket-action.ts';
import style from './delete-ticket.module.css';

type DeleteTicketProps = { ticket: Pick<Ticket, 'id' | 'number' | 'mailbox' | 'can'> };

export function DeleteTicket({ ticket: { id, number, mailbox, can } }: DeleteTicketProps) {
  const { data: mailboxes = [] } = useMailboxes();
  // Decides which way a confirmation goes: with a value here the server dialog comes in between,
  // without one the ticket is deleted straight away.
  const asking = mailboxAskingServerDelete(mailboxes, mailbox?.id, can.manage);
  const [isAskingServer, setAskingServer] = useState(false);
  const toast = useToast();
  const [isAsking, setAsking] = useState(false);
  // The confirmation closes in the second callback and not at the press, so on the direct way it
  // stays open and busy while the request runs. After the server dialog it is closed already, and
  // setAsking(false) changes nothing.
  const deleting = useTicketAction(
    () => deleteTicket(id),
    () => {
      setAsking(false);
      toast(translate('Ticket deleted. You can restore it from Deleted for 30 days.'));
    },
  );
  return (
    <>
      <IconButton
        data-help="ticket-trash"
        size="sm"
        label={translate('Delete')}
        icon={<Trash2 />}
        onClick={() => setAsking(true)}
      />
      <ConfirmDialog
        open={isAsking}
        title={translate('Delete ticket #{number}?', { number })}
        text={translate(
          'It leaves the inbox and goes to Deleted. Anyone on the team can restore it there for {days} days; after that its emails, files and History are erased for good.',
          { days: DELETED_DAYS },
        )}
        confirmLabel={translate('Delete')}
        danger
        busy={deleting.isPending}
        onConfirm={() => {
          // Nothing is deleted yet when a mailbox asks: one dialog makes room for the other, and
          // mutate waits for the answer there.
          if (!asking) {
            deleting.mutate();
            return;
          }
          setAsking(false);
          setAskingServer(true);
        }}
        onCancel={() => setAsking(false)}
      />
      {isAskingServer && asking && (
        <ServerDeleteDialog
          mailbox={asking}
          onDone={(goesOn) => {
            // The dialog goes away with either answer; when goesOn is false the ticket stays as it
            // was.
            setAskingServer(false);
            if (goesOn) deleting.mutate();
          }}
        />
      )}
    </>
  );
}

export function DeletedNotice({ ticket: { id, deleted, can } }: { ticket: Ticket }) {
  const toast = useToast();
  const restoring = useTicketAction(
    () => restoreTicket(id),
    () => toast(translate('Ticket restored')),
  );
  // Stands below the hooks because React needs them called in the same order on each render, also
  // for a ticket that is not deleted.
  if (!deleted) return null;
  // Counted from the moment of deletion: if DELETED_DAYS is 30, a ticket deleted on 1 January at
  // 09:00 UTC gives 31 January at 09:00 UTC.
  const until = new Date(Date.parse(deleted.at) + DELETED_DAYS * DAY_MS).toISOString();
  return (
    <div className={style.deleted}>
      <Notice kind="warn">
        <div className={style.line}>
          <p>
            {translate('Deleted')} {deleted.by && `${translate('by {name}', { name: deleted.by.name })} `}
            {translate('on {at}. It will be erased for good on {until}.', {
              at: formatDateTime(deleted.at),
              until: formatDateTime(until),
            })}
          </p>
          {can.discuss && (
            <Button
              variant="secondary"
              size="sm"
              busy={restoring.isPending}
              onClick={() => restoring.mutate()}
            >
              {translate('Restore')}
            </Button>
          )}
        </div>
      </Notice>
    </div>
  );
}
