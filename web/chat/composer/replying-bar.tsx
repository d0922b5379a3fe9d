/*
 * Shows which message is being answered and lets the writer call that off. Both go through the
 * reply context, so the bar keeps no state of its own.
 */
import { Reply, X } from 'lucide-react';
import { makeQuote } from '#shared/vocabulary/chat-messages.ts';
import { keepFocusProps } from '#web/foundation/compose/keep-focus.ts';
import { IconButton } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import { authorName } from '../public/author-name.ts';
import { QuotedThumb, QuotedWords } from '../rows/quoted-message.tsx';
import { useReplyContext } from '../rows/reply-context.tsx';
import style from './replying-bar.module.css';

/** The message that the next one answers. */
export function ReplyingBar() {
  const reply = useReplyContext();
  // There may be no context around it, or one without a target; either way nothing is drawn.
  if (!reply?.target) return null;
  // Made anew at each render, so a target that has changed is shown as it is now.
  const quote = makeQuote(reply.target);
  return (
    <div role="status" className={style.bar}>
      <Reply className="icon-flip" />
      {quote.thumb && <QuotedThumb {...quote.thumb} />}
      <b>{translate('Replying to {name}', { name: authorName(reply.target) })}</b>
      <QuotedWords quote={quote} />
      <IconButton
        {...keepFocusProps}
        size="sm"
        label={translate('Cancel reply')}
        icon={<X />}
        onClick={() => reply.clear()}
      />
    </div>
  );
}
