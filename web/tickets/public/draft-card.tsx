/*
 * Shows a ticket's saved draft and lets a person change, save, drop or send it. Own changes live
 * in a store for this ticket and draft: `edit` copies the draft's text there, and `stopEditing`
 * clears it. Saving and dropping compare the store with what it held when they began, so words
 * written during a request are kept. Sending a changed draft saves it first, then sends the
 * version which that save returned. While one of the three runs, the others are blocked.
 */
import { useMutation } from '@tanstack/react-query';
import { useRef, useState } from 'react';
import type { TicketDraft } from '#shared/records/messages.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import type { AfterSending } from '#shared/vocabulary/tickets.ts';
import { AttachButton } from '#web/files/public/sending/attach-button.tsx';
import { pasteFilesHandler } from '#web/files/public/sending/paste-files.ts';
import { UploadTray } from '#web/files/public/sending/upload-tray.tsx';
import { FullScreenButton, useFullScreen } from '#web/foundation/compose/full-screen.tsx';
import { SendLaterDialog } from '#web/foundation/compose/send-later-dialog.tsx';
import { useStore } from '#web/foundation/store.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { takeLostFocus } from '#web/foundation/ui/lost-focus.ts';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { useSignatureWords } from '#web/mail/public/signature-words.ts';
import { applyTicket } from '../queries.ts';
import { useAnsweredMeanwhile } from '../reply/answered-meanwhile.tsx';
import { ChangedMeanwhile, DraftFacts } from '../reply/draft-facts.tsx';
import { dropDraft, saveDraft, sendDraft } from '../reply/queries.ts';
import { ReplyCopies } from '../reply/reply-copies.tsx';
import style from '../reply/reply-form.module.css';
import { ReplyText } from '../reply/reply-text.tsx';
import { DraftTitle } from '../reply/reply-title.tsx';
import { SendButtons } from '../reply/send-buttons.tsx';
import { canSendFiles, useEmailLimit } from '../reply/sendable-files.ts';
import { changeReply, chooseRecipients, useDraftStore, useRecipients } from '../reply/unsent-reply.ts';
import { useReplyFiles } from '../reply/use-reply-files.ts';
import { useSending, useTellElsewhere } from '../reply/use-sending.ts';
import { useSentToast } from '../reply/use-sent-toast.ts';
import type { AddressListHandle } from './address-list-field.tsx';

type DraftCardProps = {
  ticket: Ticket;
  draft: TicketDraft;
  /** The person has just saved it, and the box in which they wrote is gone. */
  takesFocus: boolean;
};

