/** Messages as a person reads them, with everything that belongs to them. */
import type { Member } from '#server/core/accounts.ts';
import { all, anyOf, type Sql, sql } from '#server/core/database.ts';
import { fileInfos } from '#server/domains/files/public/records.ts';
import { linkInfos } from '#server/domains/files/public/temp-links.ts';
import { mayCreateTickets } from '#server/domains/settings/public/vavado-settings.ts';
import type {
  ChatMessage,
  ChatReaction,
  MessageCards,
  MessageQuote,
  MessageSource,
} from '#shared/records/chat.ts';
import type { FileInfo, TempLink } from '#shared/records/files.ts';
import type { NamedPerson } from '#shared/records/people.ts';
import type { ReadingPlace } from '../conversations/conversations.ts';
import { joinedNoteFor } from '../conversations/joined-notes.ts';
import type { StoredExtras } from '../public/add-message.ts';
import { type AuthorRow, authorColumns, authorJoins, authorOf } from './authors.ts';
import { cardsOn, inPlaceOfText } from './cards.ts';
import { quotesOf } from './quotes.ts';
import { reactionsTo } from './reactions.ts';
import { sourcesOf } from './sources.ts';

/**
 * A row as the database gives it: ids and extras are still JSON text, and yes or no is 1 or 0.
 * `asMessage` turns them into what readers get.
 */
type Row = AuthorRow & {
  id: string;
  conversationId: string;
  seq: number;
  parentId: string | null;
  kind: ChatMessage['kind'];
  clientKey: string | null;
  text: string;
  quoteId: string | null;
  fileIds: string;
  linkIds: string;
  extras: string;
  urgent: number;
  at: string;
  editedAt: string | null;
  deletedAt: string | null;
  pinnedAt: string | null;
  saved: number;
  replyCount: number;
  lastReplyAt: string | null;
};

/** Messages of one conversation. `which` is a condition, and may end with an order and a limit. */
export function messagesWhere(reader: Member, place: ReadingPlace, which: Sql): ChatMessage[] {
  // The condition is used as it comes, so the caller has to limit it to the conversation of
  // `place` and to what the reader may see. No check follows here.
  const rows = all<Row>(
    sql`select messages.*, ${authorColumns}, exists (select 1 from savedMessages
            where messageId = messages.id and membershipId = ${reader.membershipId}) as saved
        from messages ${authorJoins} where ${which}`,
  );
  // Ids are gathered over all rows first, so that files and links are looked up once for the whole
  // page and not once per message.
  const idsIn = (column: 'fileIds' | 'linkIds') => rows.flatMap((row) => listOf(row[column]));
  // Parsed once and kept in the order of the rows, because the last step pairs them by position.
  const extras = rows.map(extrasOf);
  const ids = rows.map(({ id }) => id);
  // Each lookup takes the ids of the whole page. For sources a message gives one id at most: where
  // it was forwarded from, or else the message that it was made from.
  const parts = {
    mentions: mentionsIn(ids),
    reactions: reactionsTo(ids, reader),
    files: fileInfos(idsIn('fileIds')),
    links: linkInfos(reader, idsIn('linkIds')),
    quotes: quotesOf(
      reader,
      rows.flatMap(({ quoteId }) => quoteId ?? []),
    ),
    sources: sourcesOf(
      reader,
      extras.flatMap(({ forwarded, source }) => forwarded?.from ?? source?.messageId ?? []),
    ),
    cards: cardsOn(reader, ids),
    canMakeTickets: mayCreateTickets(reader),
  };
  return rows.map((row, at) => asMessage(row, extras[at] ?? {}, parts, reader, place));
}

/** What the messages of a page name by ids. */
type Parts = {
  mentions: Map<string, NamedPerson[]>;
  reactions: Map<string, ChatReaction[]>;
  files: Map<string, FileInfo>;
  links: Map<string, TempLink>;
  quotes: Map<string, MessageQuote>;
  sources: Map<string, MessageSource>;
  cards: Map<string, Partial<MessageCards>>;
  canMakeTickets: boolean;
};

/**
 * Puts one message together from its row and the shared parts, without a query for files, quotes
 * or mentions. A part that was not found leaves an empty list, a null or no field at all.
 */
