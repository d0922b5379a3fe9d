import { all, sql } from '#server/core/database.ts';
import { notify } from '#server/core/notify.ts';
import type { Carried } from './cards.ts';
import { tellOfMessage } from './news.ts';

/**
 * Part of a write: a message of kind `system` was no news when it came, such as a call that everybody heard ring. Now it is,
 * for these people, and in other words.
 */
export function tellLate({ name, recordId }: Carried, text: string, membershipIds: readonly string[]): void {
  type Told = { id: string; organizationId: string; conversationId: string; authorId: string | null };
  const messages = all<Told>(
    sql`update messages set kind = 'text', text = ${text}
        where id in (select messageId from messageCards where name = ${name} and recordId = ${recordId})
          and kind = 'system' and deletedAt is null
        returning id, organizationId, conversationId, authorId`,
  );
  for (const { id, organizationId, conversationId, authorId: actorId } of messages) {
    tellOfMessage({ id, conversationId, parentId: null });
    notify({ organizationId, actorId, messageId: id, to: { direct: membershipIds } });
  }
}
