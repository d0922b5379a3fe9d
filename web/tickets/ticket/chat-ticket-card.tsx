/*
 * Draws a shared ticket as a card inside a chat: its title with a link, then its status, priority,
 * holder and customer, and a button to its discussion. A reader without access gets one neutral
 * line in its place. The card keeps no state and calls no queries itself; what it shows comes from
 * `card`, and opening the discussion is left to the caller.
 */
import { MessageSquareText, TicketIcon } from 'lucide-react';
import { Link } from 'react-router';
import type { TicketCard } from '#shared/records/ticket-card.ts';
import { PRIORITY_LABELS } from '#shared/vocabulary/tickets.ts';
import type { CardProps } from '#web/chat/public/in-chat.ts';
import { PRIORITY_TONES, StatusBadge } from '#web/foundation/badges.tsx';
import look from '#web/foundation/look/card.module.css';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate } from '#web/foundation/words.ts';
import style from './chat-ticket-card.module.css';

type ChatTicketCardProps = Pick<CardProps<TicketCard>, 'card' | 'onOpenDiscussion'>;

/** A ticket that was shared into the conversation, as it stands now. */
export function ChatTicketCard({ card, onOpenDiscussion }: ChatTicketCardProps) {
  // Must come before the fields are read: a hidden card gives away neither number nor subject.
  if (!card.visible) {
    return (
      <p className={style.hidden}>
        <TicketIcon />
        {translate('A ticket you don’t have access to')}
      </p>
    );
  }
  const { id, number, subject, status, priority, assignee, internal, customer, discussion } = card;
  // The count decides the wording of the button: 0 invites a first message, 3 gives "Open
  // discussion (3)".
  const { replies: n } = discussion;
  // A finished ticket gets its own "Resolved" badge instead of the usual status badge, and normal
  // priority is left out, so that just the unusual ones stand out. Names and subjects use
  // `dir="auto"` because they may be written in either direction. Without `onOpenDiscussion` there
  // is no button.
  return (
    <article
      aria-label={translate('Ticket #{number}: {subject}', { number, subject })}
      className={classes(look.card, style.card, status === 'done' && style.done)}
    >
      <p className={classes(look.title, style.title)}>
        <TicketIcon />
        <Link to={`/app/tickets/${id}`} dir="auto">
          {subject}
        </Link>
        <span>#{number}</span>
      </p>
      <p className={style.facts}>
        {status === 'done' ? (
          <Badge tone="good" dot>
            {translate('Resolved')}
          </Badge>
        ) : (
          <StatusBadge status={status} internal={internal} />
        )}
        {priority !== 'normal' && (
          <Badge tone={PRIORITY_TONES[priority]}>{translate(PRIORITY_LABELS[priority])}</Badge>
        )}
        {assignee ? (
          <span>
            {translate('With')} <b dir="auto">{assignee.name}</b>
          </span>
        ) : (
          <span className={text.muted}>{translate('Not given to anyone')}</span>
        )}
        <span dir="auto">{internal ? translate('Internal ticket') : customer}</span>
      </p>
      {onOpenDiscussion && (
        <Button
          variant="secondary"
          size="sm"
          icon={<MessageSquareText />}
          onClick={() => onOpenDiscussion(card)}
        >
          {n > 0 ? translate('Open discussion ({n})', { n }) : translate('Discuss this ticket')}
        </Button>
      )}
    </article>
  );
}
