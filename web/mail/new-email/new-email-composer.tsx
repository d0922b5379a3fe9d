/*
 * Shows one unsent e-mail in a drawer, and saves, schedules or sends it. The form's store holds
 * the content: fields show the snapshot `email` and write back through `change`, which also stamps
 * `changedAt`. The password comes from a separate store, by the form's name. On the way out,
 * `fields.finish` first collects the three address lists, then `sending` or `saving` takes them
 * together with the inbox. With `prepared`, the e-mail comes from the CRM: drafts, scheduling and
 * password protection are left out, and closing is reported to `prepared.onClose`.
 */
import { Clock } from 'lucide-react';
import { type RefObject, useEffect, useEffectEvent, useId, useRef, useState } from 'react';
import { CRM_SENT_CATEGORIES } from '#shared/vocabulary/crm.ts';
import { EMAIL_LIMITS } from '#shared/vocabulary/emails.ts';
import { useKeptFiles } from '#web/files/public/kept-files.ts';
import { AttachButton } from '#web/files/public/sending/attach-button.tsx';
import { dropAreaMark, useDropArea } from '#web/files/public/sending/drop-area.ts';
import { pasteFilesHandler } from '#web/files/public/sending/paste-files.ts';
import { UploadTray } from '#web/files/public/sending/upload-tray.tsx';
import { isOverEmailTotal } from '#web/files/public/sending/uploads.ts';
import { FullScreenButton } from '#web/foundation/compose/full-screen.tsx';
import { SendLaterDialog } from '#web/foundation/compose/send-later-dialog.tsx';
import { useSmallTouchScreen } from '#web/foundation/compose/small-touch-screen.ts';
import { useLongPressSchedule } from '#web/foundation/compose/use-long-press-schedule.ts';
import { useIsSpeaking } from '#web/foundation/compose/use-voice-notes.tsx';
import { WriteBox } from '#web/foundation/compose/write-box.tsx';
import { withSpoken } from '#web/foundation/dictation/written-text.ts';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { useCrmLink, useMailboxes } from '#web/foundation/queries.ts';
import { useStore } from '#web/foundation/store.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { Drawer } from '#web/foundation/ui/dialogs.tsx';
import { Select } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { inOwnOrder, translate, withCommas } from '#web/foundation/words.ts';
import { AddressListField, type AddressListHandle } from '#web/tickets/public/address-list-field.tsx';
import { CrmClientField } from '#web/tickets/public/crm-client-field.tsx';
import { useSignatureWords } from '../public/signature-words.ts';
import { ComposerDrafts } from './composer-drafts.tsx';
import { type Composing, closeComposer, type PreparedEmail } from './composing.ts';
import style from './new-email-composer.module.css';
import { PasswordProtection } from './password-protection.tsx';
import { sendableMailboxes } from './sendable.ts';
import { SubjectField } from './subject-field.tsx';
import { changeEmail, emailPasswords, type UnsentEmail } from './unsent-email.ts';
import { UrgencyChoice } from './urgency-choice.tsx';
import { useSaveEmailDraft } from './use-save-email-draft.ts';
import { type Recipients, useSendEmail } from './use-send-email.ts';