/** The team's draft, to be checked, changed and sent by anyone who answers customers. */
export function DraftCard({ ticket, draft, takesFocus }: DraftCardProps) {
  const { id, product, liveChat } = ticket;
  // Decides much below: only an e-mail has recipients to choose, a time to be sent at and the
  // question about answers that came meanwhile.
  const isEmail = !product && !liveChat;
  // What one makes of it stays one's own until it is saved, also when one looks up something else meanwhile.
  const store = useDraftStore(id, draft.id);
  // `basis` is the draft's text on which the own text was built. Once it differs from
  // `draft.text`, the draft has changed under the person's hands, and they are told unless both
  // texts read the same.
  const { text, isOpen: isEditing, basis } = useStore(store);
  const recipients = useRecipients(store, ticket, false);
  const uploads = useReplyFiles(store, draft.id);
  const box = useRef<HTMLTextAreaElement>(null);
  const copies = useRef<AddressListHandle>(null);
  const { isFull, toggle, box: fullBox } = useFullScreen<HTMLFormElement>();
  const limitBytes = useEmailLimit(ticket);
  const signature = useSignatureWords();
  const [isChoosingTime, setChoosingTime] = useState(false);
  // Not for the card as the page found it.
  const [hasChosen, setChosen] = useState(takesFocus);
  const toast = useToast();
  const tellSent = useSentToast();
  const meanwhile = useAnsweredMeanwhile(ticket, store, draft.updatedAt);

  const edit = () => {
    setChosen(true);
    changeReply(store, { isOpen: true, text: draft.text, basis: draft.text });
  };
  const stopEditing = () => {
    // Counts as the person's choice, so that the Change button, which comes in place of the text
    // box, takes over the focus lost with it.
    setChosen(true);
    changeReply(store, { isOpen: false, text: '', basis: null });
  };
  // Shared by the Save button and by sending. It answers the time of the draft's new version,
  // which sending needs, or undefined when the returned ticket has no draft.
  const save = async (written: string) => {
    const saved = await saveDraft(id, {
      text: written,
      seen: draft.updatedAt,
      newestMessageId: ticket.newestMessageId,
    });
    await applyTicket(saved);
    return saved.draft?.updatedAt;
  };

  // Whoever went elsewhere and came back may have written on before the answer came.
  const isWrittenOn = (since: string) => store.get().text !== since;
  const { tellElsewhere: onError } = useTellElsewhere(id);
  const saving = useMutation({
    mutationFn: async () => {
      // Read from the store when the request begins, and handed on to `onSuccess`, which compares
      // it with what is there by then.
      const written = store.get().text;
      await save(written);
      return written;
    },
    onSuccess: (written) => {
      // Whoever wrote on keeps the editor, now based on what was saved. If "Hello" was saved and
      // the text is now "Hello Ann", `basis` becomes "Hello", equal to the new draft, and one's
      // own save does not look like somebody else's change.
      if (isWrittenOn(written)) changeReply(store, { basis: written });
      else stopEditing();
    },
    onError,
  });
  const dropping = useMutation({
    mutationFn: async () => {
      const written = store.get().text;
      const dropped = await dropDraft(id);
      // The editor closes before the new ticket is applied, but only if its text is the one from
      // the start; anything written since stays in the store.
      if (!isWrittenOn(written)) stopEditing();
      await applyTicket(dropped);
    },
    onSuccess: () => toast(translate('Draft dropped')),
    onError,
  });
  // Once for each reply: where only the answer was lost, the draft may have gone, and saving would make another one of it.
  const savedFor = useRef<{ clientKey?: string; seen?: string }>({});
  const sending = useSending(
    ticket,
    store,
    uploads,
    async (body, written) => {
      // Outer white space makes no change, and a closed editor never does: then the draft goes out
      // as it is, without being saved.
      const isChanged = store.get().isOpen && written.trim() !== draft.text.trim();
      const { clientKey } = body;
      // A first attempt saves and remembers the key with the version. Another attempt with the
      // same key skips the save and sends the remembered version; a new key saves again. A failed
      // save remembers nothing and is thus repeated.
      if (isChanged && savedFor.current.clientKey !== clientKey) {
        savedFor.current = { clientKey, seen: await save(written) };
      }
      // After a save, `draft` is still the object from the render and its `updatedAt` the older
      // time, so the saved one has to be sent.
      return await sendDraft(id, { ...body, seen: isChanged ? savedFor.current.seen : draft.updatedAt });
    },
    (sent) => {
      // Reached on success only. After a failure the dialog stays open and shows the error itself,
      // and the notice in the form leaves it out.
      setChoosingTime(false);
      tellSent(
        sent,
        sent.answer.holds.find(({ draftId }) => draftId === draft.id),
      );
    },
  );
  // Pending states belong to this mounted card. One that is mounted anew starts idle even while an
  // earlier save still runs, so the read-only box alone does not rule out writing on.
  const isBusy = saving.isPending || dropping.isPending || sending.isPending;
  // While editing, one's own text counts: an emptied editor cannot be sent, even if the saved
  // draft has words.
  const canSend = (isEditing ? text : draft.text).trim() !== '' && canSendFiles(uploads, isEmail) && !isBusy;

  // The form's submit and the dialog call this without regard to the state of any button, hence
  // the check at the start. `sendAt` comes from the dialog alone and is passed on only for an
  // e-mail.
  function send(then: AfterSending, sendAt?: string) {
    if (!canSend) return;
    // Adds an address still standing in the copies field. For an e-mail, undefined stops the
    // sending so that the person can correct it, while an empty list goes ahead. The returned list
    // is used because `recipients` here is from before that addition.
    const cc = copies.current?.finish();
    if (!isEmail) sending.mutate({ then });
    else if (cc)
      meanwhile.unlessAnswered(() => sending.mutate({ then, sendAt, recipients: { to: recipients.to, cc } }));
  }
  return (
    <>
      <form
        {...fullBox}
        aria-label={translate('Reply draft')}
        className={style.reply}
        noValidate
        onSubmit={(event) => {
          event.preventDefault();
          send('waiting');
        }}
      >
        <header>
          <DraftTitle ticket={ticket} to={recipients.to} />
          <FullScreenButton
            isFull={isFull}
            onClick={() => {
              // Full screen is for writing, so it opens the editor first; going back leaves the
              // editor open.
              if (!isFull && !isEditing) edit();
              toggle();
            }}
          />
        </header>
        <DraftFacts draft={draft} />
        {isEmail && (
          <ReplyCopies
            {...{ ticket, recipients, copies }}
            onChange={(chosen) => chooseRecipients(store, ticket, chosen)}
          />
        )}
        <ErrorNotice error={saving.error ?? (isChoosingTime ? null : sending.error) ?? dropping.error} />
        {isEditing ? (
          <>
            {basis !== draft.text && draft.text.trim() !== text.trim() && <ChangedMeanwhile draft={draft} />}
            <ReplyText
              box={box}
              takesFocus={hasChosen}
              label={translate('Your email')}
              hint={translate('Your name and {signature} are added when it is sent.', {
                signature,
              })}
              rows={isFull ? 18 : 8}
              readOnly={isBusy}
              value={text}
              onChange={(written) => changeReply(store, { text: written })}
              onPaste={product ? undefined : pasteFilesHandler(uploads.add)}
            />
          </>
        ) : (
          <p className={style.words} dir="auto">
            {draft.text}
          </p>
        )}
        <div className={style.files}>
          <UploadTray
            uploads={uploads}
            email={isEmail ? { limitBytes } : undefined}
            naming={() => ({
              where: ticket.liveChat ? 'chat' : 'email',
              subject: ticket.subject,
              place: ticket.mailbox?.name,
              text: store.get().text || draft.text,
            })}
          />
        </div>
        <footer>
          {!product && <AttachButton {...{ uploads, box }} size="sm" />}
          {isEditing ? (
            <>
              <Button variant="ghost" size="sm" disabled={isBusy} onClick={stopEditing}>
                {translate('Cancel')}
              </Button>
              <Button
                variant="ghost"
                size="sm"
                disabled={isBusy || text.trim() === ''}
                busy={saving.isPending}
                onClick={() => saving.mutate()}
              >
                {translate('Save draft')}
              </Button>
            </>
          ) : (
            <Button
              ref={hasChosen ? takeLostFocus : undefined}
              variant="ghost"
              size="sm"
              // It comes a moment before saving ends, and could not take the focus if it was off.
              disabled={dropping.isPending || sending.isPending}
              onClick={edit}
            >
              {translate('Change')}
            </Button>
          )}
          <Button
            variant="ghost"
            size="sm"
            disabled={isBusy}
            busy={dropping.isPending}
            onClick={() => dropping.mutate()}
          >
            {translate('Drop')}
          </Button>
          <SendButtons
            {...{ isEmail, canSend }}
            sending={sending.isPending ? sending.variables : undefined}
            onSendDone={() => send('done')}
            onLater={() => setChoosingTime(true)}
          />
        </footer>
      </form>
      {meanwhile.question}
      <SendLaterDialog
        open={isChoosingTime}
        title={translate('Send later')}
        confirmLabel={translate('Schedule email')}
        busy={sending.isPending}
        error={sending.error}
        onClose={() => setChoosingTime(false)}
        onChoose={(sendAt) => send('waiting', sendAt)}
      />
    </>
  );
}
