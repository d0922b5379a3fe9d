import { useQuery } from '@tanstack/react-query';
import { Hash, Lock, MessageCircle, TicketIcon, UsersRound } from 'lucide-react';
import type { Conversation } from '#shared/records/chat.ts';
import { chatSidebarQuery } from './queries.ts';

export const useChatSidebar = () => useQuery(chatSidebarQuery);

export const conversationTitle = ({ kind, title }: Pick<Conversation, 'kind' | 'title'>): string =>
  kind === 'channel' ? `#${title}` : title;

export function ConversationIcon({ conversation }: { conversation: Pick<Conversation, 'kind' | 'private'> }) {
  const { kind, private: isPrivate } = conversation;
  if (kind === 'channel') return isPrivate ? <Lock /> : <Hash />;
  if (kind === 'group') return <UsersRound />;
  return kind === 'ticket' ? <TicketIcon /> : <MessageCircle />;
}
