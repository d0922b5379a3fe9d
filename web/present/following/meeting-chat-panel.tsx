import { X } from 'lucide-react';
import { type SubmitEvent, useEffect, useRef, useState } from 'react';
import { useStore, useStorePart } from '#web/foundation/store.ts';
import { Button, IconButton } from '#web/foundation/ui/button.tsx';
import { TextField } from '#web/foundation/ui/fields.tsx';
import { translate } from '#web/foundation/words.ts';
import { cleanChatText, MOST_CHAT_TEXT } from '../live/meeting-chat.ts';
import type { Follower } from './follower.ts';
import style from './meeting-chat-panel.module.css';

/** What everybody in the room writes to each other. Words that are not sent yet stay while it is closed. */
export function MeetingChatPanel({ follower, isHidden }: { follower: Follower; isHidden: boolean }) {
  const isOpen = useStorePart(follower.following, ({ room, chatIsOpen }) => room !== null && chatIsOpen);
  const [words, setWords] = useState('');
  if (!isOpen || isHidden) return null;
  const send = (event: SubmitEvent) => {
    event.preventDefault();
    if (follower.sendChat(words)) setWords('');
  };
  return (
    <section aria-label={translate('Meeting chat')} className={style.panel}>
      <header>
        <h2>{translate('Meeting chat')}</h2>
        <IconButton
          label={translate('Close chat')}
          title={translate('Close')}
          icon={<X />}
          onClick={() => follower.openChat(false)}
        />
      </header>
      <Lines follower={follower} />
      <form noValidate onSubmit={send}>
        <TextField
          label={translate('Say something')}
          placeholder={translate('Say something')}
          maxLength={MOST_CHAT_TEXT}
          autoComplete="off"
          value={words}
          onChange={({ target }) => setWords(target.value)}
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
    </section>
  );
}

function Lines({ follower }: { follower: Follower }) {
  const { lines } = useStore(follower.chat);
  const list = useRef<HTMLUListElement>(null);
  useEffect(() => {
    list.current?.scrollTo({ top: list.current.scrollHeight });
    // oxlint-disable-next-line react/exhaustive-effect-dependencies -- each new line comes into view
  }, [lines]);
  return (
    <ul ref={list} aria-live="polite">
      {lines.map(({ from, id, name, text }) => (
        <li key={`${from} ${id}`}>
          <b dir="auto">{name || translate('Guest')}</b>
          <p dir="auto">{text}</p>
        </li>
      ))}
    </ul>
  );
}
