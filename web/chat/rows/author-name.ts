/*
 * Gives a message's writer a name, with "Email" or "Former member" where `writerName` has none.
 */
import type { ChatMessage } from '#shared/records/chat.ts';
import { writerName } from '#shared/vocabulary/chat-messages.ts';
import { translate } from '#web/foundation/words.ts';

export const authorName = (message: ChatMessage): string =>
  writerName(message) ?? (message.kind === 'email' ? translate('Email') : translate('Former member'));