/** Writes to a customer first. */
export function NewEmailComposer({ form, files, isBack = false, prepared }: Composing) {
  const { name, store } = form;
  const email = useStore(store);
  // After a reload the store can still say that the e-mail is locked while this is empty again.
  // `canSend` then stays false until a password is typed anew.
  const password = useStore(emailPasswords)[name] ?? '';
  const writer = useMe().me.membership?.id ?? '';
  const { data: mailboxes } = useMailboxes();
  const isCrmConnected = useCrmLink().data?.status === 'connected';
  const signature = useSignatureWords();
  // The Send button stands in the drawer's footer, outside the form element. This id ties the two,
  // so a click there submits the form.
  const formId = useId();
  const place = useRef<HTMLFormElement>(null);
  const box = useRef<HTMLTextAreaElement>(null);
  const fields = useRecipientFields();
  const [isFull, setFull] = useState(false);
  // Also decides where a failed sending is told: in the dialog while a time is being chosen,
  // otherwise above the fields.
  const [isChoosingTime, setChoosingTime] = useState(false);
  const isPhone = useSmallTouchScreen();

  // Kept files go through `changeEmail`, so a changed list of files counts as a change to the
  // e-mail, just as typing does.
  const uploads = useKeptFiles(store, name, (kept) => changeEmail(store, { files: kept }));
  const { lockedDays } = email;
  // A locked e-mail carries no files. This one flag switches off the drop area, the attach button
  // with its tray, and pasting, and makes `canSend` look at the password instead of the uploads.
  const takesFiles = lockedDays === null;
  useDropArea(place, translate('Drop to attach to the new email'), takesFiles ? uploads.add : undefined);
  // As an effect event it reads the current `files` and `uploads` without being a dependency. The
  // effect below therefore runs on mount and not at each render, which would attach the same files
  // again and again.
  const attachGiven = useEffectEvent(() => {
    if (files) uploads.add(files);
  });
  useEffect(() => attachGiven(), []);

  const sendable = sendableMailboxes(mailboxes ?? []);
  // Falls back to the first inbox when none was chosen, or when the chosen one is not among those
  // the person sends from. The fallback is not written to the store, so sending and saving must
  // pass `mailbox.id` and not `email.mailboxId`. While the inboxes load, the list is empty and
  // this is undefined.
  const mailbox = sendable.find(({ id }) => id === email.mailboxId) ?? sendable[0];
  const sending = useSendEmail(form, uploads, prepared);
  // An ordinary e-mail may be closed while it is being sent. A prepared one stays open until the
  // sending has ended.
  function close() {
    if (!prepared) closeComposer();
    // The CRM waits to hear what became of it.
    else if (!sending.isPending) prepared.onClose();
  }
  // Saving and sending hold each other back: `canSend` is false while a draft is being saved, and
  // the draft button is disabled while the e-mail goes out.
  const saving = useSaveEmailDraft(store);
  // A file still going up, a failed one or too large a total each hold the sending back.
  const areFilesReady = !uploads.busy && !uploads.failed && !isOverEmailTotal(uploads);
  // Nobody sends half of what they say.
  const isSpeaking = useIsSpeaking(store);
  // Spaces alone do not count: a subject of three spaces trims to an empty string and keeps Send
  // disabled. `email.to` has the addresses already in the list; what still stands typed in the
  // fields is taken up by `fields.finish` afterwards.
  const canSend =
    !isSpeaking &&
    mailbox !== undefined &&
    email.to.length > 0 &&
    email.subject.trim() !== '' &&
    email.text.trim() !== '' &&
    (takesFiles ? areFilesReady : password.length >= EMAIL_LIMITS.passwordLeast) &&
    !sending.isPending &&
    !saving.isPending;

  const change = (changed: Partial<UnsentEmail>) => changeEmail(store, changed);
  // Without `sendAt` it goes now; the dialog passes the chosen time. The addresses come from
  // `finish` and not from `email`, which is the snapshot of this render and may lack what was just
  // taken up. `mailbox` is certain to be there, since `canSend` includes it.
  function send(sendAt?: string) {
    const recipients = canSend && fields.finish();
    if (recipients) sending.mutate({ ...recipients, mailboxId: mailbox.id, sendAt });
  }
  function chooseTime() {
    // Clears the error of an earlier try, which the dialog would otherwise show as soon as it
    // opens.
    sending.reset();
    setChoosingTime(true);
  }
  // Asks for less than sending does: an inbox and three finished address fields. Subject and
  // message may still be empty.
  function saveDraft() {
    const recipients = mailbox && fields.finish();
    if (recipients) saving.mutate({ ...recipients, mailboxId: mailbox.id });
  }
  // The clock button is left out on small touch screens, so there the handlers spread onto Send
  // are the way to `chooseTime`. A prepared e-mail goes at once and cannot be scheduled.
  const longPress = useLongPressSchedule(canSend && !prepared, chooseTime);
  // What the three address fields share. The `ref` is needed for more than focus: through it
  // `fields.finish` reaches what is still typed in that field. With `cc`, for example, a new list
  // is written as `{ cc: list }`.
  const addressField = (field: keyof Recipients) => ({
    ref: fields[field],
    list: email[field],
    onChange: (list: readonly string[]) => change({ [field]: list }),
    crmConnected: isCrmConnected,
  });
  return (
    <>
      <Drawer
        open
        wide
        full={isFull}
        onClose={close}
        onEscape={isFull ? () => setFull(false) : undefined}
        title={translate('New email')}
        footer={
          <>
            {!prepared && (
              <Button
                variant="secondary"
                busy={saving.isPending}
                disabled={!mailbox || sending.isPending}
                onClick={saveDraft}
              >
                {translate('Save draft|new email')}
              </Button>
            )}
            <span className={style.gap} />
            <Button variant="ghost" disabled={prepared && sending.isPending} onClick={close}>
              {translate('Cancel')}
            </Button>
            {!isPhone && !prepared && (
              <Button
                variant="secondary"
                aria-label={translate('Schedule email')}
                title={translate('Send later')}
                icon={<Clock />}
                disabled={!canSend}
                onClick={chooseTime}
              />
            )}
            <Button type="submit" form={formId} disabled={!canSend} busy={sending.isPending} {...longPress}>
              {translate('Send')}
            </Button>
          </>
        }
      >
        <form
          {...dropAreaMark}
          ref={place}
          id={formId}
          className={style.form}
          noValidate
          inert={sending.isPending}
          onSubmit={(event) => {
            // Otherwise the browser would submit the form itself and load a new page.
            event.preventDefault();
            // Called without the event, as the first parameter is the time to send at.
            send();
          }}
        >
          <div className={style.lead}>
            {prepared ? (
              <PreparedNotice item={prepared.item} />
            ) : (
              <p className={classes(text.small, text.soft)}>
                {translate(
                  'A new conversation with a customer. A ticket is made when the email goes, and the customer’s answer comes back to it.',
                )}
              </p>
            )}
            <FullScreenButton isFull={isFull} onClick={() => setFull(!isFull)} />
          </div>
          {!isChoosingTime && <ErrorNotice error={sending.error} />}
          {mailboxes && sendable.length === 0 ? (
            <Notice kind="warn">
              {translate(
                'You cannot send from any of this vavado’s inboxes: each one is used only by the people chosen for it. An Owner or Administrator can add you under Mailboxes, the inbox, Who sees it.',
              )}
            </Notice>
          ) : (
            <Select
              label={translate('From')}
              value={mailbox?.id ?? ''}
              onChange={({ target }) => change({ mailboxId: target.value })}
            >
              {sendable.map((one) => (
                <option key={one.id} value={one.id}>
                  {inOwnOrder(`${one.name} (${one.address})`)}
                </option>
              ))}
            </Select>
          )}
          {prepared && prepared.item.mailboxId === null && mailbox && (
            <p className={classes(text.small, text.soft)}>
              {translate(
                'The inbox picked in Halvo CRM is not one you use here, so it goes from the inbox chosen above.',
              )}
            </p>
          )}
          {!isBack && !prepared && <ComposerDrafts form={form} writer={writer} />}
          <AddressListField
            {...addressField('to')}
            label={translate('To')}
            suggest
            autoFocus={!isBack && !prepared}
            onCrmPicked={([first]) => {
              // Whoever was written to already says whose e-mail it is.
              if (first && !email.client && email.to.length === 0) change({ client: first });
            }}
          />
          <div className={style.copies}>
            <AddressListField {...addressField('cc')} label={translate('Cc')} optional />
            <AddressListField
              {...addressField('bcc')}
              label={translate('Bcc')}
              optional
              hint={translate('Blind copies: the other people never see these addresses.')}
            />
          </div>
          <SubjectField store={store} email={email} />
          <WriteBox
            box={box}
            label={translate('Message')}
            rows={isFull ? 18 : 10}
            maxLength={EMAIL_LIMITS.text}
            value={email.text}
            onChange={(written) => change({ text: written })}
            kept={{
              place: store,
              // Spoken words can arrive well after this render, so they are joined to the text in
              // the store. If `email.text` was "Hello" and the person has typed on to "Hello Ann",
              // using the snapshot would lose "Ann".
              addLate: (spoken) => change({ text: withSpoken(store.get().text, spoken) }),
            }}
            hint={translate(
              '{to} receives this, with your name and {signature}. Bold, lists and links are sent as formatting.',
              { to: email.to[0] ?? translate('The customer'), signature },
            )}
            uploads={
              takesFiles
                ? {
                    button: <AttachButton {...{ uploads, box }} size="sm" />,
                    tray: (
                      <UploadTray
                        uploads={uploads}
                        email={{ limitBytes: mailbox?.maxEmailBytes }}
                        naming={() => ({
                          where: 'email',
                          subject: email.subject,
                          place: mailbox?.name,
                          text: email.text,
                        })}
                      />
                    ),
                    onPaste: pasteFilesHandler(uploads.add),
                    add: uploads.add,
                  }
                : undefined
            }
          />
          <UrgencyChoice value={email.priority} onChange={(priority) => change({ priority })} />
          {isCrmConnected && (
            <CrmClientField
              client={email.client && { ...email.client, url: email.client.url ?? '' }}
              onChange={(client) => change({ client })}
            />
          )}
          {!prepared && (
            <PasswordProtection
              form={form}
              days={lockedDays}
              onChange={(days) => {
                // Turning protection on takes the files away, because a locked e-mail cannot have
                // any. Going from 7 to 30 days passes here too and finds none left. Turning it off
                // does not bring them back.
                if (days !== null) uploads.removeAll();
                change({ lockedDays: days });
              }}
            />
          )}
        </form>
      </Drawer>
      <SendLaterDialog
        open={isChoosingTime}
        title={translate('Send later')}
        confirmLabel={translate('Schedule email')}
        busy={sending.isPending}
        error={sending.error}
        onClose={() => setChoosingTime(false)}
        onChoose={send}
      />
    </>
  );
}

