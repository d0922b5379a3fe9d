/*
 * Renders the messages of a finished search as a list of buttons, or a hint when there are none.
 * Author and text both pass through HighlightWords with the searched words. Pressing a button
 * hands the message's id, seq and parentId to onShow, and the caller decides how to get there.
 * Nothing is fetched here and no state is kept.
 */
import type { ChatMessage } from '#shared/records/chat.ts';
import { Ago } from '#web/foundation/ago.tsx';
import { translate, withCommas } from '#web/foundation/words.ts';
import { authorName } from '../public/author-name.ts';
import { HighlightWords } from '../public/highlight-words.tsx';
import style from './find.module.css';
import { InThreadMark, type ShowHit } from './hits.tsx';

type FoundMessagesProps = { messages: readonly ChatMessage[]; words: string; onShow: ShowHit };

export function FoundMessages({ messages, words, onShow }: FoundMessagesProps) {
  if (messages.length === 0) {
    return (
      <p>
        {translate('Nothing here has those words. Try fewer or different words, or look in Files or Links.')}
      </p>
    );
  }
  return (
    <ul aria-label={translate('{n} found', { n: messages.length })} className={style.hits}>
      {messages.map((message) => {
        const { id: messageId, seq, parentId, at } = message;
        return (
          <li key={messageId}>
            <button type="button" className={style.hit} onClick={() => onShow({ messageId, seq, parentId })}>
              <span className={style.byline}>
                <b dir="auto">
                  <HighlightWords text={authorName(message)} words={words} />
                </b>{' '}
                <Ago time={at} />
                {parentId && <InThreadMark />}
              </span>
              <span dir="auto" className={style.text}>
                <HighlightWords text={textOf(message)} words={words} />
              </span>
            </button>
          </li>
        );
      })}
    </ul>
  );
}

/**
 * Picks the one line that stands for the message in the list.
 */
function textOf({ email, text, gif, forwarded, files }: ChatMessage): string {
  // The first match wins, so the order counts: subject "Lunch" with text "At noon" gives "Lunch:
  // At noon", and a GIF sent with text shows the text. File names are the last resort.
  if (email?.subject) return `${email.subject}: ${text}`;
  if (text) return text;
  if (gif) return gif.title || translate('GIF');
  if (forwarded) return translate('Forwarded: {text}', { text: forwarded.text });
  return withCommas(files.map(({ name }) => name));
}
