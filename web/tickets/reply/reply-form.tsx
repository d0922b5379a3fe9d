/*
 * Shows the open reply box and carries what is written through to sending. The words live in
 * `store` and the files in `uploads`, both handed in; kept here is passing state, such as the
 * choice of a later time. Enter, the form's submit and the send-later dialog all lead to `send`,
 * and a shown translation goes out through `sendTranslated`. An e-mail first has its copies field
 * finished and then passes the check for an answer given meanwhile, while a chat message goes
 * straight to `sending.mutate`. The callback given to `useSending` tidies up afterwards.
 */
import { type KeyboardEvent, useEffect, useEffectEvent, useId, useRef, useState } from 'react';
import type { Ticket } from '#shared/records/tickets.ts';
import type { AfterSending } from '#shared/vocabulary/tickets.ts';
import type { QuickReplies } from '#web/ai/public/quick-replies.ts';
import { QuickReplyStrip } from '#web/ai/public/quick-reply-strip.tsx';
import { FetchingChip } from '#web/crm/public/crm-card.tsx';
import { useSharedRecords } from '#web/crm/public/use-shared-records.ts';
import { AttachButton } from '#web/files/public/sending/attach-button.tsx';
import { pasteFilesHandler } from '#web/files/public/sending/paste-files.ts';
import { UploadTray } from '#web/files/public/sending/upload-tray.tsx';
import type { Uploads } from '#web/files/public/sending/uploads.ts';
import { editBox } from '#web/foundation/compose/edit-box.ts';
import { FullScreenButton, useFullScreen } from '#web/foundation/compose/full-screen.tsx';
import { keepFocusProps } from '#web/foundation/compose/keep-focus.ts';
import { isSendKey, useEnterSends } from '#web/foundation/compose/send-key.ts';
import { SendLaterDialog } from '#web/foundation/compose/send-later-dialog.tsx';
import { useTakesTyping } from '#web/foundation/compose/takes-typing.ts';
import { useShownText } from '#web/foundation/compose/use-shown-text.ts';
import { AddToVoiceChip } from '#web/foundation/dictation/add-to-voice-chip.tsx';
import { DictateButton } from '#web/foundation/dictation/dictate-button.tsx';
import { FixVoiceWordPanel } from '#web/foundation/dictation/fix-voice-word-panel.tsx';
import { PolishButton } from '#web/foundation/dictation/polish-button.tsx';
import { useIsDictating } from '#web/foundation/dictation/use-dictation-recorder.ts';
import { useHeardText, type WrittenText, withSpoken } from '#web/foundation/dictation/written-text.ts';
import { classes } from '#web/foundation/look/classes.ts';
import controls from '#web/foundation/look/controls.module.css';
import { useMediaQuery } from '#web/foundation/look/media-query.ts';
import { useStorePart } from '#web/foundation/store.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { isFocusLost } from '#web/foundation/ui/lost-focus.ts';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { useSignatureWords } from '#web/mail/public/signature-words.ts';
import type { AddressListHandle } from '../public/address-list-field.tsx';
import { useAnsweredMeanwhile } from './answered-meanwhile.tsx';
import { sendReply } from './queries.ts';
import type { Recipients } from './recipients.ts';
import { ReplyCopies } from './reply-copies.tsx';
import style from './reply-form.module.css';
import { PreviewButtons, TranslationPreview, useReplyInLanguage } from './reply-in-language.tsx';
import { ReplyText } from './reply-text.tsx';
import { ReplyTitle, replyHint, replyTitle } from './reply-title.tsx';
import { SavedRepliesMenu } from './saved-replies-menu.tsx';
import { SendButtons } from './send-buttons.tsx';
import { canSendFiles, useEmailLimit } from './sendable-files.ts';
import { changeReply, chooseRecipients, hasWords, type ReplyStore } from './unsent-reply.ts';
import { useSaveDraft } from './use-save-draft.ts';
import { useSending } from './use-sending.ts';
import { useSentToast, useUndoSend } from './use-sent-toast.ts';

