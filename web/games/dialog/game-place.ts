/** Where a game is posted, and who could play there. */
import type { Conversation } from '#shared/records/chat.ts';
import type { NamedPerson, Person } from '#shared/records/people.ts';
import { canRead } from '#shared/vocabulary/chat-readers.ts';
import type { ShareTarget } from '#web/chat/public/share-targets.ts';

export type GamePlace = {
  /** Not there yet for somebody to whom the person has never written. */
  conversation?: Conversation;
  /** The only one who can take an invitation: nobody is chosen then. */
  other?: NamedPerson;
  /** Who can be invited by name. */
  opponents: readonly NamedPerson[];
};

/** `people`: the whole team. */
export function placeIn(
  conversation: Conversation,
  people: readonly Person[],
  ownId: string | undefined,
): GamePlace {
  const { kind, members } = conversation;
  const others = members.filter(({ membershipId, guest }) => membershipId !== ownId && !guest);
  if (kind === 'direct') return { conversation, ...(others[0] && { other: others[0] }), opponents: [] };
  if (kind !== 'channel') return { conversation, opponents: others };
  // Whoever cannot read a private channel would never see the game.
  const opponents = people.filter(
    ({ membershipId, guest }) => membershipId !== ownId && !guest && canRead(membershipId, conversation),
  );
  return { conversation, opponents };
}

/** Nobody else can join where only the person reads, and guests do not play. Lists of channels leave their people out. */
export const hasPlayers = ({ kind, members }: Conversation): boolean =>
  kind === 'channel' || (kind !== 'ticket' && members.filter(({ guest }) => !guest).length > 1);

export const isForGames = (target: ShareTarget): boolean =>
  target.kind === 'conversation' ? hasPlayers(target.conversation) : target.kind === 'person';
