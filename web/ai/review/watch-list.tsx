/*
 * Lists the tickets of one group as links, without any way to act on them, which is why the review
 * panel also uses it for people who may only read. Each entry shows the subject, the customer, one
 * time and the assignee if there is one. An empty group gets a sentence in place of the list.
 */
import type { ReviewGroup, ReviewItem } from '#shared/records/qimo-reviews.ts';
import { useAgoText } from '#web/foundation/ago.tsx';
import { shortDateTime } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import { translate } from '#web/foundation/words.ts';
import { customerLabel } from '#web/tickets/public/customer-label.ts';
import style from './review.module.css';
import { TicketLink } from './ticket-link.tsx';

/** Tickets that wait for somebody else, or for their time. */
export const WatchList = ({ group: { items } }: { group: ReviewGroup }) =>
  items.length === 0 ? (
    <p className={style.over}>{translate('Nothing here now.')}</p>
  ) : (
    <ul aria-label={translate('Tickets')} className={classes(panel.rows, style.wide)}>
      {items.map((item) => (
        <li key={item.ticket.id}>
          <WatchedTicket item={item} />
        </li>
      ))}
    </ul>
  );

function WatchedTicket({ item: { ticket, at } }: { item: ReviewItem }) {
  // A hook, so it runs for each ticket even when the line below does not use its text.
  const last = useAgoText(ticket.lastMessageAt);
  // A set time wins, as it says when the ticket returns; without one the age of the last message
  // is shown.
  const when = at
    ? translate('back {when}', { when: shortDateTime(at) })
    : translate('last email {when}', { when: last });
  return (
    <TicketLink
      ticket={ticket}
      place="watched"
      title={
        <>
          <bdi>{ticket.subject}</bdi> <small className={style.number}>#{ticket.number}</small>
        </>
      }
    >
      <bdi>{customerLabel(ticket)}</bdi> · {when}
      {ticket.assignee && (
        <>
          {' · '}
          <bdi>{ticket.assignee.name}</bdi>
        </>
      )}
    </TicketLink>
  );
}
