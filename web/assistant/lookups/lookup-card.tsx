import type { ComponentType } from 'react';
import type { LookupTool } from '#shared/rules/sibbo-lookups.ts';
import { CalendarCard } from './calendar-card.tsx';
import type { CardProps } from './card-props.ts';
import { ClientCard } from './client-card.tsx';
import { FilesFoundCard } from './files-found-card.tsx';
import { FreeTimeCard } from './free-time-card.tsx';
import { MeetingsFoundCard } from './meetings-found-card.tsx';
import { MoneyOwedCard } from './money-owed-card.tsx';
import { PromisesCard } from './promises-card.tsx';
import { TasksCard } from './tasks-card.tsx';
import { TicketsCard } from './tickets-card.tsx';

/** Of the others, the answer's own words tell. */
const CARDS: { readonly [Tool in LookupTool]?: ComponentType<CardProps<Tool>> } = {
  'crm.client': ClientCard,
  'crm.money': MoneyOwedCard,
  'crm.tasks': TasksCard,
  'calendar.events': CalendarCard,
  'calendar.free': FreeTimeCard,
  'files.search': FilesFoundCard,
  'meetings.search': MeetingsFoundCard,
  'promises.open': PromisesCard,
  'tickets.search': TicketsCard,
};

/** What a look-up found, under the answer that speaks of it. */
export function LookupCard(props: CardProps) {
  const Card = CARDS[props.card.tool] as ComponentType<CardProps> | undefined;
  return Card && <Card {...props} />;
}
