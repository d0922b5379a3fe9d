/** What other features add to a message. */
import type { ReactNode } from 'react';
import { ScreenErrorBoundary } from '#web/foundation/ui/screen-error-boundary.tsx';
import { translate } from '#web/foundation/words.ts';
import { cardViews } from '../features.ts';
import type { CardProps, CardView } from '../public/in-chat.ts';
import style from './message-row.module.css';

type InRow = Omit<CardProps<unknown>, 'card'>;
type RowPlace = CardView<unknown>['place'];

const viewsOf = (message: InRow['message'], place: RowPlace) =>
  cardViews.filter(([name, view]) => view.place === place && message[name] !== undefined);

export const isSaidByCard = (message: InRow['message']): boolean => viewsOf(message, 'text').length > 0;

/** A plain function: hundreds of rows have no cards, and each component costs time when a conversation opens. */
export function cardsAt(place: RowPlace, inRow: InRow): ReactNode {
  const views = viewsOf(inRow.message, place);
  if (views.length === 0) return null;
  return (place === 'text' ? views.slice(0, 1) : views).map(([name, { Card }]) => (
    <ScreenErrorBoundary
      key={name}
      instead={<p className={style.deleted}>{translate('This part of the message could not be shown.')}</p>}
    >
      <Card {...inRow} card={inRow.message[name] as never} />
    </ScreenErrorBoundary>
  ));
}
