/*
 * Shows a running chat: the greeting, the messages so far, those still underway, ready-made
 * answers, and the box to write in. What it shows comes from the chat's store, and what the
 * visitor does goes out through the actions that come with it. Only the note about unsuitable
 * files and what is needed for focus and scrolling are held here.
 */
import { Paperclip } from 'lucide-react';
import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import type { PersonChatMessage } from '#shared/records/live-chat.ts';
import { LIVE_CHAT_LIMITS, VISITOR_FILE_MAX_BYTES } from '#shared/vocabulary/live-chat.ts';
import { keepFocusProps } from '#web/foundation/compose/keep-focus.ts';
import { useStore } from '#web/foundation/store.ts';
import { translate } from '#web/foundation/words.ts';
import { ChatBox } from '../public/chat-box.tsx';
import { ChatBubble, ChatLog } from '../public/chat-log.tsx';
import { ChatFile } from './chat-file.tsx';
import { Greeting } from './greeting.tsx';
import type { Unsent, VisitorChatActions } from './visitor-chat.ts';
import style from './visitor-page.module.css';

/**
 * Asks only for the actions used here, so that the preview can pass a sample chat of its own.
 */
type ChatScreenProps = {
  chat: Pick<VisitorChatActions, 'store' | 'write' | 'say' | 'sendFiles' | 'takeBack' | 'chatToken'>;
};

export function ChatScreen({ chat }: ChatScreenProps) {
  const { page, messages, unsent, text } = useStore(chat.store);
  const [note, setNote] = useState('');
  const chooser = useRef<HTMLInputElement>(null);
  const box = useRef<HTMLTextAreaElement>(null);
  const log = useRef<HTMLDivElement>(null);
  // Whoever reads further up stays there, unless they wrote something.
  const isAtEnd = useRef(true);
  // Runs before the browser paints, so the log does not flash at its old place first. It depends
  // on the two counts alone: a message that changes without a new one arriving moves nothing. With
  // no messages at all, the greeting stays in view from its top.
  useLayoutEffect(() => {
    const { current } = log;
    if (!current || messages.length + unsent.length === 0) return;
    if (isAtEnd.current || unsent.length > 0) current.scrollTop = current.scrollHeight;
  }, [messages.length, unsent.length]);
  // On a phone, its keyboard covers what the team wrote; it stays for whoever has just typed the first words.
  const isTyping = useRef(unsent.length > 0);
  // Runs once, when the screen appears. Devices that can hover get the focus at once; the others
  // only if a message was already underway. `preventScroll` keeps the page from jumping to the
  // box.
  useLayoutEffect(() => {
    if (isTyping.current || matchMedia('(hover: hover)').matches) box.current?.focus({ preventScroll: true });
  }, []);
  const send = (words: string) => {
    setNote('');
    chat.say(words);
  };
  // Serves both the chooser and pasting. Of three files with one too large, two are sent and the
  // note tells why the third was not; when all fit, an earlier note goes away.
  const sendFiles = (files: readonly File[]) => {
    const fitting = files.filter(isSendable);
    setNote(
      fitting.length < files.length ? translate('Pictures and PDFs up to 10 MB can be sent here.') : '',
    );
    if (fitting.length > 0) chat.sendFiles(fitting);
  };
  // Only the last message can offer answers, and none are offered while something of the visitor's
  // is underway, so that they do not stand below a reply already given.
  const choices = unsent.length === 0 ? (messages[messages.length - 1]?.choices ?? []) : [];
  const name = page?.name ?? '';
  return (
    <>
      <ChatLog
        ref={log}
        aria-label={translate('Messages')}
        onScroll={({ currentTarget: { scrollHeight, scrollTop, clientHeight } }) => {
          // Less than 40px from the end still counts as the end. With a height of 1000, 400 of it
          // visible and scrolled to 570, 30 are left, so the next message scrolls into view; at
          // 500, 100 are left and the log stays put.
          isAtEnd.current = scrollHeight - scrollTop - clientHeight < 40;
        }}
      >
        {page && <Greeting page={page} />}
        {messages.map((message, place) => (
          <Message
            key={message.id}
            message={message}
            who={writerOf(message, messages[place - 1], name)}
            chatToken={chat.chatToken}
          />
        ))}
        {unsent.map((one) => (
          <Underway
            key={one.clientKey}
            unsent={one}
            onTakeBack={() => {
              // The button that was pressed belongs to the message taken back, so the focus moves
              // on to the box, where the visitor can go on writing.
              chat.takeBack(one.clientKey);
              box.current?.focus();
            }}
          />
        ))}
        {choices.length > 0 && (
          <div className={style.chips}>
            {choices.map((choice) => (
              <button key={choice} type="button" dir="auto" {...keepFocusProps} onClick={() => send(choice)}>
                {choice}
              </button>
            ))}
          </div>
        )}
      </ChatLog>
      <div className={style.dock}>
        {note && (
          <p role="alert" className={style.error}>
            {note}
          </p>
        )}
        <ChatBox
          ref={box}
          label={translate('Your message to {name}', { name })}
          placeholder={translate('Write a message|visitor')}
          most={LIVE_CHAT_LIMITS.visitorMessage}
          value={text}
          onChange={chat.write}
          onSend={() => send(text)}
          onPaste={sendFiles}
          tools={
            <button
              type="button"
              title={translate('Send a picture or PDF')}
              aria-label={translate('Send a picture or PDF')}
              className={style.tool}
              onClick={() => chooser.current?.click()}
            >
              <Paperclip />
            </button>
          }
        />
        <input
          ref={chooser}
          type="file"
          hidden
          multiple
          accept="image/*,application/pdf"
          aria-label={translate('Pictures and PDFs')}
          onChange={({ currentTarget }) => {
            // The list is copied before the value is cleared, because clearing it empties the
            // input's selection.
            sendFiles(Array.from(currentTarget.files ?? []));
            // So that the same file can be chosen again.
            currentTarget.value = '';
          }}
        />
      </div>
    </>
  );
}

