/*
 * Shows the chat of the room and a form for writing to it. The component keeps neither the lines
 * nor the draft: both come in as props, typing goes out through onWords, and submitting calls
 * onSend without any text, so the parent sends the draft it holds.
 */
import { type SubmitEvent, useEffect, useRef } from 'react';
import { Button } from '#web/foundation/ui/button.tsx';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { translate } from '#web/foundation/words.ts';
import type { MeetingChatLine } from './live-room.ts';
import { cleanChatText, MOST_CHAT_TEXT } from './meeting-chat.ts';
import style from './meeting-talk.module.css';

type MeetingTalkProps = {
  lines: readonly MeetingChatLine[];
  words: string;
  onWords: (words: string) => void;
  onSend: () => void;
};

/** What everybody in the room writes to each other, and the box for one's own words. */
export function MeetingTalk({ lines, words, onWords, onSend }: MeetingTalkProps) {
  const list = useRef<HTMLUListElement>(null);
  // Runs after the first render and whenever lines is another array. One that is kept as it was,
  // as addChatLine does for a known line, moves nothing.
  useEffect(() => {
    list.current?.scrollTo({ top: list.current.scrollHeight });
    // oxlint-disable-next-line react/exhaustive-effect-dependencies -- each new line comes into view
  }, [lines]);
  // Without preventDefault the browser would submit the form itself and load a page. Enter in the
  // field comes here too, but not while the button is disabled.
  const send = (event: SubmitEvent) => {
    event.preventDefault();
    onSend();
  };
  return (
    <>
      <ul ref={list} aria-live="polite" className={style.lines}>
        {lines.map(({ from, id, name, text }) => (
          <li key={`${from} ${id}`}>
            <b dir="auto">{name || translate('Guest')}</b>
            <p dir="auto">{text}</p>
          </li>
        ))}
      </ul>
      <form noValidate className={style.form} onSubmit={send}>
        <TextField
          label={translate('Say something')}
          placeholder={translate('Say something')}
          maxLength={MOST_CHAT_TEXT}
          autoComplete="off"
          value={words}
          onChange={({ target }) => onWords(target.value)}
        />
        <Button
          type="submit"
          disabled={cleanChatText(words) === ''}
          // The text keeps the focus, and phones their keyboard.
          onPointerDown={(event) => event.preventDefault()}
        >
          {translate('Send')}
        </Button>
      </form>
    </>
  );
}
