/** Where the jump box can lead, and what of it answers what was typed. */
import { Compass, Mailbox, Search, TicketIcon, UserRound, UsersRound } from 'lucide-react';
import { type ReactNode, useMemo } from 'react';
import type { Conversation } from '#shared/records/chat.ts';
import type { Person } from '#shared/records/people.ts';
import { openDirect } from '#web/chat/public/queries.ts';
import { ConversationIcon, conversationTitle, useChatSidebar } from '#web/foundation/chat-sidebar.tsx';
import { useOnlinePeople } from '#web/foundation/live/presence.ts';
import { useIsGuest, useMe } from '#web/foundation/me.tsx';
import { placeIcons } from '#web/foundation/place-icons.ts';
import { usePeople, useVavadoSettings } from '#web/foundation/queries.ts';
import { hasBoards } from '#web/foundation/switched-off.ts';
import { translate } from '#web/foundation/words.ts';
import { bestOf, foldLabel } from './jump-score.ts';

/**
 * One row of the jump box. `key` must differ among all rows shown together, as it also tells the
 * box which row is being opened: conversations use their id, people `u-`, places `p-`, and the two
 * rows made from the typed text a fixed word.
 */
export type Candidate = {
  key: string;
  label: string;
  hint: string;
  icon: ReactNode;
  /** The path, which may first have to be made. */
  path: string | (() => Promise<string>);
};
/**
 * `folded` is what gets compared, `label` what gets shown: “Zoë Århus” is matched as “zoe arhus”.
 */
type Known = Candidate & { folded: string };

/**
 * Limits the matches alone. The ticket row and the search row come on top, so ten rows can show.
 */
const MOST_SHOWN = 8;

/** Everything that works for this person: conversations, people whom they may write to, places. */
export function useCandidates(): readonly Known[] {
  const isGuest = useIsGuest();
  const me = useMe().me.membership?.id;
  const side = useChatSidebar().data;
  const { data: people } = usePeople();
  const online = useOnlinePeople();
  const settings = useVavadoSettings().data;
  // The box renders at every letter typed. The memo keeps the list and its folded labels until one
  // of the sources changes.
  return useMemo(() => {
    const direct = side?.direct ?? [];
    // Only conversations of two count here. Someone met in a group alone is still offered as a
    // person, while a partner in a direct conversation is already there through that conversation
    // and would appear twice.
    const met = new Set(direct.filter(({ kind }) => kind === 'direct').flatMap(partnersIn(me)));
    const others = (people ?? []).filter(({ membershipId }) => membershipId !== me && !met.has(membershipId));
    // The order matters: equal scores keep it, and with nothing typed everything scores 1. The
    // first eight of this list are then what the empty box shows, channels before direct
    // conversations, people and places.
    return [
      ...[...(side?.channels ?? []), ...direct].map(asCandidate),
      ...(isGuest ? [] : others.map((person) => personCandidate(person, online.has(person.membershipId)))),
      ...places(isGuest, hasBoards(settings)),
    ].map((candidate) => ({ ...candidate, folded: foldLabel(candidate.label) }));
  }, [isGuest, me, side, people, online, settings]);
}

/**
 * Takes one's own id first, so that the rest can be handed to `flatMap`. With `me` as a, the
 * members a and b give just b.
 */
const partnersIn =
  (me: string | undefined) =>
  ({ members }: Conversation): string[] =>
    members.flatMap(({ membershipId }) => (membershipId === me ? [] : membershipId));

function asCandidate(conversation: Conversation): Candidate {
  const { id, kind, private: isPrivate } = conversation;
  const isChannel = kind === 'channel';
  return {
    key: id,
    label: conversationTitle(conversation),
    hint: isChannel
      ? isPrivate
        ? translate('Private channel')
        : translate('Channel')
      : kind === 'group'
        ? translate('Group')
        : translate('Direct message'),
    icon: <ConversationIcon conversation={conversation} />,
    path: `/app/chat/${id}`,
  };
}

