/*
 * Puts one message together from its head down to its outcome, and hands the same props on to the
 * parts that need them all. Direction and channel decide which parts there are: reacting is for
 * incoming e-mails, recalling and notes for outgoing messages, the delivery for outgoing e-mails,
 * and printing for e-mails both ways. It keeps no state of its own.
 */
import { memo, useId } from 'react';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import { ShowToSupportButton } from '#web/help/public/show-to-support-button.tsx';
import type { CardProps } from './card-props.ts';
import { DeliveryState } from './delivery-state.tsx';
import { DownloadLinkNote } from './download-link-note.tsx';
import { MessageAttachments } from './message-attachments.tsx';
import { MessageBody } from './message-body.tsx';
import style from './message-card.module.css';
import { MessageHead } from './message-head.tsx';
import { OutgoingNotes } from './outgoing-notes.tsx';
import { PrintActions } from './print-actions.tsx';
import { MessageReactions, ReactButton } from './reactions.tsx';
import { RecallButton } from './recall-button.tsx';

/** One message between the customer and the team, and what became of it. */
export const TicketMessageCard = memo(function TicketMessageCard(card: CardProps) {
  // `memo` compares the props one by one and not what is inside them, so a changed message must
  // come as a new object. One changed in place would not be drawn again.
  const { message, mayReply } = card;
  const { id, kind, via, fileLink } = message;
  // The head puts this id on the writer's name, and the article is labelled by it, so screen
  // readers name each card after its writer.
  const headId = useId();
  const isEmail = via === 'email';
  // Not the opposite of `isEmail`: a message through the CRM link is neither, and gets neither the
  // chat's look nor the actions of an e-mail.
  const isChat = via === 'chat' || via === 'app';
  // The article's id can be the target of a link. Its tabIndex of -1 lets code move the focus
  // there without adding a stop for the Tab key.
  return (
    <article
      id={`msg-${id}`}
      tabIndex={-1}
      aria-labelledby={headId}
      className={classes(panel.panel, style.card, kind === 'out' && style.out, isChat && style.chat)}
    >
      <MessageHead id={headId} message={message}>
        {kind === 'in' && isEmail && mayReply && <ReactButton {...card} />}
        {mayReply && kind === 'out' && <RecallButton {...card} />}
        {isEmail && <ShowToSupportButton size="sm" kind="email" itemId={id} />}
        {isEmail && <PrintActions {...card} />}
      </MessageHead>
      <MessageBody message={message} />
      {kind === 'out' && <OutgoingNotes message={message} />}
      <MessageReactions {...card} />
      <MessageAttachments message={message} />
      {fileLink && <DownloadLinkNote link={fileLink} />}
      {kind === 'out' && isEmail && <DeliveryState {...card} />}
    </article>
  );
});
