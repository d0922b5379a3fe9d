/*
 * Lets a person write, attach, dictate, schedule and send a chat message in a conversation or one
 * of its threads. The draft lives in a store chosen by writer, conversation and thread; typing,
 * dictation, shared records and files all write into it, and the sending hook gets that same
 * store. Keys, the form's submit and typed commands meet in `sendOrRun`, which decides between
 * running a command and sending. Flags worked out from the draft and the uploads decide what may
 * be sent, what may be scheduled and whether the box can fold.
 */
import {
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
  useEffect,
  useId,
  useRef,
  useState,
} from 'react';
import type { ChatMessage, Conversation } from '#shared/records/chat.ts';
import type { FileInfo } from '#shared/records/files.ts';
import { MESSAGE_TEXT_LIMIT } from '#shared/vocabulary/chat.ts';
import { QuickReplyStrip } from '#web/ai/public/quick-reply-strip.tsx';
import { useSharedRecords } from '#web/crm/public/use-shared-records.ts';
import { useKeptFiles } from '#web/files/public/kept-files.ts';
import { useComposerTarget } from '#web/files/public/sending/composer-target.tsx';
import { useDropArea } from '#web/files/public/sending/drop-area.ts';
import { asTempLink } from '#web/files/public/sending/large-files.ts';
import { pasteFilesHandler } from '#web/files/public/sending/paste-files.ts';
import { UploadTray } from '#web/files/public/sending/upload-tray.tsx';
import compose from '#web/foundation/compose/compose-box.module.css';
import { editBox } from '#web/foundation/compose/edit-box.ts';
import { FormatBar, formatByKey } from '#web/foundation/compose/format-bar.tsx';
import { FullScreenButton, useFullScreen } from '#web/foundation/compose/full-screen.tsx';
import { byName } from '#web/foundation/compose/mentions.ts';
import { isSendKey } from '#web/foundation/compose/send-key.ts';
import { SendLaterDialog } from '#web/foundation/compose/send-later-dialog.tsx';
import { useSmallTouchScreen } from '#web/foundation/compose/small-touch-screen.ts';
import { useTakesTyping } from '#web/foundation/compose/takes-typing.ts';
import { useMentions } from '#web/foundation/compose/use-mentions.tsx';
import { useShownText } from '#web/foundation/compose/use-shown-text.ts';
import { useVoiceNotes } from '#web/foundation/compose/use-voice-notes.tsx';
import { useAskBeforeLeaving } from '#web/foundation/device/ask-before-leaving.ts';
import { AddToVoiceChip } from '#web/foundation/dictation/add-to-voice-chip.tsx';
import { FixVoiceWordPanel } from '#web/foundation/dictation/fix-voice-word-panel.tsx';
import { useHeardText, type WrittenText, withSpoken } from '#web/foundation/dictation/written-text.ts';
import { useTypingSender } from '#web/foundation/live/typing.ts';
import { classes } from '#web/foundation/look/classes.ts';
import look from '#web/foundation/look/text.module.css';
import { useIsGuest, useMe } from '#web/foundation/me.tsx';
import { useStorePart } from '#web/foundation/store.ts';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import type { MessageSender } from '../data/use-message-sender.ts';
import { registerGifShare } from '../gifs/gif-service.ts';
import { useGifService } from '../gifs/queries.ts';
import { setReaction } from '../reactions/own-reactions.ts';
import { useReplyContext } from '../rows/reply-context.tsx';
import { goToMessages } from '../rows/row-keys.ts';
import { ScheduledStrip } from '../scheduled/scheduled-strip.tsx';
import style from './chat-composer.module.css';
import { useCommands } from './commands/use-commands.tsx';
import { ComposerTools } from './composer-tools.tsx';
import { CrmTray } from './crm-tray.tsx';
import { useQuickAnswers } from './quick-answers.ts';
import { ReadOnlyLine } from './read-only-line.tsx';
import { ReplyingBar } from './replying-bar.tsx';
import { SendButtons, whyNotLater } from './send-buttons.tsx';
import { TypingLine } from './typing-line.tsx';
import { hasRecord, placeKey, writeText } from './unsent-message.ts';
import { useDraft } from './use-draft.ts';
import { useSending } from './use-sending.ts';
import { useTags } from './use-tags.tsx';
import { WritingHint } from './writing-hint.tsx';

