/** How the sidebar and the phone's Home arrange the person's conversations. */
import type { ChannelGroup, ChatSidebar, Conversation } from '#shared/records/chat.ts';
import type { VavadoSettings } from '#shared/records/settings.ts';

/** The newest message first. */
export function unreadConversations({ channels, direct }: ChatSidebar): Conversation[] {
  const time = ({ lastMessageAt }: Conversation) => lastMessageAt ?? '';
  return [...channels, ...direct]
    .filter(({ unread }) => unread > 0)
    .toSorted((a, b) => (time(a) === time(b) ? 0 : time(a) < time(b) ? 1 : -1));
}

export type SidebarSections = {
  groups: { group: ChannelGroup; channels: Conversation[] }[];
  /** The channels in no group. */
  rest: Conversation[];
};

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

/** Boards are there unless the organization has switched them off. */
export const hasBoards = (settings: VavadoSettings | undefined): boolean => settings?.lumra !== false;

export const hasRecess = (settings: VavadoSettings | undefined): boolean =>
  !settings || settings.recessGames || settings.recessBreathe;
