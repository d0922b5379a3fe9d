import { type KeyboardEvent, type ReactNode, useEffect, useId, useRef, useState } from 'react';
import type { Conversation } from '#shared/records/chat.ts';
import { MESSAGE_TEXT_LIMIT } from '#shared/vocabulary/chat.ts';
import { makeQuote } from '#shared/vocabulary/chat-messages.ts';
import { useComposerTarget } from '#web/files/public/composer-target.tsx';
import { useDropArea } from '#web/files/public/drop-area.ts';
import { asTempLink, inPieces } from '#web/files/public/large-files.ts';
import { pasteFilesHandler } from '#web/files/public/paste-files.ts';
import { UploadTray } from '#web/files/public/upload-tray.tsx';
import { useUploads } from '#web/files/public/uploads.ts';
import compose from '#web/foundation/compose/compose-box.module.css';
import { FormatBar, formatByKey } from '#web/foundation/compose/format-bar.tsx';
import { FullScreenButton, useFullScreen } from '#web/foundation/compose/full-screen.tsx';
import { byName } from '#web/foundation/compose/mentions.ts';
import { isSendKey } from '#web/foundation/compose/send-key.ts';
import { useMentions } from '#web/foundation/compose/use-mentions.tsx';
import { useTypingSender } from '#web/foundation/live/typing.ts';
import { classes } from '#web/foundation/look/classes.ts';
import look from '#web/foundation/look/text.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { usePeople } from '#web/foundation/queries.ts';
import { useStore } from '#web/foundation/store.ts';
import { translate } from '#web/foundation/words.ts';
import type { MessageSender } from '../data/use-message-sender.ts';
import { useReplyContext } from '../list/reply-context.tsx';
import style from './chat-composer.module.css';
import { ComposerTools } from './composer-tools.tsx';
import { ReadOnlyLine } from './read-only-line.tsx';
import { ReplyingBar } from './replying-bar.tsx';
import { TypingLine } from './typing-line.tsx';
import { mentionsOf, placeKey, tagPerson, takeMessage, writeText } from './unsent-message.ts';
import { useDraft } from './use-draft.ts';
import { WritingHint } from './writing-hint.tsx';

type ChatComposerProps = {
  conversation: Conversation;
  /** Of the conversation, or of the thread that is written in. */
  sender: MessageSender;
  placeholder: string;
  /** Who will read it. */
  audience: ReactNode;
  autoFocus?: boolean;
  /** Stands above the box while it fills the window. */
  expandedHeader?: ReactNode;
};

/** Where people write to each other. What they have typed stays theirs until it is sent, wherever they go meanwhile. */
export function ChatComposer(props: ChatComposerProps) {
  const { conversation, sender } = props;
  if (!conversation.can.post) return <ReadOnlyLine conversation={conversation} />;
  return <Composer key={`${conversation.id} ${sender.parentId}`} {...props} />;
}

function Composer({
  conversation,
  sender,
  placeholder,
  audience,
  autoFocus = false,
  expandedHeader,
}: ChatComposerProps) {
  const { id: conversationId } = conversation;
  const { parentId } = sender;
  const writerId = useMe().me.membership?.id ?? '';
  const place = { writerId, conversationId, parentId };
  const store = useDraft(place);
  const message = useStore(store);
  const uploads = useUploads({ keptAs: placeKey(place), arriving: inPieces, links: asTempLink });
  const reply = useReplyContext();
  const { data: people = [] } = usePeople();
  const tellTyping = useTypingSender(conversationId, parentId ?? undefined);

  const id = useId();
  const box = useRef<HTMLTextAreaElement>(null);
  const [form, setForm] = useState<HTMLElement | null>(null);
  const { isFull, toggle, box: fullBox } = useFullScreen<HTMLFormElement>();
  const [showsFormats, setShowsFormats] = useState(false);
  const others = people.filter(({ membershipId }) => membershipId !== writerId);
  const mentions = useMentions(box, message.text, others, {
    label: translate('Mention someone'),
    search: byName,
    onPick: (person) => tagPerson(store, person),
  });

  useDropArea(form, dropLabel(conversation, parentId), uploads.add);
  useComposerTarget(uploads.add, () => box.current?.focus());
  useEffect(() => {
    if (autoFocus) box.current?.focus({ preventScroll: true });
  }, [autoFocus]);
  const answered = reply?.target?.id;
  useEffect(() => {
    if (answered) box.current?.focus();
  }, [answered]);

  const canSend = (message.text.trim() !== '' || uploads.count > 0) && !uploads.failed;

  function send() {
    if (!canSend) return;
    const { text, urgent, draftKey } = message;
    const [batch, ...more] = uploads.handOffBatches();
    void sender.send(
      {
        text: text.trim(),
        mentions: mentionsOf(message),
        urgent,
        ...(draftKey && { draftKey }),
        ...(reply?.target && { quote: makeQuote(reply.target) }),
        ...(batch && { batch }),
      },
      ...more.map((next) => ({ text: '', batch: next })),
    );
    takeMessage(store);
    reply?.clear();
    if (isFull) toggle();
    // Also when the Send button had it, which is off now.
    if (form?.contains(document.activeElement)) box.current?.focus({ preventScroll: true });
  }

  function onKeyDown(event: KeyboardEvent<HTMLTextAreaElement>) {
    if (mentions.onKeyDown(event) || formatByKey(event)) return;
    if (event.key === 'Escape' && reply?.target && !isFull) reply.clear();
    else if (isSendKey(event)) send();
    else return;
    event.preventDefault();
  }

  return (
    <form
      {...fullBox}
      aria-label={placeholder}
      className={style.composer}
      noValidate
      onSubmit={(event) => {
        event.preventDefault();
        send();
      }}
    >
      {isFull && expandedHeader}
      <TypingLine conversationId={conversationId} parentId={parentId} />
      <div ref={setForm} className={classes(compose.box, style.box)}>
        <ReplyingBar />
        {showsFormats && <FormatBar box={box} />}
        <textarea
          ref={box}
          rows={1}
          maxLength={MESSAGE_TEXT_LIMIT}
          placeholder={placeholder}
          aria-labelledby={`${id}-audience`}
          aria-describedby={`${id}-hint`}
          {...mentions.attributes}
          value={message.text}
          onChange={({ target }) => {
            writeText(store, target.value);
            tellTyping(target.value);
            mentions.follow(target.selectionStart);
          }}
          onSelect={({ currentTarget }) => mentions.stay(currentTarget.selectionStart)}
          onBlur={() => mentions.follow(null)}
          onKeyDown={onKeyDown}
          onPaste={pasteFilesHandler(uploads.add)}
        />
        <span className={style.full}>
          <FullScreenButton isFull={isFull} onClick={toggle} />
        </span>
        <UploadTray uploads={uploads} />
        <ComposerTools
          {...{ box, store, uploads, canSend, showsFormats }}
          onFormats={() => setShowsFormats(!showsFormats)}
        />
      </div>
      <footer className={style.foot}>
        <p id={`${id}-audience`}>{audience}</p>
        <WritingHint id={`${id}-hint`} />
      </footer>
      <p role="status" className={look.hidden}>
        {mentions.status}
      </p>
      {mentions.list}
    </form>
  );
}

function dropLabel({ kind }: Conversation, parentId: string | null): string {
  if (kind === 'ticket') return translate('Drop to attach to the team discussion');
  return parentId
    ? translate('Drop to attach to your reply in the thread')
    : translate('Drop to attach to your message');
}
