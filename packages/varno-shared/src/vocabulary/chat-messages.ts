/** What is said of a chat message elsewhere: who wrote it, whom it names, how it is quoted. */
import type { ChatMessage, ForwardedPart, MessageQuote } from '../records/chat.ts';

const SNIPPET_LENGTH = 140;

type Written = Pick<ChatMessage, 'kind' | 'author' | 'app' | 'importedAuthor' | 'email'>;

/** Null when nobody knows any more. */
export function writerName({ kind, author, app, importedAuthor, email }: Written): string | null {
  if (kind === 'email') return email?.fromName || email?.from || null;
  return author?.name ?? app?.name ?? importedAuthor ?? null;
}

type Quotable = Written &
  Pick<ChatMessage, 'id' | 'seq' | 'deleted' | 'text' | 'files' | 'gif' | 'forwarded' | 'crmCard'>;

/** The message as the one that answers it shows it. */
export function makeQuote(message: Quotable): MessageQuote {
  const { id, seq, author, deleted, files, gif, forwarded } = message;
  if (deleted) return { id, seq, author: null, membershipId: null, snippet: '', kind: 'deleted' };
  const quote = { id, seq, author: writerName(message), membershipId: author?.membershipId ?? null };
  const text = message.text || forwarded?.text || message.crmCard?.title || '';
  const snippet = text.replace(/\s+/g, ' ').trim().slice(0, SNIPPET_LENGTH).toWellFormed();
  if (snippet) return { ...quote, snippet, kind: 'text' };
  if (files.some(({ playable }) => playable === 'audio')) return { ...quote, snippet: '', kind: 'voice' };
  const [file] = files;
  if (!file) return { ...quote, snippet: gif || forwarded?.gif ? 'GIF' : '', kind: 'text' };
  const video = file.playable === 'video';
  const isShown = (file.viewable || video) && !file.arriving;
  return {
    ...quote,
    snippet: file.name,
    kind: 'file',
    ...(isShown && { thumb: { fileId: file.id, video } }),
  };
}

/** What people decide, tick off or join on the card of one conversation stays there. */
const STAYS = ['poll', 'approval', 'tasks', 'call'];

/** Whether there is anything in it that others could get. */
export function canForward(message: ChatMessage): boolean {
  const { kind, deleted, text, gif, forwarded, files, links, ticket, crmCard } = message;
  if (kind === 'system' || deleted || STAYS.some((card) => card in message)) return false;
  return Boolean(text || gif || forwarded || ticket || crmCard || files.length > 0 || links.length > 0);
}

/** What others get of a message. Passed on without a word, a forwarded one stays what it was. */
export function partToForward(message: ChatMessage): ForwardedPart {
  const { id: messageId, conversationId, linkNote, gif, forwarded, at } = message;
  const text = linkNote ? '' : message.text;
  if (forwarded && !text && !gif) return forwarded;
  const from = { conversationId, messageId, title: '' };
  return { author: writerName(message), text, gif: gif ?? null, from, at };
}

/** What goes on with a name. Letters without capitals do not count: many languages put words right behind names. */
const goesOn = /^[\p{Lu}\p{Ll}\p{M}\p{N}]/u;

type Named = { name: string };

/**
 * Where a text tags one of the people with "@" and their whole name: "@Anna" does not tag Ann, and of names that begin
 * alike the longest counts.
 */
function tagsIn(text: string, people: readonly Named[]): { at: number; name: string }[] {
  const names = people.map(({ name }) => name).toSorted((a, b) => b.length - a.length);
  return [...text.matchAll(/@/g)].flatMap(({ index: at }) => {
    const end = (name: string) => at + 1 + name.length;
    const isHere = (name: string) =>
      name !== '' && text.startsWith(name, at + 1) && !goesOn.test(text.slice(end(name), end(name) + 2));
    const name = names.find(isHere);
    return name ? { at, name } : [];
  });
}

/** Those of the people whom a text tags. */
export function taggedIn<Person extends Named>(text: string, people: readonly Person[]): Person[] {
  const tagged = new Set(tagsIn(text, people).map(({ name }) => name));
  return people.filter(({ name }) => tagged.has(name));
}

/** The text with that name as a plain word. `people`: everyone whom it may tag. */
export function untagged(text: string, name: string, people: readonly Named[]): string {
  const tags = tagsIn(text, people).filter((tag) => tag.name === name);
  return tags.toReversed().reduce((left, { at }) => left.slice(0, at) + left.slice(at + 1), text);
}