type ReplyFormProps = {
  ticket: Ticket;
  store: ReplyStore;
  uploads: Uploads;
  recipients: Recipients;
  quick: QuickReplies;
  /**
   * Blocks saving a second draft; sending stays possible.
   */
  isBesideDraft: boolean;
  takesFocus: boolean;
  onSaveDraft: () => void;
};

/** The open box. */
export function ReplyForm({
  ticket,
  store,
  uploads,
  recipients,
  quick,
  isBesideDraft,
  takesFocus,
  onSaveDraft,
}: ReplyFormProps) {
  const { id, product, liveChat } = ticket;
  const isEmail = !product && !liveChat;
  const hasText = useStorePart(store, hasWords);
  const box = useRef<HTMLTextAreaElement>(null);
  useShownText(box, store);
  useTakesTyping(box, { isWary: !isEmail });
  // Stays null in a chat, where `ReplyCopies` is not rendered, so `send` must branch off for chats
  // before it asks for the copies.
  const copies = useRef<AddressListHandle>(null);
  const { isFull, toggle, box: fullBox } = useFullScreen<HTMLFormElement>();
  const isAtDesk = useMediaQuery('(hover: hover)');
  const enterSends = useEnterSends() === 'enter';
  const limitBytes = useEmailLimit(ticket);
  const signature = useSignatureWords();
  const heard = useHeardText();
  const written: WrittenText = {
    box,
    store,
    place: store,
    // Reads the store when the words arrive, not when this was rendered; otherwise late speech
    // would overwrite what was typed in between.
    addLate: (spoken) => changeReply(store, { text: withSpoken(store.get().text, spoken) }),
  };
  const toast = useToast();
  const records = useSharedRecords({
    conversationId: null,
    waitForFocus: true,
    takes: ({ kind, file }) => !product && kind === 'document' && file !== null,
    // A document with its file joins the uploads as ready. Anything else leaves the reply as it
    // was and is refused in words that fit the channel.
    onShare: ({ card, file }) => {
      if (card.kind === 'document' && file) uploads.addReady(file);
      else if (isEmail) toast(translate('Only documents can go in an email to a customer'), 'error');
      else toast(translate('Only documents can go to a customer in the chat'), 'error');
    },
  });
  // Also decides where a failed sending is told: in the dialog while it is open, otherwise in the
  // form, so the error does not show twice.
  const [isChoosingTime, setChoosingTime] = useState(false);
  // Belongs to the dialog alone: sending from the form passes its own `then`. It is cleared after
  // sending, so the next scheduled e-mail does not mark the ticket done unasked.
  const [marksDone, setMarksDone] = useState(false);
  const whenDone = useId();

  const meanwhile = useAnsweredMeanwhile(ticket, store);
  const tellSent = useSentToast(useUndoSend(id));
  const saving = useSaveDraft(ticket, store, uploads);
  // In the sender below, `written` is the text that goes out and hides the dictation object of the
  // same name. The last callback gets the result once a reply is sent.
  const sending = useSending(
    ticket,
    store,
    uploads,
    (body, written) => sendReply(id, { ...body, text: written }),
    (sent) => {
      // The ticket that comes back may have several holds. The shared `clientKey` picks the one
      // made by this sending; without a match, undefined is passed on.
      tellSent(
        sent,
        sent.answer.holds.find(({ clientKey }) => clientKey === sent.clientKey),
      );
      quick.sent(sent.text);
      setChoosingTime(false);
      setMarksDone(false);
      // Waits a frame, so the state set above can be rendered before the focus moves. In a chat
      // the next message often follows at once; an e-mail is finished.
      if (!isEmail) requestAnimationFrame(goOnWriting);
    },
  );
  /** But for whoever writes to the team meanwhile: that must not go to the customer. */
  function goOnWriting() {
    // The focus is taken if nothing has it or if it is still inside this form. Devices without
    // hover are left out, as focusing there may bring up the on-screen keyboard.
    const isHere = isFocusLost() || box.current?.form?.contains(document.activeElement);
    if (isAtDesk && isHere) box.current?.focus();
  }
  // What could not be sent has arrived after all, or nobody wants it any more.
  const forgetFailure = useEffectEvent(() => {
    sending.reset();
    goOnWriting();
  });
  // Turns true when the box is emptied after a failure. `reset` then clears `isError`, which makes
  // this false again, so the effect acts once for each failure.
  const hasFailedForNothing = sending.isError && !hasText;
  useEffect(() => {
    if (hasFailedForNothing) forgetFailure();
  }, [hasFailedForNothing]);
  const inLanguage = useReplyInLanguage(ticket, store);
  // While a translation is shown, `send` does nothing, so Enter cannot send the untranslated
  // words. The footer swaps its send buttons for those of the preview.
  const { preview } = inLanguage;
  // Saving and sending shut each other out: the same words must not become a draft and a message
  // at once.
  const isBusy = sending.isPending || saving.isPending;
  // Nobody sends half of what they say.
  const isDictating = useIsDictating(store);
  const isFetching = records.fetching.length > 0;
  // Words are required even when there are files: two finished uploads and an empty box cannot be
  // sent. Records still being fetched hold sending back, since they are not among the uploads yet.
  const canSend = hasText && canSendFiles(uploads, isEmail) && !isFetching && !isBusy && !isDictating;

  function send(then: AfterSending, sendAt?: string) {
    // Checked here as well as on the buttons, because Enter and the dialog call this directly.
    if (!canSend || preview) return;
    if (!isEmail) {
      sending.mutate({ then });
      return;
    }
    // `finish` also takes in an address that is typed but not added. Its result is used in place
    // of `recipients.cc`, which comes from the last render and could lack that address. A falsy
    // result stops the sending, but an empty list is truthy, so an e-mail without copies goes out.
    // The mutation is handed over as a function, leaving it to `meanwhile` whether and when it
    // runs.
    const cc = copies.current?.finish();
    if (cc)
      meanwhile.unlessAnswered(() => sending.mutate({ then, sendAt, recipients: { to: recipients.to, cc } }));
  }
  function sendTranslated() {
    const cc = copies.current?.finish();
    if (!canSend || !preview || !cc) return;
    // Sends the very text shown in the preview, next to the recipients. A translation goes at once
    // and as 'waiting'; this path has no later time and no 'done'.
    const sent = { translated: preview.text, recipients: { to: recipients.to, cc } };
    meanwhile.unlessAnswered(() => sending.mutate({ then: 'waiting', ...sent }));
  }
  // Two tests stand in a row: the key must count as a send key, and in an e-mail Ctrl or Cmd must
  // be held too. So where Enter sends, it sends a chat message but passes through to the box in an
  // e-mail.
  function onKeyDown(event: KeyboardEvent) {
    // In an e-mail, Enter alone always makes a new line.
    if (!isSendKey(event) || (isEmail && !event.ctrlKey && !event.metaKey)) return;
    // Comes before `send`, so a send key adds no line break even when nothing can be sent.
    event.preventDefault();
    send('waiting');
  }
  function putIn(reply: string) {
    if (!box.current) return;
    // Adds to what is there and never replaces words: "Hi Ann," and "Thanks" become "Hi Ann,", an
    // empty line and "Thanks", with the cursor at 15, the end (7 + 2 + 6). A box with nothing but
    // spaces counts as empty and takes the reply alone.
    editBox(box.current, (written) => {
      const whole = written.trim() === '' ? reply : `${written.trimEnd()}\n\n${reply}`;
      return { text: whole, start: whole.length, end: whole.length };
    });
  }
  const placeholder =
    enterSends && isAtDesk
      ? translate('Write a message. Enter sends, Shift + Enter for a new line.')
      : translate('Write a message');
  // The question and the dialog stand beside the form, not in it, so a submit inside them cannot
  // bubble to `onSubmit` and send at once. Typing also sets `isOpen`, because a chat form may be
  // shown without it; from the first letter on, a draft that arrives no longer closes the box.
  return (
    <>
      <form
        {...fullBox}
        {...(!product && records.onForm)}
        aria-label={replyTitle(ticket, recipients.to)}
        className={classes(style.reply, records.isOver && style.over)}
        noValidate
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load the page anew.
          event.preventDefault();
          send('waiting');
        }}
      >
        <header>
          <ReplyTitle ticket={ticket} to={recipients.to} />
          <FullScreenButton isFull={isFull} onClick={toggle} />
        </header>
        {isEmail && (
          <ReplyCopies
            {...{ ticket, recipients, copies }}
            onChange={(chosen) => chooseRecipients(store, ticket, chosen)}
          />
        )}
        {!isChoosingTime && <ErrorNotice error={sending.error} />}
        <ErrorNotice error={inLanguage.translating.error} />
        <AddToVoiceChip box={box} />
        <ReplyText
          {...{ box, takesFocus }}
          label={isEmail ? translate('Your email') : translate('Your reply')}
          hint={replyHint(ticket, recipients.to, signature)}
          rows={isFull ? 18 : isEmail ? 6 : 2}
          placeholder={isEmail ? undefined : placeholder}
          onChange={(text) => changeReply(store, { text, isOpen: true })}
          onKeyDown={onKeyDown}
          onPaste={product ? undefined : pasteFilesHandler(uploads.add)}
        />
        {/* Below the words: they stay where they are when the first letter takes it away. */}
        {!hasText && (quick.set || quick.offer) && (
          <div className={style.quick}>
            <QuickReplyStrip replies={quick} onText={putIn} />
          </div>
        )}
        <div className={style.files}>
          <FixVoiceWordPanel heard={heard} text={written} />
        </div>
        {preview && <TranslationPreview preview={preview} />}
        {!product && (
          <div className={style.files}>
            {records.fetching.map((title) => (
              <FetchingChip key={title} title={title} />
            ))}
            <UploadTray
              uploads={uploads}
              email={isEmail ? { limitBytes } : undefined}
              naming={() => ({
                where: liveChat ? 'chat' : 'email',
                subject: ticket.subject,
                place: ticket.mailbox?.name,
                text: store.get().text,
              })}
            />
          </div>
        )}
        <footer>
          {!product && <AttachButton {...{ uploads, box }} size="sm" />}
          <DictateButton text={written} where="end" heard={heard} polishAs="email" />
          <PolishButton text={written} as="email" />
          <SavedRepliesMenu onPick={putIn} />
          {isEmail && (
            <>
              <Button variant="ghost" size="sm" onClick={() => changeReply(store, { isOpen: false })}>
                {translate('Cancel')}
              </Button>
              <Button
                {...keepFocusProps}
                variant="ghost"
                size="sm"
                disabled={!hasText || sending.isPending || isBesideDraft}
                title={isBesideDraft ? translate('This ticket has a draft already.') : undefined}
                busy={saving.isPending}
                onClick={() => {
                  // Told before the saving starts, so the parent already knows of it when the
                  // draft's card appears and can give that card the focus.
                  onSaveDraft();
                  saving.mutate();
                }}
              >
                {translate('Save draft')}
              </Button>
            </>
          )}
          {preview ? (
            <PreviewButtons
              {...{ box, canSend }}
              isSending={sending.isPending}
              onBack={inLanguage.drop}
              onSend={sendTranslated}
            />
          ) : (
            <SendButtons
              {...{ isEmail, canSend, inLanguage }}
              sending={sending.isPending ? sending.variables : undefined}
              onSendDone={() => send('done')}
              onLater={() => setChoosingTime(true)}
            />
          )}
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
        onChoose={(sendAt) => send(marksDone ? 'done' : 'waiting', sendAt)}
      >
        <label htmlFor={whenDone} className={controls.choice}>
          <input
            id={whenDone}
            type="checkbox"
            checked={marksDone}
            onChange={({ target }) => setMarksDone(target.checked)}
          />
          <span>{translate('Mark the ticket done when it goes')}</span>
        </label>
      </SendLaterDialog>
    </>
  );
}
