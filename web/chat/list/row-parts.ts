/**
 * What the other folders of team chat put into the rows of messages: one line for each, here. What is not there yet is
 * not shown.
 */
import type { ComponentType } from 'react';
import type { ChatMessage, TicketCard } from '#shared/records/chat.ts';
import type { TempLink } from '#shared/records/files.ts';
import { ChatTicketCard } from '../composer/chat-ticket-card.tsx';
import { MessageEditForm } from '../composer/message-edit-form.tsx';
import type { RowConversation } from './message-row.tsx';

export type RowParts = Partial<{
  /**
   * The buttons and the menu of a message, mounted when the row is first pointed at or reached with the keys. The
   * callbacks are there only when the message can be edited, answered, or has a thread to open.
   */
  MessageActions: ComponentType<{
    message: ChatMessage;
    conversation: RowConversation;
    onEdit?: (() => void) | undefined;
    onReply?: (() => void) | undefined;
    onOpenThread?: (() => void) | undefined;
  }>;
  /** In place of the text while its writer changes it. */
  MessageEditForm: ComponentType<{ message: ChatMessage; onDone: () => void }>;
  TempLinkCard: ComponentType<{ link: TempLink; message: ChatMessage }>;
  ChatTicketCard: ComponentType<{ card: TicketCard; onOpenDiscussion?: (() => void) | undefined }>;
  ReactionBar: ComponentType<{ message: ChatMessage; isLocked: boolean }>;
}>;

export const rowParts: RowParts = { ChatTicketCard, MessageEditForm };
