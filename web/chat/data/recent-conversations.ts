/** Inside the phone app, the system suggests the conversations that somebody used last whenever they share something. */
import { useEffect } from 'react';
import type { ChatSidebar, Conversation } from '#shared/records/chat.ts';
import { newestFirst } from '#web/foundation/chat-sidebar.tsx';
import { nativeHost } from '#web/foundation/host.ts';
import { useMe } from '#web/foundation/me.tsx';

const REMEMBER_RECENT_COUNT = 8;

/** Organizations whose conversations this page has told of. */
const told = new Set<string>();

export function useRememberRecentConversations(side: ChatSidebar | undefined): void {
  const { organization, membership } = useMe().me;
  const [orgId, ownId] = [organization?.id, membership?.id];
  useEffect(() => {
    if (!nativeHost?.remember || !side || !orgId || told.has(orgId)) return;
    told.add(orgId);
    const recent = newestFirst([...side.channels, ...side.direct])
      .filter(({ lastMessageAt }) => lastMessageAt !== null)
      .slice(0, REMEMBER_RECENT_COUNT);
    // The last one told of is suggested first.
    for (const conversation of recent.toReversed()) rememberConversation(conversation, ownId, orgId);
  }, [side, orgId, ownId]);
}

/** Nobody misses a suggestion that did not come. */
export function rememberConversation(
  { id: conversationId, title, kind, members }: Conversation,
  ownId: string | undefined,
  orgId?: string,
): void {
  if (kind === 'ticket') return;
  const people = members.filter(({ membershipId }) => membershipId !== ownId);
  nativeHost?.remember?.({ ...(orgId && { orgId }), conversationId, title, kind, people }).catch(() => {});
}
