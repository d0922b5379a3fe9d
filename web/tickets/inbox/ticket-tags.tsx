import { Mailbox } from 'lucide-react';
import type { TicketListItem } from '#shared/records/tickets.ts';
import { reportProducts } from '#shared/vocabulary/products.ts';
import { PRIORITY_LABELS } from '#shared/vocabulary/tickets.ts';
import { useAgoText } from '#web/foundation/ago.tsx';
import { CategoryBadge, StatusBadge } from '#web/foundation/badges.tsx';
import { dueTime } from '#web/foundation/format.ts';
import text from '#web/foundation/look/text.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { translate } from '#web/foundation/words.ts';
import { waitingOnLabel } from '../status/waiting-on.ts';
import style from './ticket-row.module.css';

type TicketTagsProps = {
  ticket: TicketListItem;
  /** Of views that hold tickets in several states. */
  showsStatus: boolean;
  mailboxLabel: string | null;
};

/** What is special about a ticket, in a few words each. */
export function TicketTags({ ticket, showsStatus, mailboxLabel }: TicketTagsProps) {
  const { status, automatic, internal, priority, product, category, snoozedUntil, messageCount } = ticket;
  const waiting = waitingOnLabel(ticket, useMe().me.membership?.id);
  return (
    <span className={style.tags}>
      {mailboxLabel && <MailboxTag mailbox={ticket.mailbox} label={mailboxLabel} />}
      {(waiting || showsStatus) && <StatusBadge {...{ status, automatic, internal, waiting }} />}
      {ticket.deleted && <DeletedBadge {...ticket.deleted} />}
      {(priority === 'high' || priority === 'urgent') && (
        <Badge tone={priority === 'high' ? 'warn' : 'bad'}>{translate(PRIORITY_LABELS[priority])}</Badge>
      )}
      {internal && <Badge tone="lilac">{translate('Internal')}</Badge>}
      {product && (
        <Badge tone="mint">{translate('From the {product} app', { product: reportProducts[product] })}</Badge>
      )}
      {ticket.liveChat && <Badge tone="mint">{translate('Live chat')}</Badge>}
      {ticket.hotLead && <Badge tone="warn">{translate('Hot lead')}</Badge>}
      {ticket.draftBy && (
        <Badge tone="mint">
          {ticket.draftBy === 'ketto_ai' ? translate('Draft ready') : translate('Draft started')}
        </Badge>
      )}
      {ticket.draftNoReply && <Badge tone="sky">{translate('No reply needed')}</Badge>}
      {snoozedUntil && (
        <Badge tone="lilac">{translate('Snoozed until {when}', { when: dueTime(snoozedUntil) })}</Badge>
      )}
      {category && <CategoryBadge {...category} />}
      {messageCount > 1 && (
        <span className={style.fact}>{translate('{count} messages', { count: messageCount })}</span>
      )}
    </span>
  );
}

function MailboxTag({ mailbox, label }: { mailbox: TicketListItem['mailbox']; label: string }) {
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

function DeletedBadge({ at, by }: NonNullable<TicketListItem['deleted']>) {
  const when = useAgoText(at);
  return (
    <Badge tone="bad">
      {by
        ? translate('Deleted {when} by {name}', { when, name: by.name })
        : translate('Deleted {when}', { when })}
    </Badge>
  );
}
