import { Link } from 'react-router';
import type { CreatedTicket } from '#shared/records/ticket-card.ts';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { translate } from '#web/foundation/words.ts';

/** Under the message that a ticket was made from. */
export const CreatedTicketLine = ({ card: { id, number } }: { card: CreatedTicket }) => (
  <p className={classes(text.small, text.muted)}>
    {translate('Ticket')}{' '}
    <Link to={`/app/tickets/${id}`} className={text.link}>
      #{number}
    </Link>{' '}
    {translate('was made from this message')}
  </p>
);
