/*
 * Stands in for the reply box while it is closed and offers the ways to open it. Each way ends in
 * `onOpen` and differs in whom the reply goes to: the buttons and quick replies start from the
 * usual recipients, while typing goes on with the `recipients` handed in. Kept words are not shown
 * here, only a note that they exist.
 */
import { Reply, ReplyAll } from 'lucide-react';
import { useRef } from 'react';
import { flushSync } from 'react-dom';
import type { Ticket } from '#shared/records/tickets.ts';
import type { QuickReplies } from '#web/ai/public/quick-replies.ts';
import { QuickReplyStrip } from '#web/ai/public/quick-reply-strip.tsx';
import { useBeginsByTyping } from '#web/foundation/compose/takes-typing.ts';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { takeLostFocus } from '#web/foundation/ui/lost-focus.ts';
import { translate } from '#web/foundation/words.ts';
import style from './closed-reply.module.css';
import { keepRoomAtFoot } from './foot-room.ts';
import { type Recipients, recipientName, usualRecipients } from './recipients.ts';

type ClosedReplyProps = {
  ticket: Ticket;
  /** Whoever closed the box has chosen them, or else the usual ones. */
  recipients: Recipients;
  /** The box was closed with something in it. */
  hasText: boolean;
  /** The person has just closed it. */
  takesFocus: boolean;
  /**
   * Offered only while `quick.set` holds something and no words are kept, since a quick reply
   * opens the box with a text of its own.
   */
  quick: QuickReplies;
  /** `text`: to begin with. */
  onOpen: (recipients: Recipients, text?: string) => void;
};

export function ClosedReply(props: ClosedReplyProps) {
  const { ticket, recipients, hasText, takesFocus, quick, onOpen } = props;
  const usual = usualRecipients(ticket);
  const customer = recipientName(ticket, usual.to);
  // With one address in `replyAll` there are two buttons, Reply all and one for the main recipient
  // only. With none, a single button names that recipient.
  const hasOthers = usual.cc.length > 0;
  const above = useRef<HTMLDivElement>(null);
  // `flushSync` has the box on the page before this call returns, so it can take the focus while
  // the key is still being handled. A normal update could come too late for that.
  useBeginsByTyping(above, () => flushSync(() => onOpen(recipients)));
  return (
    <div ref={keepRoomAtFoot} data-at-foot="buttons" className={style.closed}>
      <div ref={above} className={style.above}>
        {quick.set && !hasText ? (
          <QuickReplyStrip replies={quick} onText={(text) => onOpen(usual, text)} />
        ) : (
          <p className={text.muted}>
            {hasText
              ? translate('What you wrote is kept here until you send it.')
              : translate('To talk to your team instead, use the team discussion.')}
          </p>
        )}
      </div>
      <div className={style.buttons} data-help="reply-button">
        <Button
          ref={takesFocus ? takeLostFocus : undefined}
          icon={hasOthers ? <ReplyAll className="icon-flip" /> : <Reply className="icon-flip" />}
          onClick={() => onOpen(usual)}
        >
          {hasOthers ? translate('Reply all') : translate('Reply to {customer} by email', { customer })}
        </Button>
        {hasOthers && (
          <Button variant="secondary" onClick={() => onOpen({ to: usual.to, cc: [] })}>
            {translate('Reply to {customer} only', { customer })}
          </Button>
        )}
      </div>
    </div>
  );
}
