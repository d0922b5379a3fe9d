/** What other features add to the rows of messages: one line for each, here. What is not there yet is not shown. */
import type { ComponentType } from 'react';
import type { ChatMessage } from '#shared/records/chat.ts';
import type { RowConversation } from './row-conversation.ts';

export type RowCardProps = { message: ChatMessage; conversation: RowConversation };

export type RowCard = {
  /**
   * `text`: in place of the text, like polls, calls and games; of several the first counts. `message`: between the text
   * and the files, like GIFs and forwarded messages. `foot`: at the end, also when the message was deleted, like reactions.
   */
  place: 'text' | 'message' | 'foot';
  isOn: (message: ChatMessage) => boolean;
  Card: ComponentType<RowCardProps>;
};

export const rowCards: readonly RowCard[] = [];
