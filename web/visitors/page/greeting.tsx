import type { VisitorPage } from '#shared/records/live-chat.ts';
import { ChatBubble } from '../public/chat-log.tsx';
import style from './visitor-page.module.css';

type GreetingProps = { page: Pick<VisitorPage, 'name' | 'greeting' | 'awayText' | 'open'> };

/** The team's first words, and when nobody is there, what that means. */
export const Greeting = ({ page: { name, greeting, awayText, open } }: GreetingProps) => (
  <>
    <ChatBubble who={<span dir="auto">{name}</span>}>
      <p className={style.text}>{greeting}</p>
    </ChatBubble>
    {!open && (
      <ChatBubble>
        <p className={style.text}>{awayText}</p>
      </ChatBubble>
    )}
  </>
);
