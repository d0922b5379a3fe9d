/** What the inbox shows is all in its address: a view can be linked to, and a reload changes nothing. */
import { useSearchParams } from 'react-router';
import type { InboxWhose } from '#shared/records/tickets.ts';
import { TICKET_LIMITS, WHOSE_CHOICES } from '#shared/vocabulary/tickets.ts';
import { useCategories, useInboxWhose, useMailboxes } from '#web/foundation/queries.ts';
import { INBOX_VIEWS, type InboxView, type Whose } from './views.ts';

export type InboxPlace = {
  /** `all` has no tab: it shows a client's tickets, or what the assistant found. */
  view: InboxView;
  whose: Whose;
  category: string;
  mailbox: string;
  search: string;
  /** The assistant searched, for each word by itself. */
  byWords: boolean;
  /** A client of the CRM. */
  client: string;
};

/** `saved`: the person's own choice of whose tickets they see, once it is known. */
export function placeOf(address: URLSearchParams, saved?: InboxWhose): InboxPlace {
  const read = (name: string) => address.get(name)?.trim() ?? '';
  const client = read('client');
  const search = read('q').slice(0, TICKET_LIMITS.search);
  const byWords = search !== '' && read('match') === 'words';
  const asked = read('view');
  const shown = INBOX_VIEWS.find(({ value }) => value === asked)?.value;
  const isAll = client !== '' || (byWords && asked === 'all');
  return {
    view: shown ?? (isAll ? 'all' : 'needs_reply'),
    whose: whoseOf(read('who'), client, saved),
    category: read('category'),
    mailbox: read('mailbox'),
    search,
    byWords,
    client,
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

export type ChangePlace = (changes: Partial<Record<AddressPart, string>>) => void;
type AddressPart = 'view' | 'who' | 'category' | 'mailbox' | 'q' | 'match' | 'client';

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
  place.category = unlessGone(place.category, useCategories().data);
  place.mailbox = unlessGone(place.mailbox, useMailboxes().data);
  return { place, saved, isKnown: !needsSaved(address) || !isPending, change };
}

/** Old links may name what was removed since. */
const unlessGone = (id: string, things: readonly { id: string }[] | undefined) =>
  things && !things.some((thing) => thing.id === id) ? '' : id;
