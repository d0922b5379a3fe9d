/**
 * What the other folders of team chat put into the rows of messages: one line for each, here. What is not there yet is
 * not shown.
 */
import type { ComponentType } from 'react';
import type { ChatMessage, TicketCard } from '#shared/records/chat.ts';
import type { TempLink } from '#shared/records/files.ts';
import { ChatTicketCard } from '../composer/chat-ticket-card.tsx';
import { MessageEditForm } from '../composer/message-edit-form.tsx';
import { MessageActions } from '../conversation/message-actions.tsx';
import { TempLinkCard } from '../links/temp-link-card.tsx';
import type { RowConversation } from './message-row.tsx';

type InRow = { message: ChatMessage; conversation: RowConversation };

export type RowParts = Partial<{
  /**
   * The buttons and the menu of a message that is not deleted. They are mounted when the row is first pointed at or
   * reached with the keys, and stay. `onReply` and `onOpenThread` are there when the message can be answered so.
   */
  MessageActions: ComponentType<
    InRow & {
      onEdit: () => void;
      onReply?: (() => void) | undefined;
      onOpenThread?: (() => void) | undefined;
    }
  >;
  /** In place of the text while its writer changes it. */
  MessageEditForm: ComponentType<{ message: ChatMessage; onDone: () => void }>;
  TempLinkCard: ComponentType<{ link: TempLink; message: ChatMessage }>;
  ChatTicketCard: ComponentType<{ card: TicketCard; onOpenDiscussion?: (() => void) | undefined }>;
  ReactionBar: ComponentType<InRow>;
}>;

/** A card that some messages carry. `text`: it stands in place of their text; else below it. */
export type RowCard = {
  instead?: 'text';
  isOn: (message: ChatMessage) => boolean;
  Card: ComponentType<InRow>;
};

export const rowParts: RowParts = { ChatTicketCard, MessageActions, MessageEditForm, TempLinkCard };

/** In the order in which they stand; of those in place of the text the first counts. */
export const rowCards: readonly RowCard[] = [];
