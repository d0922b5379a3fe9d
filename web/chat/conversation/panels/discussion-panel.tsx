/*
 * Wraps the discussion of one ticket in a side panel, with the ticket’s number and subject as
 * title and a link to its page. The ticket’s id is the key of the discussion, so another ticket
 * starts it afresh and no state is carried over.
 */
import { Link } from 'react-router';
import type { TicketCard } from '#shared/records/ticket-card.ts';
import text from '#web/foundation/look/text.module.css';
import { translate } from '#web/foundation/words.ts';
import { TicketDiscussion } from '../../public/ticket-discussion.tsx';
import { ChatSidePanel } from '../../side-panel.tsx';

type TicketDiscussionPanelProps = {
  /**
   * Just the visible form of a card is accepted; the caller has to check visible first, as
   * ShownPanel does.
   */
  ticket: Extract<TicketCard, { visible: true }>;
  onClose: () => void;
};

/** The discussion of a ticket that was shared into the conversation. */
export function TicketDiscussionPanel({ ticket, onClose }: TicketDiscussionPanelProps) {
  const { id, number, subject } = ticket;
  return (
    <ChatSidePanel
      label={translate('Ticket discussion')}
      closeLabel={translate('Close ticket discussion')}
      title={`#${number} ${subject}`}
      sub={
        <Link to={`/app/tickets/${id}`} className={text.link}>
          {translate('Open the ticket')}
        </Link>
      }
      onClose={onClose}
    >
      <TicketDiscussion key={id} ticketId={id} autoFocus />
    </ChatSidePanel>
  );
}
