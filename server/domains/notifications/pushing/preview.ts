import type { Member } from '#server/core/accounts.ts';
import { notFound } from '#server/core/refusal.ts';
import { toldMessages } from '#server/domains/chat/public/told-messages.ts';
import { ts } from '#shared/i18n-server/ts.ts';
import type { PushPreview } from '#shared/records/live-events.ts';
import { makeQuote, writerName } from '#shared/vocabulary/chat-messages.ts';
import { readersAmong } from '../settings.ts';

/**
 * What a notification shows of a message: its own text waits here until the reader's device asks for it. Whoever wants to
 * see only who wrote gets no words, whatever the device would do with them.
 */
export function pushPreview(member: Member, messageId: string): PushPreview {
  const told = toldMessages(member, [messageId]).get(messageId);
  const [reader] = readersAmong([member.membershipId]);
  if (!told || !reader || reader.settings.preview === 'none') {
    throw notFound('This message is not here any more.');
  }
  const { message, conversation } = told;
  const { title, kind } = conversation;
  return {
    senderName: writerName(message) ?? title,
    body:
      reader.settings.preview === 'name'
        ? ts(reader.language, 'Open Halvo Varno to read it.')
        : message.text || makeQuote(message).snippet,
    group: kind !== 'direct',
    conversation: { title },
  };
}