type ChatComposerProps = {
  conversation: Conversation;
  /** Of the conversation, or of the thread that is written in. */
  sender: MessageSender;
  /**
   * Also names the whole form for screen readers, so it should make sense apart from the empty
   * box.
   */
  placeholder: string;
  /** Who will read it. */
  audience: ReactNode;
  autoFocus?: boolean;
  /** Only the line for the text shows, as long as there is nothing in it. */
  isFolded?: boolean;
  /** The text has got the focus. */
  onWriting?: () => void;
  /** Stands above the box while it fills the window. */
  expandedHeader?: ReactNode;
  /** The message that quick replies answer: see `lastAnswerableMessage`. */
  answering?: ChatMessage | undefined;
};

/** Where people write to each other. What they have typed stays theirs until it is sent, wherever they go meanwhile. */
export function ChatComposer(props: ChatComposerProps) {
  const { conversation, sender } = props;
  // This check sits outside `Composer` so that its many hooks run on every render of it, and
  // someone who may not post sets up no draft, uploads or listeners.
  if (!conversation.can.post) return <ReadOnlyLine conversation={conversation} parentId={sender.parentId} />;
  // Another conversation or thread gives another key, so React mounts a new composer and state
  // such as an open time dialog does not carry over.
  return <Composer key={`${conversation.id} ${sender.parentId}`} {...props} />;
}

