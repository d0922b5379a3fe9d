import { useMutation } from '@tanstack/react-query';
import { useState } from 'react';
import { useNavigate } from 'react-router';
import type { Conversation } from '#shared/records/chat.ts';
import type { GameInvitation, GroupGameInvitation, GroupGameOptions } from '#shared/rules/games.ts';
import { type GroupGameKind, groupGames } from '#shared/vocabulary/games.ts';
import { postCard } from '#web/chat/public/post-card.ts';
import { buildShareTargets, resolveShareTarget } from '#web/chat/public/share-targets.ts';
import { useChatSidebar } from '#web/foundation/chat-sidebar.tsx';
import { useMe } from '#web/foundation/me.tsx';
import { notePlace } from '#web/foundation/note-place.ts';
import { usePeople } from '#web/foundation/queries.ts';
import { attemptsByName, sendOnce } from '#web/foundation/send-once.ts';
import { type GameKind, isGroupGame } from '../catalogue.ts';
import { readRecessTimeAgain, useRecessTime, useWholeConversation } from '../queries.ts';
import { isRecessTimeUsedUp } from '../time/recess-time.tsx';
import { type GamePlace, isForGames, placeIn } from './game-place.ts';

export const FIRST_TO_JOIN = 'open';

type Choice = {
  kind: GameKind | null;
  /** A membership, or `FIRST_TO_JOIN`. */
  opponentId: string;
  /** Of a group game. */
  options: GroupGameOptions;
  /** The key of a place that was chosen here. */
  place: string;
};

const firstOptions: Partial<Record<GroupGameKind, GroupGameOptions>> = {
  place: { difficulty: 'easy' },
  cages: { size: 4 },
  trivia: { set: 'general' },
};
const optionsFor = (kind: GameKind | null) => (kind && isGroupGame(kind) && firstOptions[kind]) || {};

/** What goes into the message. */
type InvitationPart = { game: GameInvitation } | { groupGame: GroupGameInvitation };

/**
 * All that the dialog's tabs share: what is chosen, where it goes, and sending it. `given`: the conversation in which the
 * dialog was opened; without one, the person chooses.
 */
export function useInvitation(
  given: Conversation | undefined,
  firstKind: GameKind | null,
  onClose: () => void,
) {
  const ownId = useMe().me.membership?.id;
  const side = useChatSidebar();
  const people = usePeople().data?.filter(({ guest }) => !guest) ?? [];
  const { data: time } = useRecessTime();
  const navigate = useNavigate();
  const [choice, setChoice] = useState<Choice>({
    kind: firstKind,
    opponentId: FIRST_TO_JOIN,
    options: optionsFor(firstKind),
    place: '',
  });
  const change = (changed: Partial<Choice>) =>
    setChoice((old) => ({
      ...old,
      ...(changed.kind !== undefined && { options: optionsFor(changed.kind) }),
      ...(changed.place !== undefined && { opponentId: FIRST_TO_JOIN }),
      ...changed,
    }));

  const targets = given ? [] : buildShareTargets(side.data, people, ownId).filter(isForGames);
  const target = targets.find(({ key }) => key === choice.place);
  const chosen = target?.kind === 'conversation' ? target.conversation : undefined;
  const { data: whole } = useWholeConversation(given ? undefined : chosen);
  const conversation = given ?? whole ?? chosen;
  const place: GamePlace | null = conversation
    ? placeIn(conversation, people, ownId)
    : target?.kind === 'person'
      ? { other: target.person, opponents: [] }
      : null;

  const isOneToOne = place !== null && (place.conversation?.kind ?? 'direct') === 'direct';
  const isAllowed = (kind: GameKind) => !(isOneToOne && isGroupGame(kind) && groupGames[kind].min > 2);
  // What cannot be played in the place is not chosen any more, also when another place follows.
  if (choice.kind && !isAllowed(choice.kind)) change({ kind: null });

  const [attemptsAt] = useState(attemptsByName);
  const sending = useMutation({
    mutationFn: async (part: InvitationPart) => {
      const into = given ?? (target && (await resolveShareTarget(target)));
      if (!into) return undefined;
      // Another game, or another place, is the same invitation. A break is something else.
      const isBreak = 'groupGame' in part && part.groupGame.kind === 'break';
      await sendOnce(
        attemptsAt(isBreak ? 'break' : 'game'),
        { conversationId: into.id, ...part },
        ({ conversationId, ...card }) => postCard(conversationId, card),
      );
      return into;
    },
    onMutate: notePlace,
    onSuccess: (into, _, isStillHere) => {
      void readRecessTimeAgain();
      onClose();
      if (into && !given && isStillHere()) void navigate(`/app/chat/${into.id}`);
    },
  });
  return {
    choice,
    change,
    isAllowed,
    /** Places to choose from. Null: the place is given. */
    targets: given ? null : targets,
    /** Null until one is chosen. */
    place,
    isOneToOne,
    /** Whether something new can be posted there now. */
    canPost: place !== null && !isRecessTimeUsedUp(time),
    isSending: sending.isPending,
    error: sending.error,
    send: (part: InvitationPart) => sending.mutate(part),
  };
}

export type Invitation = ReturnType<typeof useInvitation>;

export function partOf({ kind, opponentId, options }: Choice, isOneToOne: boolean): InvitationPart | null {
  if (!kind) return null;
  if (isGroupGame(kind)) return { groupGame: { kind, options } };
  const isOpen = isOneToOne || opponentId === FIRST_TO_JOIN;
  return { game: { kind, opponentId: isOpen ? null : opponentId } };
}
