/*
 * Writes the opening bubbles of a chat, for the start screen and the running chat alike.
 */
import type { VisitorPage } from '#shared/records/live-chat.ts';
import { ChatBubble } from '../public/chat-log.tsx';
import { firstWordsOf } from '../public/standard-words.ts';
import style from './visitor-page.module.css';

type GreetingProps = { page: Pick<VisitorPage, 'name' | 'greeting' | 'awayText' | 'open'> };

/** The team's first words, and when nobody is there, what that means. */
export function Greeting({ page }: GreetingProps) {
  // Both texts are asked for at once, but the second is drawn only while `open` is false. Its
  // bubble names no writer, as it follows the first from the same one.
  const { greeting, awayText } = firstWordsOf(page);
  return (
    <>
      <ChatBubble who={<span dir="auto">{page.name}</span>}>
        <p className={style.text}>{greeting}</p>
      </ChatBubble>
      {!page.open && (
        <ChatBubble>
          <p className={style.text}>{awayText}</p>
        </ChatBubble>
      )}
    </>
  );
}
