import { useParams } from 'react-router';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { PageHead } from '#web/foundation/ui/page.tsx';
import { useTicket } from '../queries.ts';

export function TicketPage() {
  const { id = '' } = useParams();
  const { data: ticket, error } = useTicket(id);
  if (!ticket) return <ErrorNotice error={error} />;
  return <PageHead title={`#${ticket.number} ${ticket.subject}`} />;
}
