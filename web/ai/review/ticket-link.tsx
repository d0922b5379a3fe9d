import { ChevronRight } from 'lucide-react';
import type { ReactNode } from 'react';
import { Link } from 'react-router';
import type { ReviewTicket } from '#shared/records/qimo-reviews.ts';
import { useLeftRow } from '#web/foundation/left-row.ts';
import panel from '#web/foundation/look/panel.module.css';
import { prefetchOnRest } from '#web/tickets/public/ticket-ahead.ts';

type TicketLinkProps = {
  ticket: Pick<ReviewTicket, 'id'>;
  /** One ticket can stand in several lists. */
  place: string;
  title: ReactNode;
  children: ReactNode;
};

/** A row that opens its ticket. Whoever comes back finds the page where they left it. */
export function TicketLink({ ticket: { id }, place, title, children }: TicketLinkProps) {
  const { leave } = useLeftRow();
  return (
    <Link
      id={`${place}-${id}`}
      to={`/app/tickets/${id}`}
      className={panel.row}
      onPointerEnter={() => prefetchOnRest(id)}
      onClick={({ currentTarget }) => leave(currentTarget)}
    >
      <span className={panel.text}>
        <span>{title}</span>
        <small>{children}</small>
      </span>
      <ChevronRight className="icon-flip" />
    </Link>
  );
}
