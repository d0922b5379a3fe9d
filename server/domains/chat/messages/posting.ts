/** People's own messages. */
import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { get, type Sql, sql, write } from '#server/core/database.ts';
import type { CardContent } from '#server/core/message-card.ts';
import { forbidden, notFound, Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { needFiles } from '#server/domains/files/public/access.ts';
import { needLinks } from '#server/domains/files/public/temp-links.ts';
import { namedMembers } from '#server/domains/people/public/members.ts';
import { settingsOf } from '#server/domains/settings/public/vavado-settings.ts';
import type { Conversation, SentMessage } from '#shared/records/chat.ts';
import type { NamedPerson } from '#shared/records/people.ts';
import {
  type NewCard,
  type NewScheduledMessage,
  type NewTextMessage,
  newMessageRule,
} from '#shared/rules/chat.ts';
import { conversationFor } from '../conversations/conversations.ts';
import { greetingKey } from '../conversations/joined-notes.ts';
import { needGifOfService } from '../gifs.ts';
import { readableConversation, readableMessages } from '../public/access.ts';
import { addMessage, type StoredExtras } from '../public/add-message.ts';
import type { Carried } from '../public/cards.ts';
import { tagUnderTicket } from '../tags/mention-access.ts';
import { takeBackAttempts } from './attempts.ts';
import { cardAlong, cardPosts } from './cards.ts';
import { forgetDraft, messageOf } from './drafts.ts';
import { messageFor, wholeMessage } from './messages.ts';
import { stopWaiting, waitingWith } from './waiting.ts';

/**
 * Handed to `newMessageRule` as a function and not as a finished map, so the registered card posts
 * are read when the rule asks for them. The map goes from the field that a card's body has to the
 * rule for that field.
 */
const cardRules = () =>
  new Map(
    cardPosts()
      .entries()
      .map(([field, { rule }]) => [field, rule]),
  );

export const postingRoutes = [
  route(
    'POST',
    '/chat/conversations/:conversation/messages',
    {
      can: 'chat.use',
      guests: true,
      key: 'write',
      side: 'share',
      sees: { conversation: readableConversation },
      body: newMessageRule(cardRules),
    },
    ({ member, conversation, body }) => postMessage(member, conversation.id, body),
  ),
  route(
    'POST',
    '/chat/messages/:message/say-hi',
    { can: 'chat.use', guests: true, sees: { message: wholeMessage } },
    ({ member, message }) =>
      write(() => {
        // Only a message that tells of people joining has `joined`; any other has nobody to greet,
        // hence 404.
        const { conversationId, joined } = message;
        if (!joined) throw notFound();
        // Comes before the permission check: a second click is no error, even if the person could
        // not say hi any more.
        if (joined.saidHi) return;
        if (!joined.canSayHi) throw forbidden();
        const names = joined.people.map(({ name }) => `@${name}`).join(', ');
        // The key is derived from the joining note and not random, so repeated greetings of one
        // note by one person carry the same key. The replacement is a function because a plain
        // string would give `$&` and the like in a name a special meaning.
        addMessage(conversationId, {
          authorId: member.membershipId,
          clientKey: greetingKey(message.id),
          text: settingsOf(member.organizationId).welcomeText.replaceAll('{name}', () => names),
          mentions: joined.people,
        });
      }),
  ),
];

/** What people write, at once or for later. */
type Content = Pick<NewScheduledMessage, 'text' | 'mentions'> &
  Partial<Pick<NewScheduledMessage, 'parentId' | 'quoteId' | 'fileIds' | 'linkIds' | 'gif' | 'urgent'>> & {
    /** The record of another area that it shows. */
    card?: Carried;
  } & Pick<CardContent, 'concerns'>;

/**
 * The same client key is one message, and its repetition answers the first, as it is by now: people may have answered it, so `put` must
 * not write over it. So is the same text: it may stand in another box of the person too, or wait for a time that they chose before.
 */
export function postMessage(
  member: Member,
  conversationId: string,
  message: NewTextMessage | NewCard,
): SentMessage {
  // Looking for an earlier message and adding the new one happen in one write, so that two
  // attempts with the same key cannot both find nothing.
  return write(() => {
    const conversation = conversationFor(member, conversationId);
    const { membershipId: authorId } = member;
    const { clientKey } = message;
    const draftKey = 'draftKey' in message ? message.draftKey : undefined;
    // The key finds a repeated request; `messageOf` finds the same words sent from the same box
    // under another key. Cards have no text and go by the key alone.
    const earlier =
      postedWith(member, conversationId, clientKey) ??
      ('text' in message ? messageOf(member, draftKey, message)?.id : undefined);
    // Answered before the right to write is checked: if the channel was archived after the first
    // attempt, the repetition still learns that its message arrived.
    if (earlier) return asSent(member, earlier, conversation);

    // `checkContent` asks this again, but only after `contentOf`, which may run a card's `make`.
    // Nothing should be made for a message that cannot be posted.
    needToWrite(conversation);
    // The id is chosen here and not on insertion, because a card's `make` is told which message
    // will carry it.
    const id = randomUUID();
    const content = contentOf(member, conversation, message, id);
    checkContent(member, conversation, content);
    const { gif } = content;
    // From here on mentions are people and no longer ids. `tagUnderTicket` then settles whom the
    // tags let in, by the `access` that the writer gave; a card gives none.
    const tagged = mentionedPeople(member, conversation, content.mentions);
    const { mentions, letIn } = tagUnderTicket(
      member,
      conversation,
      tagged,
      'access' in message ? message.access : [],
    );
    // `content` is spread first, since its `mentions` are still bare ids and must be replaced by
    // the people below. The names of those let in are stored with the message, so `asSent` can
    // repeat them when the same request comes again.
    addMessage(conversationId, {
      ...content,
      id,
      authorId,
      clientKey,
      mentions,
      extras: {
        ...(gif && { gif }),
        ...(letIn.length > 0 && { letIn: letIn.map(({ name }) => name) }),
      },
    });
    // Now: its files belong to this one too.
    takeBackAttempts(member, message.insteadOf);
    if ('text' in message) forgetDraft(member, message, id);
    // What waits to be sent from the same box is this message, only for later. Without this it
    // would go out a second time.
    const waiting = waitingWith(authorId, draftKey);
    if (waiting) stopWaiting(waiting);
    return asSent(member, id, conversation);
  });
}

/** The message that was posted there with the key, when the answer to a first attempt was lost. */
export const postedWith = (member: Member, conversationId: string, clientKey: string): string | undefined =>
  get<{ id: string }>(
    sql`select id from messages
        where authorId = ${member.membershipId} and clientKey = ${clientKey} and conversationId = ${conversationId}`,
  )?.id;

/**
 * Two kinds of body end as one `Content`. A card brings its own record through `make`; written
 * text may have a card along with it.
 */
function contentOf(
  member: Member,
  conversation: Conversation,
  message: NewTextMessage | NewCard,
  messageId: string,
): Content {
  // The first registered post whose field occurs in the body is taken, so the fields of different
  // cards must not overlap.
  const post = cardPosts()
    .entries()
    .find(([field]) => field in message)?.[1];
  if (post) {
    const { recordId, mentions = [], ...content } = post.make(member, message, conversation, messageId);
    return { ...content, mentions: [...mentions], card: { name: post.name, recordId } };
  }
  // `access` marks a written message. A body without it that matched no card post cannot be
  // understood here.
  if (!('access' in message)) throw new Refusal(422, 'invalid', 'This cannot be sent here yet.');
  const card = cardAlong(member, message);
  return { ...message, ...(card && { card }) };
}

/** Whether the person may say this there. */
export function checkContent(member: Member, conversation: Conversation, content: Content): void {
  // Needed here as well, because `scheduleMessage` calls this function directly, without
  // `postMessage`.
  needToWrite(conversation);
  const { id } = conversation;
  const { parentId, quoteId, fileIds = [], linkIds = [], gif } = content;
  // The message must be in this very conversation and readable by the writer. An id from elsewhere
  // gets the same answer as one that is gone.
  const isHere = (messageId: string, condition: Sql) =>
    get(
      sql`select 1 from messages
          where id = ${messageId} and conversationId = ${id} and ${condition} and ${readableMessages(member)}`,
    );
  // Only a message that is not itself an answer can head a thread, so threads are one level deep.
  // A quote has no such condition and may point into a thread.
  if (parentId && !isHere(parentId, sql`parentId is null`))
    throw notFound('This thread is not here any more.');
  if (quoteId && !isHere(quoteId, sql`true`))
    throw notFound('The message that you answer is not here any more.');
  if (fileIds.length > 0) needFiles(member, fileIds);
  if (linkIds.length > 0) needLinks(member, linkIds);
  if (gif) needGifOfService(gif);
}

/**
 * Archived comes first, as joining would not help there. Joining is asked of channels only; in
 * other kinds of conversation `can.post` decides alone.
 */
export function needToWrite({ kind, archived, joined, can }: Conversation): void {
  if (archived) throw forbidden('This channel is archived.');
  if (!can.post) throw forbidden('You cannot write in this conversation.');
  if (kind === 'channel' && !joined) throw forbidden('Join this channel to write in it.');
}

/** Guests can tag those who are in the conversation; they know nobody else. */
function mentionedPeople(
  member: Member,
  { members }: Conversation,
  membershipIds: readonly string[],
): NamedPerson[] {
  // Someone tagged twice is looked up once: ['a', 'a', 'b'] becomes two ids.
  const people = namedMembers(member.organizationId, [...new Set(membershipIds)]);
  if (!member.guest) return people;
  // A guest's tag of an outsider is dropped in silence. A refusal would tell them that this person
  // exists.
  return people.filter(({ membershipId }) => members.some((other) => other.membershipId === membershipId));
}

/**
 * Adds to the message what its writer should know about the tags. If Ann is in the conversation
 * and Ben and Cleo are not, but Cleo was let in, `outside` is Ben and Cleo, `notInConversation` is
 * ['Ben'] and `accessGiven` is ['Cleo'].
 */
function asSent(member: Member, id: string, { members }: Conversation): SentMessage {
  const message = messageFor(member, id);
  const here = new Set(members.map(({ membershipId }) => membershipId));
  const outside = message.mentions.filter(({ membershipId }) => !here.has(membershipId));
  // Read from the row and not passed in, because for a repeated request the people were let in by
  // the first one.
  const row = get<{ extras: string }>(sql`select extras from messages where id = ${id}`);
  const { letIn = [] } = JSON.parse(row?.extras ?? '{}') as StoredExtras;
  const notThere = outside.map(({ name }) => name).filter((name) => !letIn.includes(name));
  return { ...message, notInConversation: notThere, accessGiven: letIn };
}
