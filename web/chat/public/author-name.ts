/*
 * Gives a message without a writer's name "Email" or "Former member"; an empty name stays.
 */
import { writerName } from '#shared/vocabulary/chat-messages.ts';
import { translate } from '#web/foundation/words.ts';

export const authorName = (message: Parameters<typeof writerName>[0]): string =>
  writerName(message) ?? (message.kind === 'email' ? translate('Email') : translate('Former member'));
