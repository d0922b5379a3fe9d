/** What is loaded of a conversation: one stretch of its messages without gaps, which grows at both ends. */
import { replaceEqualDeep } from '@tanstack/react-query';
import type { ChatMessage, MessagePage } from '#shared/records/chat.ts';
import { makeQuote } from '#shared/vocabulary/chat-messages.ts';

export type Stretch = MessagePage;
/** Without one, the newest messages. */
export type PagePlace = { before?: number; after?: number; limit?: number };
type ReadPage = (place: PagePlace) => Promise<MessagePage>;

const PAGE = 50;
/** The most that the server gives at once. */
const LARGE_PAGE = 100;
/** How many later messages come with the one that a stretch begins around. */
const AROUND_SPAN = 25;
/** Whoever missed more than this many large pages begins anew at the end of the conversation. */
const MOST_MISSED_PAGES = 10;

/** Adds a page that touches the stretch or lies in it. What did not change stays the same object. */
export function joined(stretch: Stretch, page: MessagePage): Stretch {
  const [first, last] = [page.messages[0], page.messages.at(-1)];
  const conversation = replaceEqualDeep(stretch.conversation, page.conversation);
  if (!first || !last) {
    // Nothing is left where it was asked for, whatever the page says of that side.
    const hasMore = stretch.hasMore && !page.hasNewer;
    const hasNewer = stretch.hasNewer && !page.hasMore;
    return { ...stretch, conversation, hasMore, hasNewer };
  }
  const earlier = stretch.messages.filter(({ seq }) => seq < first.seq);
  const later = stretch.messages.filter(({ seq }) => seq > last.seq);
  const known = byId(stretch.messages.slice(earlier.length, stretch.messages.length - later.length));
  const read = page.messages.map((message) => replaceEqualDeep(known.get(message.id), message));
  const next: Stretch = {
    conversation,
    messages: [...earlier, ...read, ...later],
    hasMore: earlier.length > 0 ? stretch.hasMore : page.hasMore,
    hasNewer: later.length > 0 ? stretch.hasNewer : page.hasNewer,
  };
  return sameAs(stretch, next) ? stretch : next;
}

const byId = (messages: readonly ChatMessage[]) => new Map(messages.map((message) => [message.id, message]));

const sameAs = (a: Stretch, b: Stretch) =>
  a.conversation === b.conversation &&
  a.hasMore === b.hasMore &&
  a.hasNewer === b.hasNewer &&
  a.messages.length === b.messages.length &&
  a.messages.every((message, place) => message === b.messages[place]);

/** Puts one message where it belongs, or changes nothing when that is outside of the stretch. */
export function withMessage(stretch: Stretch, message: ChatMessage): Stretch {
  if (message.parentId !== null) return stretch;
  const { messages, hasMore, hasNewer } = stretch;
  const place = messages.findLastIndex(({ seq }) => seq <= message.seq);
  const old = messages[place];
  if (old?.id === message.id) {
    const changed = replaceEqualDeep(old, message);
    return changed === old ? stretch : { ...stretch, messages: messages.with(place, changed) };
  }
  const isBefore = place === -1 && hasMore;
  const isAfter = place === messages.length - 1 && hasNewer;
  return isBefore || isAfter ? stretch : { ...stretch, messages: messages.toSpliced(place + 1, 0, message) };
}

/** Where others answer the message, they show it as it is now: somebody may have deleted words that stood there. */
export function withQuotes(stretch: Stretch, message: ChatMessage): Stretch {
  if (!stretch.messages.some(({ quote }) => quote?.id === message.id)) return stretch;
  const quote = makeQuote(message);
  const messages = stretch.messages.map((one) =>
    one.quote?.id === message.id ? replaceEqualDeep(one, { ...one, quote }) : one,
  );
  return messages.every((one, place) => one === stretch.messages[place]) ? stretch : { ...stretch, messages };
}

/** The newest messages alone: the rest is read again when somebody wants it. */
export function shortened(stretch: Stretch): Stretch {
  if (stretch.messages.length <= PAGE) return stretch;
  return { ...stretch, messages: stretch.messages.slice(-PAGE), hasMore: true };
}

export async function readFirst(read: ReadPage, around?: number): Promise<Stretch> {
  if (around === undefined) return read({});
  const page = await read({ before: around + AROUND_SPAN + 1 });
  const last = page.messages.at(-1);
  // Replies in threads count, too: behind a lively one, none of the later messages may be among them.
  const missing = AROUND_SPAN - page.messages.filter(({ seq }) => seq > around).length;
  if (!last || !page.hasNewer || missing <= 0) return page;
  return joined(page, await read({ after: last.seq, limit: missing }));
}

/**
 * Reads the newest of the loaded messages again, and what has come since; `everything`: all that is loaded.
 * `current` answers the stretch as it is when the answers come.
 */
export async function readAgain(
  read: ReadPage,
  current: () => Stretch | undefined,
  everything: boolean,
): Promise<Stretch> {
  const old = current();
  const [first, last] = [old?.messages[0], old?.messages.at(-1)];
  if (!old || !first || !last) return read({});
  const from: PagePlace = old.hasNewer ? { before: last.seq + 1 } : {};
  const page = await readBack(read, everything ? { ...from, limit: LARGE_PAGE } : from, (start, pages) => {
    const touches = start <= last.seq;
    return touches ? !everything || start <= first.seq : pages > MOST_MISSED_PAGES;
  });
  const now = current() ?? old;
  const touches = !page.hasMore || (page.messages[0]?.seq ?? 0) <= last.seq;
  return touches ? joined(now, withNews(page, old, now)) : page;
}

/** What stands before `start`, back to the message `goal` and at least one that comes before it. */
export const readBackTo = (read: ReadPage, start: number, goal: number): Promise<Stretch> =>
  readBack(read, { before: start, limit: LARGE_PAGE }, (reached) => reached < goal);

/** Reads page after page into the past, until `isEnough` of the first place that was reached. */
async function readBack(
  read: ReadPage,
  from: PagePlace,
  isEnough: (start: number, pages: number) => boolean,
  later?: Stretch,
  pages = 1,
): Promise<Stretch> {
  const page = await read(from);
  const stretch = later ? joined(later, page) : page;
  const [first] = page.messages;
  if (!first || !page.hasMore || isEnough(first.seq, pages)) return stretch;
  return readBack(read, { before: first.seq, limit: LARGE_PAGE }, isEnough, stretch, pages + 1);
}

/** A page may have left the server before a message changed that the stretch has got since. */
function withNews(page: MessagePage, old: Stretch, now: Stretch): MessagePage {
  if (old === now) return page;
  const before = new Set(old.messages);
  const news = byId(now.messages.filter((message) => !before.has(message)));
  return { ...page, messages: page.messages.map((message) => news.get(message.id) ?? message) };
}
