/** The files of all conversations, for whoever wants to show one in a call. */
import type { Member } from '#server/core/accounts.ts';
import { all, anyOf, get, sql } from '#server/core/database.ts';
import { route } from '#server/core/routes.ts';
import { wordsOf } from '#server/core/word-parts.ts';
import { fileInfos } from '#server/domains/files/public/records.ts';
import type { ChatFiles, ChatMessage } from '#shared/records/chat.ts';
import type { FileInfo } from '#shared/records/files.ts';
import { type ChatFileListQuery, chatFileListQuery } from '#shared/rules/conversations.ts';
import { isPresentable } from '#shared/vocabulary/calls.ts';
import { writerName } from '#shared/vocabulary/chat-messages.ts';
import { conversationNames } from '../conversations/conversations.ts';
import { type AuthorRow, authorColumns, authorJoins, authorOf } from '../messages/authors.ts';
import type { StoredExtras } from '../public/add-message.ts';
import { besides, type FoundMessage, findMessages, inConversation, inReachOf } from './finding.ts';
import { hasAll } from './search.ts';

export const chatFileRoutes = [
  route('GET', '/chat/files', { guests: true, query: chatFileListQuery }, ({ member, query }): ChatFiles => {
    const found = filesFor(member, query);
    // What one message brought stays on one page, which may grow a little longer for it.
    let count = 0;
    // Whether a message is on the page is decided before its files are counted. With a limit of 10
    // and four files in each message, the third starts at 8 and is still on, which makes 12 files;
    // the fourth starts at 12 and is not.
    const page = found.filter(({ files }) => {
      const isOn = count < query.limit;
      count += files.length;
      return isOn;
    });
    // The id goes out as `next` and comes back as `before`, but only if some found message did not
    // fit.
    const last = page.at(-1)?.message.id;
    const about = messagesOf(page.map(({ message }) => message.id));
    const titles = conversationNames(
      member,
      [...about.values()].map(({ conversationId }) => conversationId),
    );
    return {
      files: page.flatMap(({ message, files }) => {
        const { conversationId: id = '', by = null } = about.get(message.id) ?? {};
        return files.map((file) => ({ file, conversation: { id, title: titles.get(id) ?? '' }, by }));
      }),
      ...(last !== undefined && page.length < found.length && { next: last }),
    };
  }),
];

type Found = { message: FoundMessage; files: FileInfo[] };

/** The newest first, and those of one conversation before all others; a few more than fit on the page. */
function filesFor(member: Member, { q, first, before, limit, presentable }: ChatFileListQuery): Found[] {
  const words = wordsOf(q);
  const files = new Map<FoundMessage, FileInfo[]>();
  // Takes the place of the usual test in `findMessages`: all words have to fit the same file
  // together with its message. It also remembers the files that passed, keyed by the message
  // object itself, which `findMessages` hands back uncopied.
  const isMeant = (message: FoundMessage): boolean => {
    const its = [...fileInfos(message.fileIds).values()].filter(
      (file) => hasAll(words, message, file.name) && (!presentable || isPresentable(file)),
    );
    files.set(message, its);
    return its.length > 0;
  };
  const having = presentable ? ('presentable' as const) : ('files' as const);
  // The index is ordered by `rowKey`, so the id of the last message is turned into one. Without
  // such a row the list starts at the top.
  const last = get<{ rowKey: number; conversationId: string }>(
    sql`select rowKey, conversationId from messages where id = ${before}`,
  );
  const found: FoundMessage[] = [];
  // If the last page ended in another conversation, the first one is used up and must not be
  // listed again.
  const isInFirst = first !== undefined && (!last || last.conversationId === first);
  if (isInFirst) {
    // Each found message has at least one file, so `limit` of them fill a page, and one more tells
    // whether another follows.
    const search = { words, having, isMeant, most: limit + 1, before: last?.rowKey };
    found.push(...findMessages(member, inConversation(first), search));
  }
  const reach = inReachOf(member);
  if (reach && found.length <= limit) {
    // Fills up what is missing: with a limit of 10 and 3 found in the first conversation, 8 more
    // are sought. When the first was searched just now, the others start from their newest, since
    // its `rowKey` says nothing about how far they were listed.
    found.push(
      ...findMessages(member, first === undefined ? reach : besides(reach, first), {
        words,
        having,
        isMeant,
        most: limit + 1 - found.length,
        before: isInFirst ? undefined : last?.rowKey,
      }),
    );
  }
  return found.map((message) => ({ message, files: files.get(message) ?? [] }));
}

type About = { conversationId: string; by: string | null };

/** Where each stands, and who wrote it. */
function messagesOf(ids: readonly string[]): Map<string, About> {
  // Access is not checked again here, so the ids have to come from `findMessages`, which keeps to
  // what the person reads.
  const rows = all<AuthorRow & Pick<ChatMessage, 'id' | 'conversationId' | 'kind'> & { extras: string }>(
    sql`select messages.id, conversationId, kind, extras, ${authorColumns} from messages ${authorJoins}
        where messages.id in ${anyOf(ids)}`,
  );
  return new Map(
    rows.map(({ id, conversationId, kind, extras, ...author }) => {
      const by = writerName({ ...(JSON.parse(extras) as StoredExtras), kind, author: authorOf(author) });
      return [id, { conversationId, by }];
    }),
  );
}
