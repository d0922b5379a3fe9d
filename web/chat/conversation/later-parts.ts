/** What other features add to the screen of a conversation: one line for each, here. What is not there yet is not shown. */
import type { ComponentType } from 'react';
import type { Conversation } from '#shared/records/chat.ts';
import { NowPlayingBar } from '#web/files/public/now-playing-bar.tsx';
import type { JumpTarget } from './use-jump.ts';

type OfConversation = { conversation: Conversation };

export type ConversationParts = Partial<{
  /** In the head. */
  ConversationCallButton: ComponentType<OfConversation>;
  /** Behind who somebody is, in a direct conversation's head: whether they are at work. */
  DirectMemberBadge: ComponentType<OfConversation>;
  /** Under the head, while something of the conversation plays. */
  NowPlayingBar: ComponentType<{ conversationId: string }>;
  /** A side panel; the buttons that open it come with it. */
  ConversationFindPanel: ComponentType<
    OfConversation & {
      onClose: () => void;
      onJump: (target: JumpTarget) => void;
      onOpenThread: (rootId: string, replyId?: string) => void;
    }
  >;
  /** The last section of the panel about a channel. */
  ChannelGuests: ComponentType<OfConversation>;
}>;

export const conversationParts: ConversationParts = { NowPlayingBar };