/** What becomes of an invoice or a quote of the CRM. */
function PreparedNotice({ item: { kind, fileName, buttons } }: Pick<PreparedEmail, 'item'>) {
  // `buttons` may be missing; the list is then empty.
  const labels = withCommas(buttons?.map(({ label }) => label) ?? []);
  const values = { fileName, category: CRM_SENT_CATEGORIES[kind] };
  // Whatever is not an invoice gets the words for a quote, so a further kind would need a case of
  // its own.
  return (
    <Notice kind="info">
      {kind === 'invoice'
        ? translate(
            'The invoice PDF ({fileName}) is attached. It goes right away, as a new ticket filed under “{category}”, and Halvo CRM shows it as emailed.',
            values,
          )
        : translate(
            'The quote PDF ({fileName}) is attached. It goes right away, as a new ticket filed under “{category}”, and Halvo CRM shows it as emailed.',
            values,
          )}
      {labels && ` ${translate('{labels} buttons go under your words.', { labels })}`}
    </Notice>
  );
}

/** The three lists of addresses, with what still stands typed in their fields. */
function useRecipientFields() {
  const [to, cc, bcc] = [
    useRef<AddressListHandle>(null),
    useRef<AddressListHandle>(null),
    useRef<AddressListHandle>(null),
  ];
  // A field that is not on the page has no handle and gives undefined, which stops the sending
  // just as an unfinished address does.
  const listIn = (field: RefObject<AddressListHandle | null>) => field.current?.finish();
  return {
    to,
    cc,
    bcc,
    /** Nothing when the person has to look at one of them again. */
    finish: (): Recipients | undefined => {
      // The three are finished before any result is looked at, so a problem in To does not keep Cc
      // and Bcc from being checked as well.
      const [toList, ccList, bccList] = [listIn(to), listIn(cc), listIn(bcc)];
      // An empty list is truthy and passes: To with one address and `[]` for both copies gives all
      // three lists. If Cc gives undefined, the whole result is undefined.
      return toList && ccList && bccList && { to: toList, cc: ccList, bcc: bccList };
    },
  };
}
