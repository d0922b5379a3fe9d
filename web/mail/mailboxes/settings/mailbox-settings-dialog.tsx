/*
 * Edits the name, shared signature and servers of a mailbox and sends only what differs. Edits lie
 * over the saved mailbox: a field shows its edit if there is one and the saved value otherwise.
 * Words go through useUnsentForm and outlast the dialog, while server forms live in its state. On
 * saving, changesIn turns both into a partial change, and success clears the kept words before
 * closing. Mailboxes connected without a password show a notice in place of the server fields.
 */
import { useMutation } from '@tanstack/react-query';
import { useState } from 'react';
import type { Mailbox, MailServerSettings } from '#shared/records/mailboxes.ts';
import type { MailboxChanges } from '#shared/rules/mailboxes.ts';
import { MAILBOX_LIMITS } from '#shared/vocabulary/mailboxes.ts';
import {
  findNameInSignature,
  putNameFieldInSignature,
  SIGNATURE_NAME_FIELD,
} from '#shared/vocabulary/signatures.ts';
import controls from '#web/foundation/look/controls.module.css';
import { usePeople } from '#web/foundation/queries.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { TextArea, TextField } from '#web/foundation/ui/fields.tsx';
import { FormSheet } from '#web/foundation/ui/form-sheet.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useUnsentForm } from '#web/foundation/unsent-form.tsx';
import { translate } from '#web/foundation/words.ts';
import { providerNames } from '../connecting/providers.tsx';
import { ServerFields } from '../connecting/server-fields.tsx';
import {
  isChangedServer,
  type ServerForm,
  serverForm,
  serverPayload,
  serverPresets,
} from '../connecting/server-form.ts';
import { changeMailbox } from '../queries.ts';
import style from './settings.module.css';

/** What was edited, and nothing else: colleagues may change the rest meanwhile. */
type Edits = Words & { imap?: ServerForm; smtp?: ServerForm; sends?: boolean };
/** These the device keeps. Passwords it never does. */
type Words = { name?: string; signature?: string };
/**
 * One object for the whole module, so each render hands useUnsentForm the same empty start.
 */
const NO_WORDS: Words = {};

/** The name of a mailbox, its shared signature and its servers. */
export function MailboxSettingsDialog({ mailbox, onClose }: { mailbox: Mailbox; onClose: () => void }) {
  const { id, address, connection, inbound } = mailbox;
  const toast = useToast();
  // The key carries the mailbox id, so words begun for one mailbox do not turn up in another.
  const { form: words, change: write, clear } = useUnsentForm(`mailbox.${id}`, NO_WORDS);
  // Plain component state, because these forms can hold passwords: it is gone once the dialog
  // unmounts.
  const [servers, setServers] = useState<Omit<Edits, keyof Words>>({});
  const edits: Edits = { ...words, ...servers };
  // Merges into the newest state, so editing one server leaves the other and the checkbox as they
  // were.
  const edit = (changed: typeof servers) => setServers((before) => ({ ...before, ...changed }));
  // Closing and a successful save both end here. Without clearing, the kept words would lie over
  // the mailbox again at the next opening. A failed save does not come here, so its edits stay in
  // the form.
  const leave = () => {
    clear();
    onClose();
  };
  const saving = useMutation({
    mutationFn: () => changeMailbox(id, changesIn(edits, mailbox)),
    onSuccess: () => {
      toast(translate('Mailbox saved'));
      leave();
    },
  });
  // The comparison binds tighter than ??, so an untouched checkbox follows whether SMTP settings
  // are saved. An edit to false still wins, since ?? passes over null and undefined only.
  const sends = edits.sends ?? mailbox.smtp !== null;
  return (
    <FormSheet
      title={mailbox.name}
      wide
      verb={translate('Save')}
      sending={saving}
      lost={Object.keys(edits).length > 0 && translate('What you changed about this mailbox is lost.')}
      isKept={Object.keys(servers).length === 0}
      onClose={leave}
    >
      <TextField
        label={translate('Name your team sees')}
        dir="auto"
        maxLength={MAILBOX_LIMITS.name}
        value={edits.name ?? mailbox.name}
        onChange={({ target }) => write({ name: target.value })}
      />
      <SharedSignature
        signature={edits.signature ?? mailbox.signature ?? ''}
        onChange={(signature) => write({ signature })}
      />
      {connection === 'password' ? (
        <>
          {inbound === 'imap' && (
            <ServerFields
              title={translate('Incoming mail (IMAP)')}
              form={edits.imap ?? savedForm(mailbox.imap, 'imap', address)}
              onChange={(imap) => edit({ imap })}
              hasPassword
            />
          )}
          <label className={controls.choice}>
            <input
              type="checkbox"
              checked={sends}
              onChange={({ target }) => edit({ sends: target.checked })}
            />
            <span>{translate('Send replies from this address (SMTP)')}</span>
          </label>
          {sends && (
            <ServerFields
              title={translate('Outgoing mail (SMTP)')}
              form={edits.smtp ?? savedForm(mailbox.smtp, 'smtp', address)}
              onChange={(smtp) => edit({ smtp })}
              hasPassword={mailbox.smtp !== null}
            />
          )}
        </>
      ) : (
        <Notice kind="info">
          {translate(
            'Connected with {provider} as {address}. Mail is read and replies are sent through that account; there are no servers or passwords to set.',
            { provider: providerNames[connection], address },
          )}
        </Notice>
      )}
    </FormSheet>
  );
}

