/** What the inbox shows is all in its address: a view can be linked to, and a reload changes nothing. */
import { useSearchParams } from 'react-router';
import type { InboxWhose } from '#shared/records/tickets.ts';
import type { TicketListQuery } from '#shared/rules/tickets.ts';
import { TICKET_LIMITS, WHOSE_CHOICES } from '#shared/vocabulary/tickets.ts';
import { useCategories, useInboxWhose, useMailboxes } from '#web/foundation/queries.ts';
import { INBOX_VIEWS, type InboxView, type Whose } from './views.ts';

/**
 * What narrows a view, each under its name in the address. A new filter begins here and in the rule of the list's request; the
 * compiler then asks for the rest.
 */
const INBOX_FILTERS = [
  'q',
  /** `words`: the assistant searched, for each word by itself. */
  'match',
  'category',
  'mailbox',
  /** A client of the CRM. */
  'client',
] as const satisfies readonly (keyof TicketListQuery | 'client')[];
export type InboxFilter = (typeof INBOX_FILTERS)[number];

/** Empty texts narrow nothing. */
type InboxFilters = Record<InboxFilter, string>;
const filtersFrom = (read: (name: InboxFilter) => string) =>
  Object.fromEntries(INBOX_FILTERS.map((name) => [name, read(name)])) as InboxFilters;
export const NO_FILTERS: Readonly<InboxFilters> = filtersFrom(() => '');

export type InboxPlace = {
  /** `all` has no tab: it shows a client's tickets, or what the assistant found. */
  view: InboxView;
  whose: Whose;
  filters: InboxFilters;
};

export const isNarrowed = ({ filters }: InboxPlace): boolean => Object.values(filters).some(Boolean);

/** `saved`: the person's own choice of whose tickets they see, once it is known. */
export function placeOf(address: URLSearchParams, saved?: InboxWhose): InboxPlace {
  const read = (name: string) => address.get(name)?.trim() ?? '';
  const filters = filtersFrom(read);
  filters.q = filters.q.slice(0, TICKET_LIMITS.search);
  if (!filters.q || filters.match !== 'words') filters.match = '';
  const asked = read('view');
  const shown = INBOX_VIEWS.find(({ value }) => value === asked)?.value;
  const isAll = filters.client || (filters.match && asked === 'all');
  return {
    view: shown ?? (isAll ? 'all' : 'needs_reply'),
    whose: whoseOf(read('who'), filters.client, saved),
    filters,
  };
}

function whoseOf(who: string, client: string, saved?: InboxWhose): Whose {
  const own = saved?.whose ?? 'me';
  // Which people that are is saved, not in the address, which may be a colleague's.
  if (who === 'people') return own;
  const isKnown = WHOSE_CHOICES.some((choice) => choice === who) || /^[\da-f-]{36}$/i.test(who);
  if (isKnown) return who;
  return client ? 'all' : own;
}

/** Whether one has to know whose tickets the person chose to see. */
export function needsSaved(address: URLSearchParams): boolean {
  const who = address.get('who');
  return who ? who === 'people' : !address.get('client');
}

export type ChangePlace = (changes: Partial<Record<'view' | 'who' | InboxFilter, string>>) => void;

export function useInboxPlace() {
  const [address, setAddress] = useSearchParams();
  const { data: saved, isPending } = useInboxWhose();
  const change: ChangePlace = (changes) => {
    // The address itself: leaving the search box and pressing a tab can be one step.
    const next = new URLSearchParams(window.location.search);
    for (const [name, value] of Object.entries(changes)) {
      if (value) next.set(name, value);
      else next.delete(name);
    }
    setAddress(next, { replace: true });
  };
  const place = placeOf(address, saved);
  const { filters } = place;
  filters.category = unlessGone(filters.category, useCategories().data);
  filters.mailbox = unlessGone(filters.mailbox, useMailboxes().data);
  return { place, saved, isKnown: !needsSaved(address) || !isPending, change };
}

/** Old links may name what was removed since. */
const unlessGone = (id: string, things: readonly { id: string }[] | undefined) =>
  things && !things.some((thing) => thing.id === id) ? '' : id;
