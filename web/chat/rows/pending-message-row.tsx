/*
 * Draws a message before the server has it, in the same shape as a sent one so that the list
 * hardly moves when it arrives. The author is taken from the reader's own account. While it is on
 * its way a clock is shown; after a failure that gives way to a notice with buttons, which call
 * the `sender` from outside. The row itself keeps no state.
 */
import { Clock3 } from 'lucide-react';
import { CrmCardView } from '#web/crm/public/crm-card.tsx';
import { SendingThumbs } from '#web/files/public/sending/sending-thumbs.tsx';
import { ChatText } from '#web/foundation/chat-text/chat-text.tsx';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate, withCommas } from '#web/foundation/words.ts';
import type { PendingMessage } from '../data/pending-message.ts';
import type { MessageSender } from '../data/use-message-sender.ts';
import { GifView } from '../gifs/gif-view.tsx';
import style from './message-row.module.css';
import { isOnlyEmoji } from './only-emoji.ts';
import { QuotedMessage } from './quoted-message.tsx';
import { RowAvatar } from './row-avatar.tsx';

type PendingRowProps = {
  message: PendingMessage;
  /**
   * Only these two are needed, and both get the whole message back.
   */
  sender: Pick<MessageSender, 'retry' | 'discard'>;
  isCompact: boolean;
};

/** A message of the reader's own that is on its way, or did not arrive. */
export function PendingMessageRow({ message, sender, isCompact }: PendingRowProps) {
  // `lostFiles` names files that were not sent along. Defaulting to an empty list spares the
  // checks below.
  const { failed, quote, batch, lostFiles = [] } = message;
  // There may be no membership, so the picture then gets only the name.
  const { user, membership } = useMe().me;
  const name = user.displayName;
  // False after a failure, which React draws as nothing. In a compact row the clock stands in the
  // gutter in place of the picture, and its word gets the `hidden` class.
  const state = !failed && (
    <span className={classes(style.state, style.sending)}>
      <Clock3 />
      <span className={isCompact ? text.hidden : undefined}>{translate('Sending…')}</span>
    </span>
  );
  // Names of both kinds go into one line. With `a.png` in the batch and `b.pdf` lost, both are
  // listed, and the sentence about lost files follows below.
  const files = [...(batch?.names ?? []), ...lostFiles];
  const { crm } = message;
  // Trying again needs something to send. If a message was nothing but files and all of them were
  // lost, only Discard is offered; a quote alone does not count.
  const hasAnythingLeft = Boolean(message.text || batch || message.gif || crm);
  return (
    <li className={classes(style.row, isCompact && style.compact)}>
      <span className={style.gutter}>
        {isCompact ? state : <RowAvatar membershipId={membership?.id} name={name} />}
      </span>
      <div className={style.content}>
        {!isCompact && (
          <div className={style.head}>
            <b dir="auto">{name}</b>
            {state}
          </div>
        )}
        {quote && <QuotedMessage quote={quote} />}
        {message.text && (
          <div className={classes(style.says, isOnlyEmoji(message.text) && style.onlyEmoji)}>
            <ChatText text={message.text} mentions={[]} />
          </div>
        )}
        {message.gif && <GifView gif={message.gif} />}
        {crm && <CrmCardView card={crm.card} />}
        {batch && <SendingThumbs previews={batch.previews} failed={failed} />}
        {files.length > 0 && (
          <p className={classes(text.small, text.muted)} dir="auto">
            {withCommas(files)}
          </p>
        )}
        {lostFiles.length > 0 && (
          <p className={style.failure}>{translate('These files did not go along. Attach them again.')}</p>
        )}
        {failed && (
          <p role="alert" className={style.failure}>
            {translate('Not sent.')}
            {hasAnythingLeft && (
              <Button variant="secondary" size="sm" onClick={() => sender.retry(message)}>
                {translate('Try again')}
              </Button>
            )}
            <Button variant="ghost" size="sm" onClick={() => sender.discard(message)}>
              {translate('Discard')}
            </Button>
          </p>
        )}
      </div>
    </li>
  );
}
