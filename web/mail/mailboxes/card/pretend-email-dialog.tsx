/*
 * Lets a developer hand a made-up email to a mailbox through a form. PretendEmailButton owns the
 * draft and whether the dialog is open; PretendEmailDialog only edits that draft through onChange
 * and sends it with a mutation. On success it shows a toast and closes, and on failure it stays
 * open with the draft as it was.
 */
import { useMutation } from '@tanstack/react-query';
import { useState } from 'react';
import type { Mailbox } from '#shared/records/mailboxes.ts';
import { inEnglish } from '#shared/words.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { TextArea, TextField } from '#web/foundation/ui/fields.tsx';
import { FormSheet } from '#web/foundation/ui/form-sheet.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { sendPretendEmail } from '../queries.ts';
import style from './mailbox-card.module.css';

type PretendEmail = { fromEmail: string; fromName: string; subject: string; text: string };

/**
 * Fills the form at first, so that an email can be delivered without typing anything.
 */
const AN_EMAIL: PretendEmail = {
  fromEmail: inEnglish('helen.ashworth@mail.example'),
  fromName: inEnglish('Helen Ashworth'),
  subject: inEnglish('Question about my 2025 tax return'),
  text: inEnglish('Hello,\n\nCould you tell me when my tax return will be ready?\n\nThank you,\nHelen'),
};

/** An e-mail that nobody sent, for trying things out. What was typed stays until the page is left. */
export function PretendEmailButton({ mailbox }: { mailbox: Mailbox }) {
  const [isOpen, setOpen] = useState(false);
  // Kept beside the button and not in the dialog, because the dialog is unmounted whenever isOpen
  // is false and would lose its own state. Nothing resets it after a delivery either, so reopening
  // shows the email just sent.
  const [email, setEmail] = useState(AN_EMAIL);
  return (
    <>
      <Button variant="ghost" size="sm" className={style.start} onClick={() => setOpen(true)}>
        {translate('Send a pretend email (development)')}
      </Button>
      {isOpen && (
        <PretendEmailDialog
          mailbox={mailbox}
          email={email}
          onChange={setEmail}
          onClose={() => setOpen(false)}
        />
      )}
    </>
  );
}

type PretendEmailDialogProps = {
  mailbox: Mailbox;
  email: PretendEmail;
  /**
   * Takes the whole email and replaces the old one, so the caller must not be given only the
   * changed fields.
   */
  onChange: (email: PretendEmail) => void;
  onClose: () => void;
};

function PretendEmailDialog({ mailbox, email, onChange, onClose }: PretendEmailDialogProps) {
  const toast = useToast();
  const { fromEmail, fromName, subject, text } = email;
  // Lays the changed field over the current draft: change({ subject: 'Hi' }) keeps both sender
  // fields and the text and replaces the subject alone.
  const change = (changed: Partial<PretendEmail>) => onChange({ ...email, ...changed });
  const delivering = useMutation({
    mutationFn: () => {
      // Trimmed first so that a name of spaces counts as none. '   ' becomes an empty string, the
      // spread below then adds nothing, and fromName is left out of the request instead of being
      // sent blank. Subject and text go out exactly as typed.
      const name = fromName.trim();
      return sendPretendEmail(mailbox.id, {
        fromEmail: fromEmail.trim(),
        ...(name && { fromName: name }),
        subject,
        text,
      });
    },
    // Runs only once the request has succeeded; closing any earlier would unmount the dialog and
    // take the error display with it.
    onSuccess: () => {
      toast(translate('Pretend email received'));
      onClose();
    },
  });
  return (
    <FormSheet
      title={translate('Pretend email (development)')}
      verb={translate('Deliver to {name}', { name: mailbox.name })}
      sending={delivering}
      onClose={onClose}
    >
      <Notice kind="warn">
        {translate(
          'Development only. This goes through exactly the path real mail takes, but nobody sent it.',
        )}
      </Notice>
      <TextField
        label={translate('From (email)')}
        type="email"
        dir="ltr"
        maxLength={254}
        value={fromEmail}
        onChange={({ target }) => change({ fromEmail: target.value })}
      />
      <TextField
        label={translate('From (name)')}
        optional
        dir="auto"
        maxLength={120}
        value={fromName}
        onChange={({ target }) => change({ fromName: target.value })}
      />
      <TextField
        label={translate('Subject')}
        dir="auto"
        maxLength={300}
        value={subject}
        onChange={({ target }) => change({ subject: target.value })}
      />
      <TextArea
        label={translate('Message')}
        rows={6}
        maxLength={20_000}
        value={text}
        onChange={({ target }) => change({ text: target.value })}
      />
    </FormSheet>
  );
}
