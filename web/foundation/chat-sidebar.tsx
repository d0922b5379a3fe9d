/** The person's conversations, as the sidebar, the phone's Home and many pickers show them. */
import { useQuery } from '@tanstack/react-query';
import { Hash, Lock, MessageCircle, TicketIcon, UsersRound } from 'lucide-react';
import { useEffect } from 'react';
import type { ChannelGroup, ChatSidebar, Conversation } from '#shared/records/chat.ts';
import { writeHomeCache } from './device/home-cache.ts';
import { useFirstDrawn } from './first-moments.tsx';
import { useMe } from './me.tsx';
import { chatSidebarQuery, loadedSidebar } from './queries.ts';

export function useChatSidebar() {
  const { user, organization } = useMe().me;
  return useQuery(chatSidebarQuery({ userId: user.id, organizationId: organization?.id ?? '' }));
}

/** The page's first answer is asked for before anybody knows whose it is. The device keeps the later ones as they come. */
export function useKeepFirstSidebar(): void {
  const { user, organization } = useMe().me;
  const [userId, organizationId] = [user.id, organization?.id ?? ''];
  // `dataUpdatedAt` is 0 until the query holds an answer, so this turns true once and stays so
  // through later refreshes.
  const hasCome = useChatSidebar().dataUpdatedAt > 0;
  const isDrawn = useFirstDrawn();
  // Runs once both conditions hold, and again for another person or organization. The sidebar
  // itself is no dependency, so a refreshed answer does not start a second write from here.
  useEffect(() => {
    const side = loadedSidebar();
    if (hasCome && isDrawn && side) writeHomeCache({ userId, organizationId }, side);
  }, [hasCome, isDrawn, userId, organizationId]);
}

export const conversationTitle = ({ kind, title }: { kind: string; title: string }): string =>
  kind === 'channel' ? `#${title}` : title;

export function ConversationIcon({ conversation }: { conversation: Pick<Conversation, 'kind' | 'private'> }) {
  const { kind, private: isPrivate } = conversation;
  if (kind === 'channel') return isPrivate ? <Lock /> : <Hash />;
  if (kind === 'group') return <UsersRound />;
  return kind === 'ticket' ? <TicketIcon /> : <MessageCircle />;
}

/**
 * Channels and direct conversations are merged before sorting, so the two kinds mix by time. An
 * `unread` of 0 leaves a conversation out.
 */
export const unreadConversations = ({ channels, direct }: ChatSidebar): Conversation[] =>
  newestFirst([...channels, ...direct].filter(({ unread }) => unread > 0));

/** By their last message. Those without one come last. */
export function newestFirst(conversations: readonly Conversation[]): Conversation[] {
  // Times are compared as strings, which gives the order in time only while they all share one
  // format and time zone.
  const time = ({ lastMessageAt }: Conversation) => lastMessageAt ?? '';
  // `toSorted` copies, so the caller's list, which may belong to the query cache, is not
  // reordered. Conversations with equal times keep their order.
  return conversations.toSorted((a, b) => (time(a) === time(b) ? 0 : time(a) < time(b) ? 1 : -1));
}

export type SidebarSections = {
  groups: { group: ChannelGroup; channels: Conversation[] }[];
  /** The channels in no group. */
  rest: Conversation[];
};

/**
 * Channels a, b, c with one group listing b and x give that group [b] and leave a and c in `rest`:
 * an id without a channel is passed over. A group keeps its own order of ids, while `rest` keeps
 * the order of `channels`. A group whose channels are all unknown still appears, with an empty
 * list, and a channel named by two groups appears in both.
 */
export function sidebarSections({ channels, groups = [] }: ChatSidebar): SidebarSections {
  const byId = new Map(channels.map((channel) => [channel.id, channel]));
  const grouped = new Set(groups.flatMap(({ conversationIds }) => conversationIds));
  return {
    groups: groups.map((group) => ({
      group,
      channels: group.conversationIds.flatMap((id) => byId.get(id) ?? []),
    })),
    rest: channels.filter(({ id }) => !grouped.has(id)),
  };
}