/**
 * With nothing saved, the form starts from the Gmail preset with the mailbox's address as user
 * name. Display and changesIn both use this, so what is sent untouched is what was shown.
 */
const savedForm = (saved: MailServerSettings | null, way: 'imap' | 'smtp', address: string): ServerForm =>
  saved ? serverForm(saved, saved.username) : serverForm(serverPresets.gmail[way], address);

/** Servers that are as they were saved stay out of it, and so do their passwords. */
function changesIn(edits: Edits, mailbox: Mailbox): Partial<MailboxChanges> {
  const { name, signature, imap, sends = mailbox.smtp !== null } = edits;
  // Somebody may tick sending and leave the prefilled fields alone: edits.smtp is then undefined
  // although a form was on screen. With no saved settings that same prefilled form is taken; with
  // saved ones undefined stands for no change.
  const smtp = edits.smtp ?? (mailbox.smtp ? undefined : savedForm(null, 'smtp', mailbox.address));
  // Spreading false, null or undefined adds no key, so untouched parts are absent from the
  // request. An emptied name or signature is still sent, as an empty string is not undefined. The
  // two smtp lines exclude each other: ticked may send settings, unticked sends null, and that
  // only where settings were saved. Unticked with none saved sends nothing about SMTP.
  return {
    ...(name !== undefined && { name: name.trim() }),
    ...(signature !== undefined && { signature }),
    ...(imap && isChangedServer(imap, mailbox.imap) && { imap: serverPayload(imap) }),
    ...(sends && smtp && isChangedServer(smtp, mailbox.smtp) && { smtp: serverPayload(smtp) }),
    ...(!sends && mailbox.smtp && { smtp: null }),
  };
}

type SharedSignatureProps = { signature: string; onChange: (signature: string) => void };

/**
 * Holds no text of its own: typing and the button in the notice both go through onChange, so a
 * replaced name is an edit like any other and waits for Save.
 */
function SharedSignature({ signature, onChange }: SharedSignatureProps) {
  const { data: people = [] } = usePeople();
  const field = SIGNATURE_NAME_FIELD;
  // Searched anew on each render, against the current text and the names of the people loaded so
  // far, so the notice goes as soon as no name is found.
  const typed = findNameInSignature(
    signature,
    people.map(({ name }) => name),
  );
  return (
    <>
      <TextArea
        label={translate('Signature on replies')}
        optional
        rows={4}
        maxLength={MAILBOX_LIMITS.signature}
        hint={translate(
          'Shared by everyone who replies from this mailbox without their own signature, and used on the “we got your email” reply. Write {field} where the sender’s name goes: each person’s own name is put there. For a signature with a logo and formatting, each person uses My signature.',
          { field },
        )}
        value={signature}
        onChange={({ target }) => onChange(target.value)}
      />
      {typed && (
        <Notice kind="warn">
          <p>
            {translate(
              '{name}’s name is typed into this signature, and everyone who replies from this mailbox would send it. Halvo Varno already puts each sender’s own name there; replace it with {field} to make that plain.',
              { name: typed, field },
            )}
          </p>
          <Button
            variant="secondary"
            size="sm"
            className={style.inNotice}
            onClick={() => onChange(putNameFieldInSignature(signature, typed))}
          >
            {translate('Use each sender’s name')}
          </Button>
        </Notice>
      )}
    </>
  );
}
