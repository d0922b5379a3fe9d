/** The files that go with chat messages, and with those that wait for their time. */
import type { Member } from '#server/core/accounts.ts';
import { all, type Sql, sql } from '#server/core/database.ts';
import type { FileArrival } from '#server/core/domain.ts';
import { emit } from '#server/core/live-events.ts';
import { membersIn, readableMessages } from '../public/access.ts';
import { tellOfChange } from '../public/news.ts';

/**
 * The result is a condition, not a list: the query that takes it in has to have a `carrierId`
 * column in scope. A sent message counts when the member may read it, a scheduled one only when
 * the member wrote it.
 */
export function readableChatFiles(member: Member): Sql {
  return sql`exists (select 1 from messages where messages.id = carrierId and ${readableMessages(member)})
      or exists (select 1 from scheduledMessages
        where scheduledMessages.id = carrierId and authorId = ${member.membershipId})`;
}

export function tellOfChatFile(fileId: string, arrival: FileArrival | 'over' | 'filed'): void {
  // The id may belong to a file or to a temporary link, so both tables are searched. The union
  // names a message once even if it is found both ways.
  const messages = all<{ id: string; conversationId: string; parentId: string | null }>(
    sql`select id, conversationId, parentId from messages
        where id in (select carrierId from fileCarriers where fileId = ${fileId}
          union select messageId from tempLinks where id = ${fileId})`,
  );
  // A plain word re-announces each message as changed. An object is spread into a `file` event
  // instead, without touching the messages.
  if (typeof arrival === 'string') {
    for (const message of messages) tellOfChange(message);
  } else {
    // The set sends one event per conversation: three messages with the file in two conversations
    // make two events, not three.
    for (const conversationId of new Set(messages.map((message) => message.conversationId))) {
      emit(
        { membershipIds: membersIn(conversationId) },
        { type: 'file', fileId, ...arrival, conversationId },
      );
    }
  }
}
