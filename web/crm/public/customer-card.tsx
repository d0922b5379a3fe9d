/*
 * Looks up the client behind a ticket and shows what the CRM tells of them, followed by their
 * earlier tickets. One query feeds the whole card: CustomerCard first decides whether there is
 * anything to show, then hands the summary to the facts and the history to Earlier, which passes
 * the last message on to LastWords. The summary may be missing while the history is still shown,
 * because they are separate parts of the same answer.
 */
import { useQuery } from '@tanstack/react-query';
import { Link } from 'react-router';
import type { CustomerHistory } from '#shared/records/crm.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import { Ago, useAgoText } from '#web/foundation/ago.tsx';
import { StatusBadge } from '#web/foundation/badges.tsx';
import { formatDate, relativeTime } from '#web/foundation/format.ts';
import text from '#web/foundation/look/text.module.css';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { CustomerFacts } from '../customer/customer-facts.tsx';
import { customerQuery } from '../queries.ts';
import style from './customer-card.module.css';
import { TopClientBadge } from './top-client-badge.tsx';

/** Who wrote the ticket: what the CRM tells of them to this reader, and what they wrote before. */
export function CustomerCard({ ticket }: { ticket: Pick<Ticket, 'id' | 'client'> }) {
  // A ticket without a client is still asked about, under a key that ends in null.
  const { data, error } = useQuery(customerQuery(ticket.id, ticket.client?.id ?? null));
  if (data && !data.summary && data.history.ticketCount === 0) return null;
  // Without a client there is often nothing to tell, and nothing should come and go.
  if (!data && !error && !ticket.client) return null;
  // When a later fetch fails, React Query keeps the old data beside the error. The notice of an
  // error therefore depends on missing data, and a card that is already filled stays as it is.
  return (
    <section className={style.card} aria-labelledby="customer">
      <header>
        <h2 id="customer">{translate('Customer')}</h2>
        {data?.summary?.tier.level === 'top' && <TopClientBadge />}
      </header>
      {!data && !error && <Loading label={translate('Looking them up…')} />}
      {!data && <ErrorNotice error={error} />}
      {data?.crm === 'unreachable' && (
        <Notice kind="warn">
          {translate('Halvo CRM did not answer just now, so their invoices and estimates are not shown.')}
        </Notice>
      )}
      {data?.summary && <CustomerFacts summary={data.summary} moneyHidden={data.moneyHidden} />}
      {data && <Earlier history={data.history} />}
    </section>
  );
}

/**
 * The count comes from ticketCount and the list from tickets, each with its own check, so the
 * number shown does not depend on how many tickets are listed.
 */
function Earlier({
  history: { ticketCount: count, firstAt, lastMessage, tickets },
}: {
  history: CustomerHistory;
}) {
  // The comma is part of this piece, so it can follow the count directly: "3 earlier tickets",
  // then ", the first …", then the full stop. Without a first date it is empty and the sentence
  // still ends properly.
  const first = firstAt ? translate(', the first {date}', { date: formatDate(firstAt) }) : '';
  return (
    <section className={style.part} aria-label={translate('Earlier tickets')}>
      <h3>{translate('In Halvo Varno')}</h3>
      {count === 0 ? (
        <p>{translate('No earlier tickets from them.')}</p>
      ) : (
        <p>
          {count === 1 ? translate('1 earlier ticket') : translate('{count} earlier tickets', { count })}
          {first}.
        </p>
      )}
      {lastMessage && <LastWords {...lastMessage} />}
      {tickets.length > 0 && (
        <ul className={style.tickets}>
          {tickets.map(({ id, number, subject, at, status }) => (
            <li key={id}>
              <Link to={`/app/tickets/${id}`} className={text.link}>
                #{number} <bdi>{subject}</bdi>
              </Link>
              <span>
                <Ago time={at} /> <StatusBadge status={status} quiet />
              </span>
            </li>
          ))}
        </ul>
      )}
    </section>
  );
}

/**
 * This is a component of its own because useAgoText is a hook, and Earlier could not call it only
 * when there is a last message.
 */
function LastWords({ at, ticketId, number, excerpt }: NonNullable<CustomerHistory['lastMessage']>) {
  const when = useAgoText(at, relativeTime);
  return (
    <blockquote>
      {translate('They last wrote {when}, in', { when })}{' '}
      <Link to={`/app/tickets/${ticketId}`} className={text.link}>
        #{number}
      </Link>
      {excerpt && <span dir="auto">{translate('“{text}”', { text: excerpt })}</span>}
    </blockquote>
  );
}