function asMessage(
  row: Row,
  { joined, forwarded, source, ...extras }: Extras,
  parts: Parts,
  reader: Member,
  place: ReadingPlace,
): ChatMessage {
  const { id, seq, parentId, kind, at, clientKey, quoteId, replyCount, lastReplyAt } = row;
  const cards = parts.cards.get(id) ?? {};
  // Links that the lookup did not return are left out, so a message can have fewer links than its
  // row names.
  const links = found(parts.links, row.linkIds);
  // A message without text shows the names of its links instead: two links named plan.pdf and
  // photos.zip read as "plan.pdf, photos.zip". That text is not stored, which is why such a
  // message cannot be edited.
  const linkNote = row.text === '' && links.length > 0;
  const reactions = parts.reactions.get(id);
  const mine = row.authorId === reader.membershipId;
  const deleted = row.deletedAt !== null;
  // Deleted messages, archived conversations and system messages rule out pinning, editing and
  // deleting together. Making a ticket has its own conditions below, so an archived conversation
  // does not prevent it.
  const isFixed = deleted || place.archived || kind === 'system';
  // `can` is what the routes check through `messageWith`, so a change here changes what the server
  // allows and not just what pages show. The client key goes to the writer alone. A forwarded
  // message whose source this reader gets nothing of still shows as forwarded, with `from` null.
  return {
    id,
    conversationId: place.id,
    seq,
    parentId,
    kind,
    at,
    author: authorOf(row),
    ...(mine && clientKey !== null && { clientKey }),
    text: linkNote ? links.map(({ name }) => name).join(', ') : row.text,
    mentions: parts.mentions.get(id) ?? [],
    linkNote,
    edited: row.editedAt !== null,
    deleted,
    pinned: row.pinnedAt !== null,
    urgent: row.urgent === 1,
    saved: row.saved === 1,
    quote: (quoteId && parts.quotes.get(quoteId)) || null,
    files: found(parts.files, row.fileIds),
    links,
    ...cards,
    ...extras,
    ...(joined && { joined: joinedNoteFor(reader, place, id, joined) }),
    ...(forwarded && {
      forwarded: { ...forwarded, from: (forwarded.from && parts.sources.get(forwarded.from)) || null },
    }),
    ...madeFrom(source, parts),
    ...(reactions && { allReactions: reactions }),
    replyCount,
    lastReplyAt,
    can: {
      pin: !isFixed && place.can.post,
      edit: !isFixed && mine && !linkNote && !inPlaceOfText(cards),
      delete: !isFixed && (mine || place.can.manage),
      makeTicket: parts.canMakeTickets && !deleted && kind !== 'system' && !cards.createdTicket,
    },
  };
}

type Extras = Omit<StoredExtras, 'letIn'>;

/**
 * `letIn` is taken out before the extras are spread into a message, so it does not reach readers.
 */
function extrasOf({ extras }: Row): Extras {
  const { letIn: _, ...shown } = JSON.parse(extras) as StoredExtras;
  return shown;
}

/**
 * Without a source for this reader the field is missing altogether, unlike `forwarded`, which
 * stays with a null. The author comes from the stored extras and replaces the one that the lookup
 * gave.
 */
function madeFrom(source: Extras['source'], { sources }: Parts): Pick<ChatMessage, 'source'> {
  const place = source && sources.get(source.messageId);
  return place ? { source: { ...place, author: source.author } } : {};
}

const listOf = (ids: string) => JSON.parse(ids) as string[];

/**
 * Follows the order of the stored ids, not that of the map, and skips ids without an entry. With
 * ids a, b, c and no entry for b, the result is a and c.
 */
const found = <Part>(parts: ReadonlyMap<string, Part>, ids: string): Part[] =>
  listOf(ids).flatMap((id) => parts.get(id) ?? []);

/**
 * Groups the rows by message. A message that mentions nobody has no entry, so whoever reads the
 * map must supply the empty list.
 */
function mentionsIn(messageIds: readonly string[]): Map<string, NamedPerson[]> {
  const rows = all<NamedPerson & { messageId: string }>(
    sql`select messageId, membershipId, name from mentions where messageId in ${anyOf(messageIds)}`,
  );
  const mentions = new Map<string, NamedPerson[]>();
  for (const { messageId, ...person } of rows) {
    mentions.set(messageId, [...(mentions.get(messageId) ?? []), person]);
  }
  return mentions;
}
