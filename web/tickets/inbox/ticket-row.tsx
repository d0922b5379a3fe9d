/*
 * Draws one ticket of the list as a link that doubles as a checkbox while tickets are being
 * picked. `isPicked` decides between the two: null leaves a link that opens the ticket, while true
 * or false makes click and space toggle it through `onPick`. The row keeps no picking state of its
 * own, so what it shows follows from its props. Smaller parts add the client's name and who holds
 * the ticket.
 */
import { Check, UserRound } from 'lucide-react';
import { memo } from 'react';
import { Link, useLocation } from 'react-router';
import type { TicketListItem } from '#shared/records/tickets.ts';
import { TopClientBadge } from '#web/crm/public/top-client-badge.tsx';
import { Ago } from '#web/foundation/ago.tsx';
import { classes } from '#web/foundation/look/classes.ts';
import panel from '#web/foundation/look/panel.module.css';
import text from '#web/foundation/look/text.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { PersonAvatar } from '#web/foundation/people.tsx';
import { Avatar } from '#web/foundation/ui/avatar.tsx';
import { useLongPress } from '#web/foundation/ui/use-long-press.ts';
import { translate } from '#web/foundation/words.ts';
import { customerLabel } from '../public/customer-label.ts';
import { prefetchOnRest } from '../public/ticket-ahead.ts';
import style from './ticket-row.module.css';
import { TicketTags } from './ticket-tags.tsx';

type TicketRowProps = {
  ticket: TicketListItem;
  showsStatus: boolean;
  mailboxLabel: string | null;
  /** The one that was open last. */
  isLeft: boolean;
  /**
   * Gets the link's own element, whose DOM id comes from `rowId`.
   */
  onOpen: (row: Element) => void;
  /** Null while nothing is being picked. */
  isPicked: boolean | null;
  /** Missing for who may change no ticket. */
  onPick?: (id: string) => void;
};

/**
 * The list compares this id with that of the row left last, so both sides must build it here.
 */
export const rowId = (ticketId: string) => `ticket-${ticketId}`;

/** Picking one draws no other anew. */
export const TicketRow = memo(function TicketRow(props: TicketRowProps) {
  // The memo compares these one by one. Callbacks take the id or the element as an argument, so
  // the list can hand the same function to all rows; a closure made per row would draw each of
  // them anew.
  const { ticket, showsStatus, mailboxLabel, isLeft, onOpen, isPicked, onPick } = props;
  const { id, number, subject, preview, customer, lastMessageAt } = ticket;
  // This also ties each row to the address: when that changes, rows draw anew in spite of the
  // memo.
  const { pathname, search } = useLocation();
  // Without a customer this still heads the row, but the avatar takes the subject and the ticket's
  // id instead.
  const name = customerLabel(ticket);
  // False is not null: a row not picked yet still shows an empty tick and acts as a checkbox.
  const isPicking = isPicked !== null;
  const pick = () => onPick?.(id);
  // Called at every draw, as hooks must be. Its handlers reach the link only where `onPick`
  // exists.
  const longPress = useLongPress(pick);
  return (
    <Link
      {...(onPick && longPress)}
      draggable={!onPick}
      {...(isPicking && { role: 'checkbox', 'aria-checked': isPicked })}
      id={rowId(id)}
      to={`/app/tickets/${id}`}
      // Its page leads back to this view.
      state={{ inbox: pathname + search }}
      className={classes(panel.row, style.row)}
      aria-current={(isLeft && !isPicking) || undefined}
      onPointerEnter={() => !isPicking && prefetchOnRest(id)}
      onClick={(event) => {
        if (isPicking) {
          // The router's link does not navigate once the default is prevented.
          event.preventDefault();
          pick();
        } else onOpen(event.currentTarget);
      }}
      onKeyDown={(event) => {
        // Enter on a link arrives as a click, so only space needs handling here. Left to the
        // browser, it would scroll the page.
        if (!isPicking || event.key !== ' ') return;
        event.preventDefault();
        pick();
      }}
    >
      {isPicking ? (
        <span className={style.tick}>{isPicked && <Check />}</span>
      ) : (
        <Avatar name={customer ? name : subject} seed={customer?.email ?? id} size={40} />
      )}
      <span className={style.line}>
        <b className={text.clip} dir="auto" title={name}>
          {name}
        </b>
        <ClientName ticket={ticket} customer={name} />
        {ticket.topClient && <TopClientBadge />}
        <span className={style.number}>#{number}</span>
      </span>
      <span className={style.words}>
        <span className={text.clip} dir="auto" title={subject}>
          {subject}
        </span>
        <span className={text.clip} dir="auto">
          {preview}
        </span>
      </span>
      <TicketTags {...{ ticket, showsStatus, mailboxLabel }} />
      <Ago time={lastMessageAt} />
      <Assignee assignee={ticket.assignee} />
    </Link>
  );
});

function ClientName({ ticket: { client }, customer }: { ticket: TicketListItem; customer: string }) {
  if (!client) return null;
  // A customer "Acme" with the client "ACME" would read twice, so the row says just "client" and
  // the title gives the name. For "Ann" of "Acme" the row shows "Acme".
  const isTheCustomer = client.name.toLowerCase() === customer.toLowerCase();
  const title = isTheCustomer
    ? translate('{name} is a client in Halvo CRM', { name: client.name })
    : translate('Client in Halvo CRM');
  return (
    <span className={classes(text.clip, style.client)} title={title}>
      · <bdi>{isTheCustomer ? translate('client') : client.name}</bdi>
    </span>
  );
}

function Assignee({ assignee }: Pick<TicketListItem, 'assignee'>) {
  const me = useMe().me.membership?.id;
  if (!assignee) {
    const nobody = translate('Not given to anyone');
    return (
      <span className={classes(style.held, style.nobody)} title={nobody}>
        <UserRound />
        <span className={text.hidden}>{nobody}</span>
      </span>
    );
  }
  const { membershipId, name } = assignee;
  const withName = translate('With {name}', { name });
  // The avatar is all that is seen. The hidden text says "With you" for one's own ticket, while
  // the title keeps the name.
  return (
    <span className={style.held} title={withName}>
      <PersonAvatar membershipId={membershipId} name={name} size={26} />
      <span className={text.hidden}>{membershipId === me ? translate('With you') : withName}</span>
    </span>
  );
}
