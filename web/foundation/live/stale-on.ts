/** A query says itself which live events make it stale: `meta: { staleOn: { ticket: true } }`. */
import type { Query } from '@tanstack/react-query';
import type { LiveEvent } from '#shared/records/live-events.ts';

type EventOf<Type, Event = LiveEvent> = Event extends LiveEvent
  ? Type extends Event['type']
    ? Event
    : never
  : never;

/** By the events' types: always, or only when this event concerns the query. */
export type StaleOn = {
  [Type in LiveEvent['type']]?: true | ((event: EventOf<Type>) => boolean);
};

declare module '@tanstack/react-query' {
  interface Register {
    queryMeta: {
      /** The live events after which the answer may be another one; `{}` when there are none. */
      staleOn?: StaleOn;
      /** What it lists counts in the badge of the desktop app. */
      inBadge?: true;
    };
    queryKey: readonly ['varno', ...unknown[]];
  }
}

/** Whether the query names the event. */
export function isStaleOn({ meta }: Pick<Query, 'meta'>, event: LiveEvent): boolean {
  const rule = meta?.staleOn?.[event.type] as true | ((event: LiveEvent) => boolean) | undefined;
  return typeof rule === 'function' ? rule(event) : rule === true;
}

/** They tell of no record. */
const SIGNALS: readonly LiveEvent['type'][] = ['typing', 'presence', 'push', 'popup', 'visitor'];

/** A query that names no events may depend on any. */
export const mayBeStaleOn = ({ meta }: Pick<Query, 'meta'>, { type }: LiveEvent): boolean =>
  !meta?.staleOn && !SIGNALS.includes(type);

/** A message that was there before may only have got a reaction. */
export const isNews = ({ onlyChanged }: { onlyChanged?: true }): boolean => !onlyChanged;