/** The server looks more closely. */
const isSendable = ({ type, size }: File): boolean =>
  size <= VISITOR_FILE_MAX_BYTES && /^image\/|^application\/pdf$/.test(type);

/** Told once for all that somebody writes in a row. */
function writerOf(
  { from, name }: PersonChatMessage,
  before: PersonChatMessage | undefined,
  team: string,
): ReactNode {
  // Both the kind of writer and the name have to match for a message to go without its writer.
  // Alex, Alex, Sam gives Alex, nothing, Sam; after a visitor's message in between, Alex is named
  // again.
  if (from === 'visitor' || (before?.from === from && before.name === name)) return null;
  if (from === 'assistant') return translate('{name} · AI', { name: 'Halvo Qimo' });
  // A message without a name of its own goes under the team's.
  return <span dir="auto">{name ?? team}</span>;
}

type MessageProps = { message: PersonChatMessage; who: ReactNode; chatToken: () => string };

function Message({ message: { from, text, files }, who, chatToken }: MessageProps) {
  return (
    <ChatBubble own={from === 'visitor'} who={who}>
      {text && <LinkedText text={text} />}
      {files.length > 0 && (
        <div className={style.files}>
          {files.map((file) => (
            <ChatFile key={file.id} file={file} chatToken={chatToken} />
          ))}
        </div>
      )}
    </ChatBubble>
  );
}

/**
 * A message that has not arrived yet is in one of three states: on its way, failed but being tried
 * again, or refused. Only a refused one shows its problem in full and can be taken back, a file to
 * be removed and a text to be edited.
 */
function Underway({
  unsent: { text, file, problem, isRefused },
  onTakeBack,
}: {
  unsent: Unsent;
  onTakeBack: () => void;
}) {
  const state = problem ? translate('Not sent yet. Trying again…') : translate('Sending…');
  return (
    <ChatBubble
      own
      note={
        isRefused ? (
          <span role="alert">
            {problem}{' '}
            <button type="button" className={style.again} onClick={onTakeBack}>
              {file ? translate('Remove') : translate('Edit')}
            </button>
          </span>
        ) : (
          state
        )
      }
    >
      <p className={style.text}>{file ? file.name : text}</p>
    </ChatBubble>
  );
}

/** Up to the mark that ends a sentence. Browsers of visitors may be older than the app's, so the expression is a plain one. */
const LINK = /(https?:\/\/[^\s<>"']*[^\s<>"'.,;:!?)\]}])/i;

/**
 * Splitting by an expression with one group keeps what the group found. The list starts with plain
 * text, which is empty when the message begins with a link, so links stand at 1, 3, 5. Only http
 * and https addresses match, so no other scheme ends up in `href`.
 */
function LinkedText({ text }: { text: string }) {
  return (
    <p className={style.text}>
      {text.split(LINK).map((part, place) =>
        // What the expression found stands at every second place.
        place % 2 === 0 ? (
          part
        ) : (
          // oxlint-disable-next-line react/no-array-index-key -- the text of a message does not change
          <a key={place} href={part} target="_blank" rel="noopener noreferrer">
            {part}
          </a>
        ),
      )}
    </p>
  );
}
