/** What was said, and the files and links that were shared, in one conversation. */
import type { Member } from '#server/core/accounts.ts';
import { all, anyOf, sql } from '#server/core/database.ts';
import { route } from '#server/core/routes.ts';
import { folded, wordsOf } from '#server/core/word-parts.ts';
import { fileInfos } from '#server/domains/files/public/records.ts';
import type {
  ChatMessage,
  FoundMessages,
  SharedFiles,
  SharedItem,
  SharedLinks,
} from '#shared/records/chat.ts';
import { type SharedItemListQuery, sharedItemListQuery } from '#shared/rules/conversations.ts';
import { writerName } from '#shared/vocabulary/chat-messages.ts';
import { conversationFor, type ReadingPlace, wholeConversation } from '../conversations/conversations.ts';
import { messagesWhere } from '../messages/message-records.ts';
import { type FoundMessage, findMessages, inConversation } from './finding.ts';

/**
 * Older messages beyond these are left out without a sign, as the answer has neither a total nor a
 * next page.
 */
const MOST_FOUND = 50;
/** Nobody looks through more, and counting them would keep others waiting. */
const MOST_COUNTED = 2000;

/**
 * Both routes below name their conversation in the path, and their handlers get the one that is
 * found through this.
 */
const sees = { conversation: wholeConversation };

/** The newest messages with the words, in a conversation and its threads. */
export function searchConversation(member: Member, id: string, q: string): FoundMessages {
  // Comes before the search, so that somebody who may not read the conversation is turned away
  // before anything is looked up. The place it gives is needed again to read the messages in full.
  const conversation = conversationFor(member, id);
  const found = findMessages(member, inConversation(id), { words: wordsOf(q), most: MOST_FOUND });
  return { messages: wholeMessages(member, conversation, found) };
}

/**
 * Both routes go the same way. The index gives the newest messages that fit, these are taken apart
 * into single files or links, and each of those is checked against the words once more. Totals
 * count what is left then. Only the things on the asked page are read in full, so a long list
 * costs little more than a short one.
 */