function Composer({
  conversation,
  sender,
  placeholder,
  audience,
  autoFocus = false,
  isFolded = false,
  onWriting,
  expandedHeader,
  answering,
}: ChatComposerProps) {
  const { id: conversationId } = conversation;
  // Null means the conversation itself; an id means the thread under that message.
  const { parentId } = sender;
  const writerId = useMe().me.membership?.id ?? '';
  // Draft, kept files and sending all use this same place. If one of them used another, files or
  // text could end up with the wrong message.
  const place = { writerId, conversationId, parentId };
  const store = useDraft(place);
  // Picks out whether there is text, not the text itself; spaces and line breaks alone count as
  // nothing.
  const hasText = useStorePart(store, ({ text }) => text.trim() !== '');
  const urgent = useStorePart(store, ({ urgent }) => urgent);
  const hasCard = useStorePart(store, hasRecord);
  // Replaces the files and keeps the rest of the draft, since it starts from the store's current
  // value.
  const putFiles = (files: readonly FileInfo[]) => store.set((old) => ({ ...old, files }));
  const uploads = useKeptFiles(store, placeKey(place), putFiles, asTempLink);
  // The device keeps the words, and what the server has.
  useAskBeforeLeaving(uploads.count > uploads.ready.length);
  const id = useId();
  const box = useRef<HTMLTextAreaElement>(null);
  // What the dictation parts need to reach this text: the field, the store and a way to add words
  // that come late.
  const written: WrittenText = {
    box,
    store,
    place: store,
    // Reads the text at the moment the words arrive, so what was typed in the meantime is kept.
    addLate: (spoken) => writeText(store, withSpoken(store.get().text, spoken)),
  };
  // Shared by the tools, which get it together with `written`, and the panel for correcting a word
  // below the box.
  const heard = useHeardText();
  // A finished voice note joins the uploads like any other file, so the same checks on sending
  // hold for it.
  const voice = useVoiceNotes(box, { place: store, onNote: (note) => uploads.add([note]) });
  // Marks the area for dropping files, and later tells whether the focus was inside the box when a
  // message went out.
  const frame = useRef<HTMLDivElement>(null);
  const { isFull, toggle, box: fullBox } = useFullScreen<HTMLFormElement>();
  const [showsFormats, setShowsFormats] = useState(false);
  const [isChoosingTime, setChoosingTime] = useState(false);
  const isGuest = useIsGuest();
  // The hook stands first on purpose: behind `!isGuest` it would be skipped for guests, and React
  // needs the same hooks on each render.
  const hasClock = !useSmallTouchScreen() && !isGuest;
  // Its `people` feed both mentions and commands, `pick` hears who was chosen, and `known` goes on
  // to sending, so the tags must be set up before those three.
  const tags = useTags(box, store, conversation);
  const mentions = useMentions(box, tags.people, {
    label: translate('Mention someone'),
    search: byName,
    onPick: tags.pick,
  });
  // `sendOrRun` is declared further down and works here because function declarations are hoisted.
  // As a `const` arrow it would throw at this point. It reads `commands` and `canSend` only when
  // called, after both have been set.
  const commands = useCommands({ box, store, conversation, sender, people: tags.people, send: sendOrRun });
  const tellTyping = useTypingSender(conversationId, parentId ?? undefined);
  const reply = useReplyContext();
  const records = useSharedRecords({
    conversationId,
    takes: () => true,
    onShare: ({ card, cardToken, file }) => {
      // A draft holds one record card, so a newly shared one takes the place of the one before.
      store.set((old) => ({ ...old, crm: { card, token: cardToken } }));
      if (file) uploads.addReady(file);
    },
  });
  useDropArea(frame, dropLabel(conversation, parentId), uploads.add);
  useComposerTarget(uploads.add, () => box.current?.focus());
  useShownText(box, store);
  useFocus(box, autoFocus, reply?.target?.id);
  useTakesTyping(box);

  const quick = useQuickAnswers(answering, sender);
  const gifService = useGifService();
  const toast = useToast();
  // The callback tidies up around a message: it tells the quick answers what was sent, closes the
  // time dialog and leaves full screen. `toggle` is called only when the box is full, because
  // otherwise it would open it.
  const { send, scheduling } = useSending(place, sender, store, uploads, tags.known, (text) => {
    quick.sent(text);
    setChoosingTime(false);
    if (isFull) toggle();
    // Also when the Send button had it, which is off now.
    if (frame.current?.contains(document.activeElement)) box.current?.focus({ preventScroll: true });
  });
  function sendOrRun() {
    // Text alone is first offered to `runTyped`, and when that takes it as a command nothing is
    // sent. With a file or a card the command step is skipped and the message is sent with its
    // text as written.
    if (canSend && (uploads.count > 0 || hasCard || !commands.runTyped())) send();
  }
  // A record still being fetched holds back sending; otherwise the message could leave without it.
  const isFetching = records.fetching.length > 0;
  const hasAnything = hasText || uploads.count > 0 || hasCard;
  // Folding needs an empty draft: one typed word, an upload, a card or a record on its way opens
  // the box again, even while `isFolded` stays true.
  const isSmall = isFolded && !hasAnything && !isFetching;
  // A failed upload blocks sending until it is dealt with. Uploads still running do not block it
  // here.
  const canSend = hasAnything && !uploads.failed && !isFetching;
  // Scheduling asks for more than sending. Text with a card can go now, as `canSend` is true, but
  // not later, as `hasCard` makes this false.
  const canSchedule = canSend && !isGuest && !hasCard && whyNotLater(uploads) === undefined;

  function onKeyDown(event: KeyboardEvent<HTMLTextAreaElement>) {
    // An open suggestion gets the key first, then formatting. Once one of them has taken it, the
    // same key must not also send the message or clear the reply.
    if (commands.onKeyDown(event) || mentions.onKeyDown(event) || formatByKey(event)) return;
    // In full screen Escape is not used up here, so the reply stays and the key keeps its default
    // effect.
    if (event.key === 'Escape' && reply?.target && !isFull) reply.clear();
    else if (isSendKey(event)) sendOrRun();
    else if (isFull || !goToMessages(event)) return;
    // Reached when the key cleared the reply, counted as the send key or moved to the messages. A
    // send key with nothing to send ends here too, so it leaves no line break behind.
    event.preventDefault();
  }
  return (
    <>
      {!isGuest && <ScheduledStrip conversationId={conversationId} parentId={parentId} />}
      <form
        {...fullBox}
        {...records.onForm}
        aria-label={placeholder}
        data-at-foot=""
        className={classes(style.composer, isSmall && style.folded)}
        noValidate
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load a page.
          event.preventDefault();
          sendOrRun();
        }}
      >
        {isFull && expandedHeader && <div className={style.above}>{expandedHeader}</div>}
        <TypingLine conversationId={conversationId} parentId={parentId} />
        {commands.notes}
        {answering && !hasAnything && !isFetching && !isSmall && !voice.bar && (
          <QuickReplyStrip
            replies={quick}
            onText={(text) =>
              box.current && editBox(box.current, () => ({ text, start: text.length, end: text.length }))
            }
            onReaction={(emoji) =>
              void setReaction(answering, { reaction: null, emoji }, true).catch(() =>
                toast(translate('That did not work. Try again.'), 'error'),
              )
            }
            onGif={(gif) => {
              void sender.sendGif(gif);
              // The share is registered only when a GIF service is known; the GIF itself is sent
              // either way.
              if (gifService) registerGifShare(gifService, gif, '');
            }}
            onCard={(card, token) => store.set((old) => ({ ...old, crm: { card, token } }))}
          />
        )}
        <div ref={frame} className={classes(compose.box, style.box, records.isOver && style.over)}>
          <AddToVoiceChip box={box} />
          <ReplyingBar />
          {showsFormats && <FormatBar box={box} />}
          <div className={style.text}>
            <textarea
              ref={box}
              rows={1}
              maxLength={MESSAGE_TEXT_LIMIT}
              placeholder={placeholder}
              aria-labelledby={`${id}-audience`}
              // As one line it shows no hint.
              aria-describedby={isSmall ? undefined : `${id}-hint`}
              {...mentions.attributes}
              {...commands.attributes}
              onChange={({ target }) => {
                // The store is written on each change, as the other parts read the draft from
                // there and not from the field. The caret's place then goes to mentions and
                // commands, which work from where the person is typing.
                writeText(store, target.value);
                tellTyping(target.value);
                mentions.follow(target.selectionStart);
                commands.follow(target.selectionStart);
              }}
              onFocus={onWriting}
              onSelect={({ currentTarget }) => mentions.stay(currentTarget.selectionStart)}
              onBlur={() => {
                // Null stands for no caret, so neither keeps following a field that has lost the
                // focus.
                mentions.follow(null);
                commands.follow(null);
              }}
              onKeyDown={onKeyDown}
              onPaste={pasteFilesHandler(uploads.add)}
            />
            <span>
              <FullScreenButton isFull={isFull} onClick={toggle} />
            </span>
          </div>
          <CrmTray store={store} fetching={records.fetching} />
          <UploadTray
            uploads={uploads}
            naming={() => ({
              where: 'chat',
              ...(conversation.kind === 'channel' && { place: conversation.title }),
              text: store.get().text,
            })}
          />
          {voice.bar || (
            <ComposerTools
              {...{ written, heard, uploads }}
              voice={voice}
              onGif={sender.sendGif}
              formats={{ isOn: showsFormats, toggle: () => setShowsFormats(!showsFormats) }}
              urgent={{
                isOn: urgent,
                // Flips the value found in the store, not the one from the last render, so two
                // quick presses cancel out.
                toggle: () => store.set((old) => ({ ...old, urgent: !old.urgent })),
              }}
              sendingButtons={hasClock ? 2 : 1}
              sending={
                <SendButtons
                  {...{ uploads, canSend, canSchedule, hasClock }}
                  onLater={() => {
                    // Clears the error of an earlier attempt, so the dialog does not open with it.
                    scheduling.reset();
                    setChoosingTime(true);
                  }}
                />
              }
            />
          )}
        </div>
        <FixVoiceWordPanel heard={heard} text={written} />
        {voice.error}
        <footer className={style.foot}>
          <p id={`${id}-audience`}>{audience}</p>
          <WritingHint id={`${id}-hint`} />
        </footer>
        <p role="status" className={look.hidden}>
          {commands.status || mentions.status}
        </p>
        {mentions.list}
        {commands.list}
      </form>
      {tags.dialog}
      {commands.dialog}
      <SendLaterDialog
        open={isChoosingTime}
        busy={scheduling.isPending}
        error={scheduling.error}
        onClose={() => setChoosingTime(false)}
        onChoose={(sendAt) => scheduling.mutate(sendAt)}
      />
    </>
  );
}

/** The box takes the focus when it opens for that, and whenever somebody chooses a message to answer. */
function useFocus(box: RefObject<HTMLTextAreaElement | null>, atOnce: boolean, answeredId?: string): void {
  // Two effects, so that a change of the answered message does not run the opening focus again.
  // The opening one leaves the page where it is.
  useEffect(() => {
    if (atOnce) box.current?.focus({ preventScroll: true });
  }, [box, atOnce]);
  // Choosing another message changes the id and brings the focus back; clearing the reply gives
  // undefined and moves nothing. Here the browser may scroll the box into view.
  useEffect(() => {
    if (answeredId) box.current?.focus();
  }, [box, answeredId]);
}

/**
 * The kind is checked before the thread, so a ticket with a `parentId` still gets the wording
 * about the team discussion.
 */
function dropLabel({ kind }: Conversation, parentId: string | null): string {
  if (kind === 'ticket') return translate('Drop to attach to the team discussion');
  return parentId
    ? translate('Drop to attach to your reply in the thread')
    : translate('Drop to attach to your message');
}
