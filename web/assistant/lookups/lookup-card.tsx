import type { ComponentType } from 'react';
import type { LookupTool } from '#shared/rules/sibbo-lookups.ts';
import { CalendarCard } from './calendar-card.tsx';
import type { CardProps } from './card-props.ts';
import { FreeTimeCard } from './free-time-card.tsx';
import { MeetingsFoundCard } from './meetings-found-card.tsx';
import { PromisesCard } from './promises-card.tsx';
import { TicketsCard } from './tickets-card.tsx';

/** Of the others, the answer's own words tell. */
const CARDS: { readonly [Tool in LookupTool]?: ComponentType<CardProps<Tool>> } = {
  'calendar.events': CalendarCard,
  'calendar.free': FreeTimeCard,
  'meetings.search': MeetingsFoundCard,
  'promises.open': PromisesCard,
  'tickets.search': TicketsCard,
};

/** What a look-up found, under the answer that speaks of it. */
export function LookupCard(props: CardProps) {
  const Card = CARDS[props.card.tool] as ComponentType<CardProps> | undefined;
  return Card && <Card {...props} />;
}
