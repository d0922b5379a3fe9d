/*
 * Draws the message that another one answers: a button that names its author, shows a small
 * picture where there is one, and gives its words on one line. The quote alone feeds all three
 * parts, so nothing here needs the original to be on the page. A press goes through the jump of
 * the reply context, which can load messages that are further back. A deleted original leaves a
 * disabled button with neither name nor picture.
 */
import { FileText, Mic } from 'lucide-react';
import { useState } from 'react';
import type { MessageQuote } from '#shared/records/chat.ts';
import { posterUrl, thumbUrl } from '#web/files/public/file-addresses.ts';
import { useLocalFileUrl } from '#web/foundation/host/local-addresses.ts';
import { translate } from '#web/foundation/words.ts';
import style from './quoted-message.module.css';
import { quotedText, useReplyActions } from './reply-context.tsx';
import { scrollToMessage } from './scroll-to-message.ts';

/** The message that another one answers. It leads there. */
export function QuotedMessage({ quote }: { quote: MessageQuote }) {
  const { id, kind, thumb } = quote;
  // Null outside of a conversation. The press then calls scrollToMessage directly, and nothing
  // happens if the message is not on the page.
  const reply = useReplyActions();
  const isDeleted = kind === 'deleted';
  const name = quote.author ?? translate('Former member');
  return (
    <button
      type="button"
      className={style.quote}
      disabled={isDeleted}
      aria-label={isDeleted ? quotedText(quote) : translate('Go to the message from {name}', { name })}
      onClick={() => (reply ? reply.jump(quote) : scrollToMessage(id))}
    >
      {thumb && !isDeleted && <QuotedThumb {...thumb} />}
      {!isDeleted && <b dir="auto">{name}</b>}
      <QuotedWords quote={quote} />
    </button>
  );
}

/** What was said, on one line. */
export function QuotedWords({ quote }: { quote: MessageQuote }) {
  return (
    <span className={style.words} dir="auto">
      {quote.kind === 'voice' && <Mic />}
      {quote.kind === 'file' && <FileText />}
      {quotedText(quote)}
    </span>
  );
}

/** A small picture of the quoted file, or a frame of the video. */
export function QuotedThumb({ fileId, video }: NonNullable<MessageQuote['thumb']>) {
  // Stays true as long as the picture is mounted: an address that failed once is not tried again.
  const [hasFailed, setFailed] = useState(false);
  const address = useLocalFileUrl(video ? posterUrl({ id: fileId }) : thumbUrl({ id: fileId }));
  if (!address || hasFailed) return null;
  return <img src={address} alt="" loading="lazy" className={style.thumb} onError={() => setFailed(true)} />;
}
