/*
 * A plain message box that keeps its text in local state and hands it, trimmed, to the sender on
 * Enter.
 */
import { type ReactNode, useId, useState } from 'react';
import type { Conversation } from '#shared/records/chat.ts';
import type { MessageSender } from '../data/use-message-sender.ts';
import style from './conversation.module.css';

type ChatComposerProps = {
  conversation: Conversation;
  sender: MessageSender;
  placeholder: string;
  audience: ReactNode;
  autoFocus?: boolean;
};

export function ChatComposer({ sender, placeholder, audience, autoFocus }: ChatComposerProps) {
  const [text, setText] = useState('');
  // Ties the box to the audience line below it, which thereby serves as its accessible name.
  const audienceId = useId();
  return (
    <div className={style.composer}>
      <textarea
        rows={1}
        ref={(box) => {
          // React passes null when the box goes away, which the optional call lets through.
          if (autoFocus) box?.focus();
        }}
        placeholder={placeholder}
        aria-labelledby={audienceId}
        value={text}
        onChange={({ target }) => setText(target.value)}
        onKeyDown={(event) => {
          // Shift with Enter keeps the browser's own new line. So does Enter on blank text, since
          // preventDefault comes after this check.
          if (event.key !== 'Enter' || event.shiftKey || !text.trim()) return;
          event.preventDefault();
          void sender.send({ text: text.trim() });
          setText('');
        }}
      />
      <p id={audienceId}>{audience}</p>
    </div>
  );
}
