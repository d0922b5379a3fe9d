import { PRIORITY_LABELS } from '#shared/vocabulary/tickets.ts';
import text from '#web/foundation/look/text.module.css';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { translate } from '#web/foundation/words.ts';
import type { CardProps } from './card-props.ts';
import { LookupFrame, LookupRow, LookupRows } from './frame.tsx';

/** The tickets that an answer speaks of. */
export const TicketsCard = ({ card: { data }, onLeave }: CardProps<'tickets.search'>) => (
  <LookupFrame title={translate('Tickets')}>
    <LookupRows rows={data.tickets} none={translate('No tickets.')}>
      {({ id, number, subject, customer, priority }) => (
        <LookupRow
          key={id}
          title={`#${number} ${subject}`}
          detail={customer}
          to={`/app/tickets/${id}`}
          onLeave={onLeave}
        >
          {priority !== 'normal' && (
            <Badge tone={priority === 'urgent' ? 'bad' : priority === 'high' ? 'warn' : undefined}>
              {translate(PRIORITY_LABELS[priority])}
            </Badge>
          )}
        </LookupRow>
      )}
    </LookupRows>
    {data.more && <p className={text.muted}>{translate('+ more')}</p>}
  </LookupFrame>
);
