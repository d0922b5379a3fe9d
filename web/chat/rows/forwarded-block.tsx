/*
 * Draws a forwarded message as a quote: a head with author, origin and time, then the text, the
 * GIF or both. Whatever is absent is left out, except for the time, which is always drawn. The
 * link to the origin ends in the element id from `messageElementId`, so it finds the message only
 * if its row carries that same id.
 */
import { Forward } from 'lucide-react';
import { Link } from 'react-router';
import type { ForwardedPart } from '#shared/records/chat.ts';
import { Ago } from '#web/foundation/ago.tsx';
import { ChatText } from '#web/foundation/chat-text/chat-text.tsx';
import look from '#web/foundation/look/text.module.css';
import { translate } from '#web/foundation/words.ts';
import { GifView } from '../gifs/gif-view.tsx';
import style from './forwarded-block.module.css';
import { messageElementId } from './scroll-to-message.ts';

/** What somebody passed on, with where it was said for those who may read there. */
export function ForwardedBlock({ forwarded }: { forwarded: ForwardedPart }) {
  const { author, text, gif, from, at } = forwarded;
  // Names and titles may run in another direction than the page, so each sets its own `dir`.
  return (
    <blockquote className={style.block}>
      <p className={style.head}>
        <Forward className="icon-flip" />
        {translate('Forwarded')}
        {author && (
          <>
            {' '}
            {translate('from')} <b dir="auto">{author}</b>
          </>
        )}
        {from && (
          <>
            {' '}
            {translate('in')}{' '}
            <Link
              to={`/app/chat/${from.conversationId}#${messageElementId(from.messageId)}`}
              dir="auto"
              className={look.link}
            >
              {from.title}
            </Link>
          </>
        )}{' '}
        <Ago time={at} />
      </p>
      {text && <ChatText text={text} mentions={[]} />}
      {gif && <GifView gif={gif} />}
    </blockquote>
  );
}