export const searchRoutes = [
  route(
    'GET',
    '/chat/conversations/:conversation/files',
    { guests: true, sees, query: sharedItemListQuery },
    ({ member, conversation, query }): SharedFiles => {
      // Used twice: to find messages in the index, and then to decide which of a message's files
      // are meant.
      const words = wordsOf(query.q);
      const found = findMessages(member, inConversation(conversation.id), {
        words,
        having: 'files',
        // Turns no message away at this point. A word may stand in the name of a file, and that is
        // compared only further down, file by file.
        isMeant: () => true,
        most: MOST_COUNTED,
      });
      // Reads the names of all files in one query rather than one for each message.
      const names = fileNames(found.flatMap(({ fileIds }) => fileIds));
      const items = found.flatMap((message) =>
        message.fileIds.flatMap((fileId) => {
          // A file that has no record any more has no name here. It is left out before the
          // counting, so the total does not include it.
          const name = names.get(fileId);
          return name !== undefined && hasAll(words, message, name) ? { message, thing: fileId } : [];
        }),
      );
      // Pages are cut after the words were checked; cut earlier, they could come out short or
      // empty while more files fit.
      const { page, next } = pageOf(items, query);
      const files = fileInfos(page.map(({ thing }) => thing));
      return {
        files: withMessages(member, conversation, page).flatMap(({ thing, ...item }) => {
          // A file whose details are not found is passed over. The page then has one entry less,
          // while the total stays as it was counted.
          const file = files.get(thing);
          return file ? { ...item, file } : [];
        }),
        total: items.length,
        ...next,
      };
    },
  ),
  route(
    'GET',
    '/chat/conversations/:conversation/links',
    { guests: true, sees, query: sharedItemListQuery },
    ({ member, conversation, query }): SharedLinks => {
      const words = wordsOf(query.q);
      const found = findMessages(member, inConversation(conversation.id), {
        words,
        having: 'links',
        // As with the files: a word may be found in the address alone, so each link is judged on
        // its own below.
        isMeant: () => true,
        most: MOST_COUNTED,
      });
      const links = linksOf(found.map(({ rowKey }) => rowKey));
      const items = found.flatMap((message) => {
        const urls = links.get(message.rowKey) ?? [];
        // The address of one link says nothing of the others.
        const said = urls.reduce(
          (said, url) => said.replaceAll(folded(url.replace(/^https?:\/\//i, '')), ' '),
          message.said,
        );
        return urls.flatMap((url) =>
          hasAll(words, { ...message, said }, url) ? { message, thing: url } : [],
        );
      });
      const { page, next } = pageOf(items, query);
      // The total counts links, but whether it is capped depends on the number of messages, as
      // that is what the search limits. One message can bring several links, so the total may be
      // above MOST_COUNTED. The domain needs an address with its scheme, because new URL throws
      // without one.
      return {
        links: withMessages(member, conversation, page).map(({ thing: url, ...item }) => ({
          ...item,
          url,
          domain: new URL(url).hostname.replace(/^www\./, ''),
        })),
        total: items.length,
        totalCapped: found.length === MOST_COUNTED,
        ...next,
      };
    },
  ),
];

/**
 * One shared file or link with the message that brought it. The thing is a file's id in one route
 * and an address in the other. Items of the same message stand next to each other and share one
 * message object, and pageOf relies on both.
 */
type Item = { message: FoundMessage; thing: string };

/**
 * Each word has to be somewhere, but not all in the same place: one may be in the name, another in
 * the text, a third in the writer's name. Without words everything fits. The thing is folded here,
 * so callers pass a file's name and not its id.
 */
export const hasAll = (words: readonly string[], { said, writer }: FoundMessage, thing: string): boolean => {
  const name = folded(thing);
  return words.every((word) => name.includes(word) || said.includes(word) || writer.includes(word));
};

/** What one message brought stays on one page, which may grow a little longer for it. */
function pageOf(
  items: readonly Item[],
  { before, limit }: SharedItemListQuery,
): { page: Item[]; next: { next?: string } } {
  // The page begins after the last item of the message named. If that message is not among the
  // items, findLastIndex gives -1 and the list begins from the start again.
  const from = before === undefined ? 0 : items.findLastIndex(({ message }) => message.id === before) + 1;
  // The message that fills the page. With the items cat, roof and cellar, a limit of 1 and a start
  // at 1, this is the message of roof. Its last item is cellar at 2, so the end is 3 and the page
  // has two items. If fewer items are left than the limit, there is no such message and the page
  // takes the rest.
  const last = items[from + limit - 1]?.message;
  const end = last ? items.findLastIndex(({ message }) => message === last) + 1 : items.length;
  // The next page is named by a message and not by a number, so new messages that arrive in
  // between do not shift it.
  return { page: items.slice(from, end), next: last && end < items.length ? { next: last.id } : {} };
}

/**
 * Joins the items of a page with their messages as this member may see them. Several items can
 * share a message, which is read once, and the order of the items is kept.
 */
function withMessages(
  member: Member,
  place: ReadingPlace,
  items: readonly Item[],
): (SharedItem & { thing: string })[] {
  const messages = wholeMessages(
    member,
    place,
    items.map(({ message }) => message),
  );
  const byId = new Map(messages.map((message) => [message.id, message]));
  return items.flatMap(({ message: { id: messageId }, thing }) => {
    const message = byId.get(messageId);
    // A message that is not given to this member takes its files and links off the page with it.
    if (!message) return [];
    const { seq, parentId, at, text } = message;
    // A message that has only files has an empty text, which is given as null.
    return { thing, messageId, seq, parentId, at, by: writerName(message), text: text || null };
  });
}

/**
 * Comes newest first by rowKey, whatever the order of what was found. Callers that need another
 * order have to restore it, as withMessages does by id.
 */
const wholeMessages = (member: Member, place: ReadingPlace, found: readonly FoundMessage[]): ChatMessage[] =>
  messagesWhere(
    member,
    place,
    sql`messages.rowKey in ${anyOf(found.map(({ rowKey }) => rowKey))} order by messages.rowKey desc`,
  );

/**
 * Ids without a record are simply missing from the map.
 */
function fileNames(ids: readonly string[]): Map<string, string> {
  const files = all<{ id: string; name: string }>(sql`select id, name from files where id in ${anyOf(ids)}`);
  return new Map(files.map(({ id, name }) => [id, name]));
}

/**
 * The links of a message stand in the order of its text, by their position. A message without any
 * has no entry, so callers need a fallback.
 */
function linksOf(keys: readonly number[]): Map<number, string[]> {
  const links = all<{ messageKey: number; url: string }>(
    sql`select messageKey, url from messageLinks where messageKey in ${anyOf(keys)} order by messageKey, position`,
  );
  const byMessage = new Map<number, string[]>();
  for (const { messageKey, url } of links) {
    byMessage.set(messageKey, [...(byMessage.get(messageKey) ?? []), url]);
  }
  return byMessage;
}
