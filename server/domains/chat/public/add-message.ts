import { randomUUID } from 'node:crypto';
import { fromAreas } from '#server/core/areas.ts';
import { now } from '#server/core/clock.ts';
import { anyOf, get, insert, run, sql } from '#server/core/database.ts';
import type { News } from '#server/core/domain.ts';
import { notFound } from '#server/core/refusal.ts';
import { carryFiles } from '#server/domains/files/public/carriers.ts';
import { carryLinks } from '#server/domains/files/public/temp-links.ts';
import type {
  ChatMessage,
  ForwardedPart,
  JoinedNote,
  MessageExtras,
  SourceNote,
} from '#shared/records/chat.ts';
import type { NamedPerson } from '#shared/records/people.ts';
import { tellWhomItConcerns } from '../messages/message-news.ts';
import { addCard, type Carried } from './cards.ts';
import { tellOfMessage } from './news.ts';

/** The rest depends on who reads it. */
export type StoredNote = Omit<JoinedNote, 'canSayHi' | 'saidHi'>;
export type StoredExtras = Omit<MessageExtras, 'joined' | 'forwarded' | 'source'> & {
  joined?: StoredNote;
  /** `from`: a message. */
  forwarded?: Omit<ForwardedPart, 'from'> & { from: string | null };
  source?: Pick<SourceNote, 'author' | 'messageId'>;
  /** Names of those who were let in to the ticket with it. For its writer only. */
  letIn?: string[];
};

type NewMessage = {
  /** Where something else has to know it before. */
  id?: string;
  kind?: ChatMessage['kind'];
  text?: string;
  authorId?: string;
  clientKey?: string;
  parentId?: string | null | undefined;
  quoteId?: string | undefined;
  /** The record of another area that it shows. */
  card?: Carried | undefined;
  mentions?: readonly NamedPerson[];
  fileIds?: readonly string[];
  linkIds?: readonly string[];
  extras?: StoredExtras;
  urgent?: boolean | undefined;
  /** Whom it concerns in another way than by being there. */
  concerns?: News['to'] | undefined;
  /** For what was said before: it is no news. */
  at?: string;
};

/**
 * Part of a write: puts a message at the end of the conversation, or of one of its threads, and tells whoever is there.
 * Answers its id. People's own messages come through `postMessage`, which checks what they may do.
 */
export function addMessage(conversationId: string, message: NewMessage): string {
  const {
    id = randomUUID(),
    text = '',
    parentId = null,
    mentions = [],
    fileIds = [],
    linkIds = [],
    extras = {},
    at = now(),
  } = message;
  const place = get<{ organizationId: string; lastSeq: number }>(
    sql`update conversations set lastSeq = lastSeq + 1, lastMessageAt = ${at}
        where id = ${conversationId} returning organizationId, lastSeq`,
  );
  if (!place) throw notFound('This conversation is not here any more.');
  const { organizationId, lastSeq: seq } = place;
  insert('messages', {
    id,
    organizationId,
    conversationId,
    seq,
    parentId,
    kind: message.kind,
    authorId: message.authorId,
    clientKey: message.clientKey,
    text,
    quoteId: message.quoteId,
    fileIds: JSON.stringify(fileIds),
    linkIds: JSON.stringify(linkIds),
    extras: JSON.stringify(extras),
    urgent: message.urgent,
    at,
  });
  for (const { membershipId, name } of mentions) {
    insert('mentions', { messageId: id, membershipId, organizationId, name });
  }
  if (message.card) addCard({ id, organizationId }, message.card);
  if (fileIds.length > 0) carryFiles(fileIds, { area: 'chat', placeId: conversationId, id });
  if (linkIds.length > 0) carryLinks(linkIds, id);
  if (parentId) {
    run(sql`update messages set replyCount = replyCount + 1, lastReplyAt = ${at} where id = ${parentId}`);
    followThread(parentId, [message.authorId ?? '', ...mentions.map(({ membershipId }) => membershipId)]);
  }
  tellOfMessage({ id, conversationId, parentId });
  if (message.kind !== 'system' && !message.at) {
    const { authorId, urgent, concerns } = message;
    tellWhomItConcerns({
      id,
      organizationId,
      conversationId,
      parentId,
      authorId,
      mentions,
      urgent,
      concerns,
    });
    const news = { id, organizationId, conversationId, appId: extras.app?.id };
    for (const [, take] of fromAreas('takeMessage')) take(news);
  }
  return id;
}

/** Who began a thread or takes part hears of what follows, unless they do not want to any more. */
function followThread(rootId: string, membershipIds: readonly string[]): void {
  run(
    sql`insert into threadFollowers select ${rootId}, id, organizationId, true from members
        where id in ${anyOf(membershipIds)} or id = (select authorId from messages where messages.id = ${rootId})
        on conflict do nothing`,
  );
}