const personCandidate = ({ membershipId, name }: Person, isOnline: boolean): Candidate => ({
  key: `u-${membershipId}`,
  label: name,
  hint: isOnline ? translate('Person · online') : translate('Person'),
  icon: <UserRound />,
  // Runs only once the row is chosen, through `pathOf`; listing people opens no conversation with
  // them.
  path: async () => `/app/chat/${(await openDirect([membershipId])).id}`,
});

/**
 * Guests get notifications and appearance alone. `hasLumra` decides about one more place for
 * members.
 */
function places(isGuest: boolean, hasLumra: boolean): Candidate[] {
  // Renamed with capitals because JSX takes a lower-case tag for an HTML element.
  const { work: Work, inbox: Inbox, lumra: Lumra, notifications: Bell, appearance: Look } = placeIcons;
  const place = (key: string, path: string, label: string, hint: string, icon: ReactNode): Candidate => ({
    key: `p-${key}`,
    label,
    hint,
    icon,
    path,
  });
  const aPlace = translate('Place');
  const aSetting = translate('Settings');
  const forMembers = [
    place('work', '/app', translate('My work'), aPlace, <Work />),
    place('inbox', '/app/inbox', translate('Inbox'), aPlace, <Inbox />),
    ...(hasLumra ? [place('lumra', '/app/lumra', translate('Lumra'), aPlace, <Lumra />)] : []),
    place('channels', '/app/chat', translate('Browse channels'), aPlace, <Compass />),
    place('team', '/app/team', translate('Team'), aSetting, <UsersRound />),
    place('mailboxes', '/app/mailboxes', translate('Mailboxes'), aSetting, <Mailbox />),
  ];
  return [
    ...(isGuest ? [] : forMembers),
    place(
      'notifications',
      '/app/notifications',
      translate('Notifications'),
      translate('Browser and email'),
      <Bell />,
    ),
    place('appearance', '/app/appearance', translate('Appearance'), translate('Theme, text size'), <Look />),
  ];
}

/** The rows for what was typed: a ticket by its number first, everything else by the search at last. */
export function rowsFor(typed: string, candidates: readonly Known[], isGuest: boolean): Candidate[] {
  // Spaces alone count as nothing typed.
  const text = typed.trim();
  const best = bestOf(candidates, text, MOST_SHOWN);
  // Both “42” and “#42” give 42. A text with anything else in it, or with more than 12 digits,
  // gives no ticket row, and guests never get one.
  const number = isGuest ? undefined : /^#?(\d{1,12})$/.exec(text)?.[1];
  // A single character is too little for the search row: “7” brings the ticket row and the
  // matching labels only.
  return [...(number ? [ticketRow(number)] : []), ...best, ...(text.length >= 2 ? [searchRow(text)] : [])];
}

/**
 * Nothing checks here that the ticket exists: the row leads to the search for its number. The sign
 * is encoded on the way, as `%2342` for 42; bare, it would begin the fragment of the address and
 * the query would be empty.
 */
const ticketRow = (number: string): Candidate => ({
  key: 'ticket',
  label: translate('Ticket #{number}', { number }),
  hint: translate('Find this ticket'),
  icon: <TicketIcon />,
  path: searchPath(`#${number}`),
});

const searchRow = (text: string): Candidate => ({
  key: 'search',
  label: translate('Search everything for “{text}”', { text }),
  hint: translate('Tickets and messages'),
  icon: <Search />,
  path: searchPath(text),
});

/** The field may cut a sign of two units in half. */
const searchPath = (text: string) => `/app/search?q=${encodeURIComponent(text.toWellFormed())}`;

/**
 * Being async, it gives a promise for both kinds of path, and a conversation that cannot be opened
 * becomes a rejection for the caller to handle.
 */
export const pathOf = async ({ path }: Candidate): Promise<string> =>
  typeof path === 'string' ? path : path();
