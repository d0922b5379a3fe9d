/*
 * Lets somebody choose what happens to a mailbox's e-mails on its mail server, and saves the
 * choices together. They are copied out of the saved settings when the dialog mounts, edited as
 * local state, and sent as a whole by Save, which closes the dialog only if it succeeds. The
 * sections after the form stand apart from this: they work on the mailbox itself and do not see
 * choices that are still unsaved.
 */
import { useMutation } from '@tanstack/react-query';
import { useState } from 'react';
import type { Mailbox, MailboxHousekeeping } from '#shared/records/mailboxes.ts';
import { MAIL_FOLDER_NAME, SERVER_DELETE_DAYS } from '#shared/vocabulary/mailboxes.ts';
import controls from '#web/foundation/look/controls.module.css';
import { RadioChoices, Select } from '#web/foundation/ui/fields.tsx';
import { FormSheet } from '#web/foundation/ui/form-sheet.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { AlsoApplySection } from './also-apply-section.tsx';
import style from './housekeeping-dialog.module.css';
import { MakeRoomSection } from './make-room-section.tsx';
import { OlderMailSection } from './older-mail-section.tsx';
import { saveHousekeeping } from './queries.ts';

type HousekeepingDialogProps = {
  mailbox: Mailbox;
  housekeeping: MailboxHousekeeping;
  onClose: () => void;
};

/** What becomes of a mailbox's e-mails on its mail server. It is filled anew whenever it opens. */
export function HousekeepingDialog({ mailbox, housekeeping, onClose }: HousekeepingDialogProps) {
  const { id, name, older } = mailbox;
  const toast = useToast();
  // Kept as it was at the start, without a setter. If `housekeeping` changes while the dialog is
  // open, neither the form nor what it is compared with moves along.
  const [began] = useState(() => choicesIn(housekeeping));
  const [form, setForm] = useState(began);
  // Merges into the latest state instead of the one last rendered, so two changes in quick
  // succession both count.
  const change = (changed: Partial<typeof form>) => setForm((before) => ({ ...before, ...changed }));
  const saving = useMutation({
    // Sends each choice, changed or not. `serverDeleteDays` goes along even where its field is
    // hidden because another option than `trash` is chosen, so the number of days is not lost by
    // switching.
    mutationFn: () => saveHousekeeping(id, form),
    onSuccess: () => {
      toast(translate('Housekeeping saved'));
      onClose();
    },
  });
  // `lost` compares the two as JSON text. That works because `choicesIn` sets the order of the
  // keys and a change overwrites a value in its place. Going from `leave` to `seen` and back gives
  // the same text, so there is nothing to warn about.
  return (
    <FormSheet
      title={translate('Housekeeping for {name}', { name })}
      wide
      verb={translate('Save')}
      sending={saving}
      lost={
        JSON.stringify(form) !== JSON.stringify(began) && translate('What you chose here is not saved yet.')
      }
      onClose={onClose}
      after={
        <>
          {' '}
          <AlsoApplySection mailboxId={id} saved={housekeeping} />
          {older && <OlderMailSection mailbox={mailbox} older={older} />}
          <MakeRoomSection mailboxId={id} />
        </>
      }
    >
      <RadioChoices
        legend={translate('After Halvo Varno takes in an email')}
        name="after-intake"
        value={form.afterIntake}
        onChange={(afterIntake) => change({ afterIntake })}
        options={[
          {
            value: 'leave',
            label: translate('Leave it as it is'),
            text: translate('Nothing changes on the server.'),
          },
          {
            value: 'seen',
            label: translate('Mark it as read'),
            text: translate('Your phone and webmail show it as read.'),
          },
          {
            value: 'move',
            label: translate('Move it'),
            text: translate('Marked as read and moved to “{folder}”.', { folder: MAIL_FOLDER_NAME }),
          },
        ]}
      />
      <RadioChoices
        legend={translate('When you delete a ticket here')}
        name="server-delete"
        value={form.serverDelete}
        onChange={(serverDelete) => change({ serverDelete })}
        options={[
          {
            value: 'ask',
            label: translate('Ask me each time'),
            text: translate('You choose whether the email goes too.'),
          },
          {
            value: 'keep',
            label: translate('Keep it on the server'),
            text: translate('Only the ticket goes.'),
          },
          {
            value: 'trash',
            label: translate('Delete on the server too'),
            text: translate('The email goes to the server’s Trash.'),
          },
        ]}
      />
      {form.serverDelete === 'trash' && (
        <Select
          label={translate('Delete on the server')}
          className={style.ages}
          value={form.serverDeleteDays}
          onChange={({ target }) => change({ serverDeleteDays: Number(target.value) })}
        >
          {SERVER_DELETE_DAYS.map((days) => (
            <option key={days} value={days}>
              {days === 0 ? translate('Right away') : translate('After {n} days', { n: days })}
            </option>
          ))}
        </Select>
      )}
      {housekeeping.saveSentApplies ? (
        <label className={controls.choice}>
          <input
            type="checkbox"
            checked={form.saveSent}
            onChange={({ target }) => change({ saveSent: target.checked })}
          />
          <span>{translate('Save a copy in Sent')}</span>
        </label>
      ) : (
        <p className={style.hint}>{translate('Your mail server saves sent mail itself.')}</p>
      )}
    </FormSheet>
  );
}

/** Where the mail server saves sent e-mails by itself, there is nothing to choose about them. */
function choicesIn({ afterIntake, serverDelete, serverDeleteDays, ...sent }: MailboxHousekeeping) {
  // `saveSentApplies` only decides here and never becomes part of the form, so it is not sent back
  // when saving.
  const { saveSent, saveSentApplies } = sent;
  // Where it is false, the key `saveSent` is missing altogether, rather than false: the form then
  // holds just `afterIntake`, `serverDelete` and `serverDeleteDays`. Where it is true, `saveSent`
  // is kept with its saved value, and the checkbox in the dialog edits it.
  return { afterIntake, serverDelete, serverDeleteDays, ...(saveSentApplies && { saveSent }) };
}
