/*
 * Puts the page of one ticket together from the id in the address. What lists already hold fills
 * the heading while the full ticket is read; the columns and the tools wait for the full one.
 * Whether the ticket is internal or deleted then decides which panels are there. Queries and
 * changes live in the parts, and this page mostly hands the ticket down to them.
 */
import { useParams } from 'react-router';
import type { Ticket } from '#shared/records/tickets.ts';
import { AskQimoButton } from '#web/ai/public/ask-qimo-button.tsx';
import { SibboLauncher } from '#web/assistant/public/sibbo-launcher.tsx';
import { CrmClientProvider } from '#web/crm/public/crm-client.tsx';
import { ComposerTargetProvider } from '#web/files/public/sending/composer-target.tsx';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { onDemand } from '#web/foundation/on-demand.tsx';
import { SkeletonRows } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useDocumentTitle } from '#web/foundation/ui/page.tsx';
import { translate } from '#web/foundation/words.ts';
import { EmailTextSizeMenu } from '../messages/text-size-menu.tsx';
import { TicketGuestsPanel } from '../panels/guests-panel.tsx';
import { HistoryPanel } from '../panels/history-panel.tsx';
import { LaterPanel } from '../panels/later-panel.tsx';
import { ShareTicket } from '../panels/share-ticket.tsx';
import { applyTicket, ticketInLists, useTicket } from '../queries.ts';
import { TicketStatusPanel } from '../status/status-panel.tsx';
import { TicketFacts } from '../status/ticket-facts.tsx';
import { Conversation } from './conversation.tsx';
import { DeletedNotice, DeleteTicket } from './delete-ticket.tsx';
import { TeamDiscussion } from './team-discussion.tsx';
import { BackLink, TicketHeading } from './ticket-head.tsx';
import style from './ticket-page.module.css';

/** The ticket itself is there first. */
const CustomerCard = onDemand(async () => (await import('#web/crm/public/customer-card.tsx')).CustomerCard);
/**
 * Loaded on demand as well, so its code is fetched apart from that of the page.
 */
const ClientLinkPanel = onDemand(
  async () => (await import('#web/crm/public/client-link-panel.tsx')).ClientLinkPanel,
);

export function TicketPage() {
  const { id = '' } = useParams();
  const { data: ticket, error, isFetching, refetch } = useTicket(id);
  // What the inbox knows of it stands there at once.
  const known = ticket ?? ticketInLists(id);
  useDocumentTitle(known ? `#${known.number} ${known.subject}` : translate('Ticket'));
  // An error takes over the page only when there is no ticket to show. If reading it again fails,
  // the ticket that is there stays on the screen.
  if (!ticket && error) {
    return (
      <>
        <BackLink />
        <h1 className={text.hidden}>{translate('Ticket')}</h1>
        <ErrorNotice error={error} onRetry={refetch} />
      </>
    );
  }
  // The key makes React build the columns anew for another id. Without it, state inside them, such
  // as where the conversation opened, would pass from one ticket to the next. isLoading is true
  // also while a ticket that is already shown is being read again.
  return (
    <>
      {known && <BackLink />}
      {known && <TicketHeading ticket={known} tools={ticket && <Tools ticket={ticket} />} />}
      {ticket ? <Columns key={id} ticket={ticket} isLoading={isFetching} /> : <SkeletonRows />}
    </>
  );
}

/**
 * A deleted ticket keeps only the text size menu, which changes nothing about the ticket. Deleting
 * also needs can.discuss, the same right that DeletedNotice asks for before it offers to restore.
 */
function Tools({ ticket }: { ticket: Ticket }) {
  return (
    <>
      <EmailTextSizeMenu />
      {!ticket.deleted && <SibboLauncher variant="head" />}
      {!ticket.deleted && <AskQimoButton small ticket={{ id: ticket.id, number: ticket.number }} />}
      {!ticket.deleted && <ShareTicket ticket={ticket} />}
      {!ticket.deleted && ticket.can.discuss && <DeleteTicket ticket={ticket} />}
    </>
  );
}

function Columns({ ticket, isLoading }: { ticket: Ticket; isLoading: boolean }) {
  // Decides on the two customer panels; an internal ticket has none, and a deleted one loses them
  // until it is restored.
  const isCustomers = !ticket.internal && !ticket.deleted;
  // Exactly one TeamDiscussion is drawn: in the main column for an internal ticket, in the aside
  // for the others. It carries the fixed id "discussion", so a second one would make links to it
  // ambiguous.
  return (
    <CrmClientProvider client={ticket.client}>
      <DeletedNotice ticket={ticket} />
      <ComposerTargetProvider>
        <div className={style.columns}>
          {ticket.internal ? (
            <TeamDiscussion ticketId={ticket.id} isMain />
          ) : (
            <Conversation ticket={ticket} isLoading={isLoading} />
          )}
          <aside className={classes(panel.panel, style.about)} aria-label={translate('About this ticket')}>
            {!ticket.internal && <TeamDiscussion ticketId={ticket.id} />}
            {!ticket.deleted && <TicketStatusPanel ticket={ticket} />}
            <TicketFacts ticket={ticket} />
            {isCustomers && <CustomerCard ticket={ticket} />}
            <TicketGuestsPanel ticket={ticket} />
            {!ticket.deleted && ticket.can.discuss && <LaterPanel ticket={ticket} />}
            {isCustomers && <ClientLinkPanel ticket={ticket} onDone={applyTicket} />}
            <HistoryPanel events={ticket.events} />
          </aside>
        </div>
      </ComposerTargetProvider>
    </CrmClientProvider>
  );
}
