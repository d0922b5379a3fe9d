/*
 * Chooses and ranks the small badges of a ticket's row. Plain functions list the tags that apply
 * as functions still waiting to hear whether they are quiet; the component joins these lists in
 * order of weight, calls the first loud and the rest quiet. Category, message count and mailbox
 * follow outside that ranking.
 */
import { Mailbox } from 'lucide-react';
import type { ReactNode } from 'react';
import type { TicketListItem } from '#shared/records/tickets.ts';
import { reportProducts } from '#shared/vocabulary/products.ts';
import { PRIORITY_LABELS } from '#shared/vocabulary/tickets.ts';
import { useAgoText } from '#web/foundation/ago.tsx';
import { CategoryBadge, StatusBadge } from '#web/foundation/badges.tsx';
import { dueTime } from '#web/foundation/format.ts';
import text from '#web/foundation/look/text.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { Badge, type Tone } from '#web/foundation/ui/badge.tsx';
import { translate } from '#web/foundation/words.ts';
import { waitingOnLabel } from '../status/waiting-on.ts';
import style from './ticket-row.module.css';

type TicketTagsProps = {
  ticket: TicketListItem;
  /** Of views that hold tickets in several states. */
  showsStatus: boolean;
  mailboxLabel: string | null;
};

/**
 * What is special about a ticket, in a few words each. Only the first speaks loudly. What finds no room goes, the last
 * first.
 */
export function TicketTags({ ticket, showsStatus, mailboxLabel }: TicketTagsProps) {
  const { category, messageCount } = ticket;
  const waiting = waitingOnLabel(ticket, useMe().me.membership?.id);
  const { status, automatic, internal, waitingOn } = ticket;
  // A label for whom the ticket waits on brings the status badge even into views that do not show
  // states.
  const hasStatus = showsStatus || waiting !== null;
  // Where all wait on their customers, that is nothing special.
  const isExpected = !showsStatus && status === 'waiting' && (waitingOn?.kind ?? 'customer') === 'customer';
  // Takes `quiet` as a `Tag` does, so it can join the ranked list or be called alone. The key is
  // for when it is drawn from the list.
  const statusBadge = (quiet: boolean) => (
    <StatusBadge {...{ status, automatic, internal, waiting, quiet }} key="status" />
  );
  // An urgent ticket with a draft, in a view that shows states, gives priority, draft, status:
  // "Urgent" is loud, the other two quiet. With nothing special the status comes first and is loud
  // itself. An expected wait stays out of the list, as it would otherwise turn loud there. An
  // empty list leaves `loud` undefined.
  const [loud, ...others] = [
    ...specialTags(ticket),
    ...(hasStatus && !isExpected ? [statusBadge] : []),
    ...originTags(ticket),
  ];
  return (
    <span className={style.tags}>
      {loud?.(false)}
      {others.map((tag) => tag(true))}
      {hasStatus && isExpected && statusBadge(true)}
      {category && <CategoryBadge {...category} />}
      {messageCount > 1 && (
        <span className={style.fact}>{translate('{count} messages', { count: messageCount })}</span>
      )}
      {mailboxLabel && <MailboxTag mailbox={ticket.mailbox} label={mailboxLabel} />}
    </span>
  );
}

/**
 * A badge that lacks only its loudness, which depends on its place once all lists are joined.
 */
type Tag = (quiet: boolean) => ReactNode;

const tag =
  (tone: Tone, words: ReactNode, key: string): Tag =>
  (quiet) => (
    <Badge key={key} tone={tone} quiet={quiet} dot={quiet}>
      {words}
    </Badge>
  );

/** What matters more than where the ticket stands. */
function specialTags({
  deleted,
  priority,
  hotLead,
  draftBy,
  draftNoReply,
  snoozedUntil,
}: TicketListItem): Tag[] {
  // The order is the rank: the first that applies becomes the loud one. Conditions that fail leave
  // false, null or the like in the array, and the filter keeps only the functions.
  return [
    deleted && tag('bad', <DeletedWords {...deleted} />, 'deleted'),
    (priority === 'high' || priority === 'urgent') &&
      tag(priority === 'high' ? 'warn' : 'bad', translate(PRIORITY_LABELS[priority]), 'priority'),
    hotLead && tag('warn', translate('Hot lead'), 'lead'),
    draftBy &&
      tag('mint', draftBy === 'ketto_ai' ? translate('Draft ready') : translate('Draft started'), 'draft'),
    draftNoReply && tag('sky', translate('No reply needed'), 'no-reply'),
    snoozedUntil &&
      tag('lilac', translate('Snoozed until {when}', { when: dueTime(snoozedUntil) }), 'snoozed'),
  ].filter((one) => typeof one === 'function');
}

function originTags({ internal, product, liveChat }: TicketListItem): Tag[] {
  // These come after the status, so one of them is loud only where neither a special tag nor a
  // ranked status precedes it.
  return [
    internal && tag('lilac', translate('Internal'), 'internal'),
    product &&
      tag('mint', translate('From the {product} app', { product: reportProducts[product] }), 'product'),
    liveChat && tag('mint', translate('Live chat'), 'chat'),
  ].filter((one) => typeof one === 'function');
}

function MailboxTag({ mailbox, label }: { mailbox: TicketListItem['mailbox']; label: string }) {
  // The label may be the address, where two mailboxes share a name, so the title is built from the
  // mailbox itself. Without an address it gives the name alone.
  const { name = '', address } = mailbox ?? {};
  const title = address
    ? translate('Came to {name} ({address})', { name, address })
    : translate('Came to {name}', { name });
  return (
    <span className={style.fact} title={title}>
      <Mailbox />
      <span className={text.hidden}>{translate('Mailbox:')}</span>
      <span className={text.clip}>{label}</span>
    </span>
  );
}

function DeletedWords({ at, by }: NonNullable<TicketListItem['deleted']>) {
  // This hook is the reason for a component of its own: called within `specialTags`, it would run
  // for deleted tickets only, and hooks must run in the same order at each draw.
  const when = useAgoText(at);
  return by
    ? translate('Deleted {when} by {name}', { when, name: by.name })
    : translate('Deleted {when}', { when });
}
