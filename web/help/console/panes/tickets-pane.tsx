/*
 * Shows the visit's tickets by view, and the emails and events of the chosen ticket right below
 * its row. Two queries work together: one pages through the list for the current view, the other
 * reads the thread of the selected ticket. The ticket in that thread is merged back into the list,
 * so its row survives when the list no longer has it. The view is kept here, while the selection
 * belongs to the caller and changes through onSelect.
 */
import { useState } from 'react';
import type {
  VisitEmail as Email,
  VisitTicketThread as Thread,
  VisitTicket,
} from '#shared/records/support-visits.ts';
import { VISIT_TICKET_VIEWS, type VisitTicketView } from '#shared/vocabulary/support-visits.ts';
import { ContactText } from '#web/foundation/contact/contact-text.tsx';
import controls from '#web/foundation/look/controls.module.css';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { EmptyState } from '#web/foundation/ui/empty-state.tsx';
import { translate } from '#web/foundation/words.ts';
import { ShownToSupportTag } from '../../public/shown-tag.tsx';
import { useVisitThread, useVisitTickets } from '../queries.ts';
import type { SelectionProps } from '../window/selection.ts';
import { HiddenItem } from './hidden-item.tsx';
import { joined, LetterAvatar, ShowOlder, timeSeen, VisitPaneHead, VisitQueryView } from './pane-parts.tsx';
import { filesText, keyText, statusText, ticketViewChoices } from './pane-words.ts';
import style from './panes.module.css';

export function VisitTicketsPane({ scope, selection, onSelect }: SelectionProps) {
  const [view, setView] = useState<VisitTicketView>('open');
  const tickets = useVisitTickets(scope, view);
  const selectedId = selection?.kind === 'ticket' ? selection.id : null;
  // Hooks must run on every render, so this is called without a chosen ticket too. A null id
  // switches the query off.
  const thread = useVisitThread(scope, selectedId);
  return (
    <>
      <VisitPaneHead title={translate('Inbox')}>
        <div role="radiogroup" aria-label={translate('Show')} className={style.pills}>
          {VISIT_TICKET_VIEWS.map((one) => (
            <label key={one} className={controls.chip}>
              <input
                type="radio"
                name="visit-ticket-view"
                checked={view === one}
                onChange={() => {
                  // The choice is dropped along with the old view. Otherwise withSelected would
                  // add the chosen ticket to the new view's list, even where it does not belong.
                  setView(one);
                  onSelect(null);
                }}
              />
              {translate(ticketViewChoices[one])}
            </label>
          ))}
        </div>
      </VisitPaneHead>
      <VisitQueryView query={tickets}>
        {({ pages }) => {
          // Until the thread has been read there is no ticket to merge, and the list stays as the
          // server gave it. Afterwards the thread's copy of the ticket takes the place of the
          // list's copy.
          const rows = withSelected(
            pages.flatMap(({ data }) => data),
            thread.data?.ticket,
          );
          // This looks at the merged rows and not at the pages, so a chosen ticket that was the
          // last of its view still shows instead of the empty state.
          if (rows.length === 0) return <EmptyState title={translate('No tickets here')} />;
          return (
            <>
              <ul aria-label={translate('Tickets')} className={style.list}>
                {rows.map((ticket) => (
                  <li key={ticket.id} className={panel.panel}>
                    <VisitTicketRow
                      ticket={ticket}
                      isSelected={ticket.id === selectedId}
                      onPress={() => {
                        const { id, deletedAt } = ticket;
                        // Whether the ticket is in Trash is noted as of the press. Later readings
                        // of the list do not change a selection already handed over.
                        const chosen = { kind: 'ticket', id, trashed: deletedAt !== null, since: 0 } as const;
                        onSelect(id === selectedId ? null : chosen);
                      }}
                    />
                    {ticket.id === selectedId && (
                      <section aria-label={translate('Emails')} className={style.thread}>
                        <VisitQueryView query={thread}>
                          {(found) => <VisitTicketThread thread={found} />}
                        </VisitQueryView>
                      </section>
                    )}
                  </li>
                ))}
              </ul>
              <ShowOlder query={tickets} />
            </>
          );
        }}
      </VisitQueryView>
    </>
  );
}

/** A ticket that somebody works with stays where it stood, also when a fix takes it out of the list. */
function withSelected(tickets: readonly VisitTicket[], selected: VisitTicket | undefined): VisitTicket[] {
  if (!selected) return [...tickets];
  // The list's own copy goes first, or the ticket would appear twice and two rows would share a
  // React key.
  const others = tickets.filter(({ id }) => id !== selected.id);
  // Puts the newest first. With others at 12:00 and 10:00 and the selected one at 11:00, the
  // appended ticket moves between them. The times are compared as text, which needs them all
  // written in the same format.
  return [...others, selected].toSorted((a, b) => (a.lastMessageAt < b.lastMessageAt ? 1 : -1));
}

type VisitTicketRowProps = { ticket: VisitTicket; isSelected: boolean; onPress: () => void };

function VisitTicketRow({ ticket, isSelected, onPress }: VisitTicketRowProps) {
  const { id, number, customer, lastMessageAt, status, mailboxName, files, deletedAt } = ticket;
  // Worked out once, so that the button and the hidden item below it show the same time.
  const time = timeSeen(lastMessageAt);
  return (
    <div className={style.ticket}>
      <LetterAvatar name={customer} />
      <div>
        <button type="button" aria-pressed={isSelected} className={style.pick} onClick={onPress}>
          <b>
            {deletedAt
              ? translate('Ticket #{number} · In Trash', { number })
              : translate('Ticket #{number}', { number })}
          </b>
          <small>
            <bdi>{joined(customer, time, statusText(status), mailboxName)}</bdi>
          </small>
        </button>
        <HiddenItem
          id={id}
          kind="email"
          dense
          facts={[customer, time, files > 0 && filesText(files), statusText(status), mailboxName]}
        />
      </div>
    </div>
  );
}

/**
 * Emails come first and events follow as a list of their own, not mixed in by time. Without events
 * that list is left out, so no empty labelled list remains.
 */
const VisitTicketThread = ({ thread: { messages, events } }: { thread: Thread }) => (
  <>
    {messages.map((email) => (
      <VisitEmail key={email.id} email={email} />
    ))}
    {events.length > 0 && (
      <ul aria-label={translate('Ticket events')} className={style.events}>
        {events.map(({ id, at, kind, byFirstName, detail }) => (
          <li key={id}>{joined(timeSeen(at), keyText(kind), byFirstName, detail && keyText(detail))}</li>
        ))}
      </ul>
    )}
  </>
);

/**
 * The email's text is renamed to words because text is already the imported stylesheet, which is
 * needed below for the muted line.
 */
function VisitEmail({
  email: { id, hidden, from, at, files, delivery, subject, text: words },
}: {
  email: Email;
}) {
  const time = timeSeen(at);
  // A hidden email is drawn from facts about it alone: sender, time, number of files and delivery.
  // Its subject and words are used only further down, so this return has to stay ahead of them.
  if (hidden) {
    return (
      <HiddenItem
        id={id}
        kind="email"
        facts={[from, time, files > 0 && filesText(files), delivery && keyText(delivery)]}
      />
    );
  }
  return (
    <article className={style.shown}>
      <p>
        <b dir="auto">{subject || translate('No subject')}</b>{' '}
        <span className={text.muted}>{`· ${joined(from, time)}`}</span> <ShownToSupportTag />
      </p>
      <div dir="auto" className={style.words}>
        <ContactText text={words || translate('(no text)')} />
      </div>
    </article>
  );
}
