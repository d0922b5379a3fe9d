/*
 * Lays the person's pending wishes over a message's reactions and offers the ways to change them.
 * `pick` starts from a bare emoji, finds its entry and goes through `toggle`, which asks for the
 * opposite of `mine`. Neither waits for the server: the wish redraws whoever uses the hook, and a
 * failure goes to the toast.
 */
import { useSyncExternalStore } from 'react';
import type { ChatMessage, ChatReaction } from '#shared/records/chat.ts';
import { plainEmoji } from '#shared/vocabulary/chat.ts';
import { useMe } from '#web/foundation/me.tsx';
import { useFailureToast } from '#web/foundation/ui/use-action.ts';
import { messageReactions } from './message-reactions.ts';
import { setReaction, subscribeWishes, wishesFor, withWishes } from './own-reactions.ts';
import type { ReactionKey } from './queries.ts';
import { countReactionUse } from './quick-reactions.ts';

/** The message's reactions as the person sees them, and what they can do with them. */
export function useReactions(message: ChatMessage) {
  const { membership, user } = useMe().me;
  const tellFailure = useFailureToast();
  const wished = useSyncExternalStore(subscribeWishes, () => wishesFor(message.id));
  const me = { membershipId: membership?.id ?? '', name: user.displayName };
  const reactions = withWishes(messageReactions(message), wished, me);

  const toggle = ({ reaction, emoji, mine }: ReactionKey & Pick<ChatReaction, 'mine'>) =>
    void setReaction(message, { reaction, emoji }, !mine).catch(tellFailure);
  // Compares plain emoji, so either form of the heart finds the existing entry and keeps its name.
  const entryOf = (emoji: string) =>
    reactions.find((one) => plainEmoji(one.emoji) === plainEmoji(emoji)) ?? {
      reaction: null,
      emoji,
      mine: false,
    };
  return {
    reactions,
    toggle,
    isMine: (emoji: string) => entryOf(emoji).mine,
    /** Adds the emoji, or takes it back. */
    pick: (emoji: string) => {
      const entry = entryOf(emoji);
      // Taking back is not a use and must not move the emoji forward in `quickReactions`.
      if (!entry.mine) countReactionUse(entry.emoji);
      toggle(entry);
    },
  };
}
