/*
 * Draws the top of a ticket's page: the way back to the inbox, the subject with its number, and a
 * row of facts about state, origin and assignee. It works with the little that a list knows as
 * well as with the full ticket, so it can be drawn before the ticket has been read. The origin is
 * chosen from the ticket's kind, and its parts are joined by a helper that leaves out the missing
 * ones.
 */
import { ArrowLeft } from 'lucide-react';
import { Fragment, type ReactNode } from 'react';
import { Link } from 'react-router';
import type { Ticket, TicketHead } from '#shared/records/tickets.ts';
import { reportProducts } from '#shared/vocabulary/products.ts';
import { PRIORITY_LABELS } from '#shared/vocabulary/tickets.ts';
import { useAgoText } from '#web/foundation/ago.tsx';
import { CategoryBadge, PRIORITY_TONES, StatusBadge } from '#web/foundation/badges.tsx';
import text from '#web/foundation/look/text.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { translate } from '#web/foundation/words.ts';
import { mailboxLabel } from '../labels.ts';
import { customerLabel } from '../public/customer-label.ts';
import { useWayToInbox } from '../public/way-to-inbox.ts';
import { waitingOnLabel } from '../status/waiting-on.ts';
import style from './ticket-head.module.css';

/** Lists know less of a ticket than its own page. */
type KnownTicket = TicketHead & Partial<Pick<Ticket, 'visitor' | 'productTicket'>>;

type HeadProps = {
  ticket: KnownTicket;
  /** Buttons at the end of the facts. */
  tools?: ReactNode;
};

export const BackLink = () => (
  <Link {...useWayToInbox()} className={style.back}>
    <ArrowLeft className="icon-flip" />
    {translate('Inbox')}
  </Link>
);

export function TicketHeading({ ticket, tools }: HeadProps) {
  const { number, subject, status, automatic, internal, priority, category, assignee } = ticket;
  // Undefined for somebody without a membership; waitingOnLabel gets it as it is.
  const me = useMe().me.membership?.id;
  return (
    <header className={style.head}>
      <h1 tabIndex={-1}>
        <bdi>{subject}</bdi> <span>#{number}</span>
      </h1>
      <div className={style.facts}>
        <StatusBadge {...{ status, automatic, internal }} waiting={waitingOnLabel(ticket, me)} />
        {priority !== 'normal' && (
          <Badge tone={PRIORITY_TONES[priority]}>
            {translate('{priority} priority', { priority: translate(PRIORITY_LABELS[priority]) })}
          </Badge>
        )}
        {category && <CategoryBadge {...category} />}
        <Origin ticket={ticket} />
        {assignee ? (
          <span className={text.soft}>
            {translate('With')} <b dir="auto">{assignee.name}</b>
          </span>
        ) : (
          <span className={text.muted}>{translate('Not given to anyone')}</span>
        )}
        {tools && <span className={style.tools}>{tools}</span>}
      </div>
    </header>
  );
}

/** Who wrote, and how it reached the team. */
function Origin({ ticket }: { ticket: KnownTicket }) {
  // The order decides where several apply: internal wins over product, product over live chat, and
  // what is left is described by customer and mailbox.
  const { internal, product, liveChat, hotLead, customer, mailbox, visitor, productTicket } = ticket;
  if (internal) return <Badge tone="lilac">{translate('Internal ticket')}</Badge>;
  if (product) {
    // A ticket from a list may have no productTicket. The empty object then leaves contactEmail
    // undefined, and Dotted drops that part instead of the heading failing.
    const { contactEmail, contactEmailVerified = true } = productTicket ?? {};
    return (
      <>
        <Badge tone="mint">{translate('From the {product} app', { product: reportProducts[product] })}</Badge>
        <Dotted
          parts={[customerLabel(ticket), contactEmail && claimed(contactEmail, contactEmailVerified)]}
        />
      </>
    );
  }
  if (liveChat) {
    // An address from a live chat is always marked as not verified, whatever else is known of the
    // customer.
    const email = customer?.email ? claimed(customer.email, false) : translate('no email given');
    return (
      <>
        <Badge tone="mint">{translate('Live chat')}</Badge>
        {hotLead && <Badge tone="warn">{translate('Hot lead')}</Badge>}
        <Dotted parts={[customerLabel(ticket), email, visitor && <Presence key="visitor" {...visitor} />]} />
      </>
    );
  }
  // Stays empty without a mailbox, so that the customer stands alone with no dot after it. An
  // empty name falls through to the e-mail address, which is why this is || and not ??.
  const place = mailbox && translate('to {mailbox}', { mailbox: mailboxLabel(mailbox) });
  return <Dotted parts={[customer?.name || customer?.email, place]} />;
}

/**
 * Keeps the mark in the same string as the address, so both land in one part and no dot comes
 * between them.
 */
const claimed = (email: string, verified: boolean) =>
  verified ? email : `${email} ${translate('(not verified)')}`;

/**
 * A component and not a plain function, because it needs a hook and is drawn only for some
 * tickets. The hook runs also for a visitor who is online, whose text does not use it.
 */
function Presence({ online, lastSeenAt }: NonNullable<Ticket['visitor']>) {
  const when = useAgoText(lastSeenAt);
  return online ? translate('On your website now') : translate('Last seen {when}', { when });
}

/** Those that are there, with a dot between them. */
function Dotted({ parts }: { parts: readonly ReactNode[] }) {
  // Empty parts go before places are counted, so a dot never leads or doubles: 'Ann', undefined
  // and 'to Support' become places 0 and 1, shown as "Ann · to Support". Each part has its own
  // bdi, which keeps a right-to-left name from reordering its neighbours.
  return (
    <span className={text.muted}>
      {parts.filter(Boolean).map((part, place) => (
        // oxlint-disable-next-line react/no-array-index-key -- they have nothing but their places
        <Fragment key={place}>
          {place > 0 && ' · '}
          <bdi>{part}</bdi>
        </Fragment>
      ))}
    </span>
  );
}
