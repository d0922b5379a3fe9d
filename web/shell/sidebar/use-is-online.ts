import type { Conversation } from '#shared/records/chat.ts';
import { useOnlinePeople } from '#web/foundation/live/presence.ts';
import { useMe } from '#web/foundation/me.tsx';

/** Whether anyone else in a one-to-one conversation has the app open. */
export function useIsOnline(): (conversation: Conversation) => boolean {
  const online = useOnlinePeople();
  const own = useMe().me.membership?.id;
  return ({ kind, members }) =>
    kind === 'direct' && members.some(({ membershipId }) => membershipId !== own && online.has(membershipId));
}
