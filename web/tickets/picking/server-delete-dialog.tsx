/*
 * Asks whether deleting tickets should also delete their emails on the mail server, and stores the
 * answer for the mailbox. Confirming saves first and reports `onDone(true)` only when that has
 * worked; the tickets themselves are left to the caller. A failed save keeps the drawer open with
 * the error, so confirming again retries. Cancelling reports `onDone(false)` and saves nothing.
 */
import { useMutation } from '@tanstack/react-query';
import { useState } from 'react';
import type { Mailbox } from '#shared/records/mailboxes.ts';
import { SERVER_DELETE_DAYS } from '#shared/vocabulary/mailboxes.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { Drawer } from '#web/foundation/ui/dialogs.tsx';
import { RadioChoices, Select } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { saveServerDelete } from './queries.ts';

/**
 * 'keep' and 'trash' are sent to the server as they are. 'later' exists only in this dialog and is
 * never saved.
 */
type Choice = 'keep' | 'trash' | 'later';

type ServerDeleteDialogProps = {
  mailbox: Pick<Mailbox, 'id' | 'name'>;
  /** Whether the tickets are to be deleted now. */
  onDone: (goesOn: boolean) => void;
};

/**
 * Selected beforehand in the list of days.
 */
const USUAL_DAYS = 15;

/** Asks once what becomes of a mailbox's e-mails on the mail server when its tickets are deleted here. */
export function ServerDeleteDialog({ mailbox, onDone }: ServerDeleteDialogProps) {
  const [choice, setChoice] = useState<Choice>('trash');
  const [days, setDays] = useState(USUAL_DAYS);
  const saving = useMutation({
    // For 'later' this resolves without a request, so `onSuccess` still runs and the deletion goes
    // on, while the mailbox keeps its setting and will ask the next time.
    mutationFn: async () => {
      if (choice !== 'later') {
        // The days are sent with 'keep' as well, though their field shows only for 'trash'. They
        // are then the last ones selected, or 15 if nobody touched them.
        await saveServerDelete(mailbox.id, { serverDelete: choice, serverDeleteDays: days });
      }
    },
    onSuccess: () => onDone(true),
  });
  // Does nothing during a save. Otherwise the caller could be told to stop and, once the save
  // succeeded, to go on after all.
  const back = () => !saving.isPending && onDone(false);
  return (
    <Drawer
      open
      onClose={back}
      title={translate("Delete {name}'s email on the server too?", { name: mailbox.name })}
      footer={
        <>
          <Button variant="danger-solid" busy={saving.isPending} onClick={() => saving.mutate()}>
            {translate('Delete ticket')}
          </Button>
          <Button variant="secondary" disabled={saving.isPending} onClick={back}>
            {translate('Cancel')}
          </Button>
        </>
      }
    >
      <ErrorNotice error={saving.error} />
      <RadioChoices
        legend={translate('Also delete it on the mail server?')}
        name="server-delete"
        value={choice}
        onChange={setChoice}
        options={[
          { value: 'keep', label: translate('No, keep it on the server') },
          { value: 'trash', label: translate('Yes, delete it on the server too') },
          { value: 'later', label: translate('Decide later (ask me next time)') },
        ]}
      />
      {choice === 'trash' && (
        <>
          <Select
            label={translate('When')}
            value={days}
            onChange={({ target }) => setDays(Number(target.value))}
          >
            {SERVER_DELETE_DAYS.map((after) => (
              <option key={after} value={after}>
                {after === 0 ? translate('Right away') : translate('After {days} days', { days: after })}
              </option>
            ))}
          </Select>
          <Notice kind="info">
            {translate(
              'It goes to the server’s own Trash. Restoring the ticket in Halvo Varno before then cancels it.',
            )}
          </Notice>
        </>
      )}
    </Drawer>
  );
}
