import { type Account, type Member, memberOf } from '#server/core/accounts.ts';
import { get, sql } from '#server/core/database.ts';
import { notFound } from '#server/core/refusal.ts';
import { readableMessage } from '#server/domains/chat/public/access.ts';
import { toldMessages } from '#server/domains/chat/public/told-messages.ts';
import { ts } from '#shared/i18n-server/ts.ts';
import type { PushPreview } from '#shared/records/live-events.ts';
import { makeQuote, writerName } from '#shared/vocabulary/chat-messages.ts';
import { readersAmong } from '../settings.ts';

const gone = () => notFound('This message is not here any more.');

type ToldTo = { messageId: string; member: Member };

/**
 * A message and its reader as the member that they are where it was written: news come from all of a person's
 * organizations, whichever they work in.
 */
export function toldTo(messageId: string, account: Account): ToldTo {
  const place = get<{ organizationId: string }>(
    sql`select organizationId from messages where id = ${messageId}`,
  );
  const member = place && memberOf({ ...account, ...place });
  if (!member || member.authenticatorMissing) throw gone();
  readableMessage(messageId, member);
  return { messageId, member };
}

/**
 * What a notification shows of a message: its own text waits here until the reader's device asks for it. Whoever wants to
 * see only who wrote gets no words, whatever the device would do with them.
 */
export function pushPreview({ messageId, member }: ToldTo): PushPreview {
  const told = toldMessages(member, [messageId]).get(messageId);
  const [reader] = readersAmong([member.membershipId]);
  if (!told || !reader || reader.settings.preview === 'none') throw gone();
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
