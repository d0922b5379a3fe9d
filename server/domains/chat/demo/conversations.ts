/** Writes the demo companies' conversations as if people had typed them. */

import { randomUUID } from 'node:crypto';
import { memberOf } from '#server/core/accounts.ts';
import { fromNow } from '#server/core/clock.ts';
import { get, insert, sql } from '#server/core/database.ts';
import {
  CAFE_LINDEN,
  type DemoTeam,
  demoTeam,
  MARLOW_FINCH,
  minutesAgo,
  workday,
} from '#server/core/demo.ts';
import type { ConversationKind } from '#shared/records/chat.ts';
import { taggedIn } from '#shared/vocabulary/chat-messages.ts';
import { HOUR_MS } from '#shared/vocabulary/durations.ts';
import { conversationFor } from '../conversations/conversations.ts';
import { scheduleMessage } from '../messages/scheduled.ts';
import { addCard } from '../public/cards.ts';
import { dispatchTalk } from './dispatch.ts';
import { cafeLindenTalk, type Line, type More, marlowFinchTalk, type Talk } from './talk.ts';

export function writeDemoChat(): void {
  const marlowFinch = demoTeam(MARLOW_FINCH);
  // The generated channel joins the handwritten ones here, so it is written by the same code and
  // its id lands in the same map.
  const talks = [...marlowFinchTalk(), dispatchTalk()];
  const ids = new Map(talks.map((talk) => [talk.channel, writeTalk(marlowFinch, talk)]));
  const fieldWork = ['on-call', 'parts-and-vans', 'apprentices'].flatMap((name) => ids.get(name) ?? []);
  for (const person of ['Priya', 'Nora']) writeGroup(marlowFinch, person, 'Field work', fieldWork);
  // Needs the ids of two channels, so it has to follow the writing of the talks.
  writeUnsent(marlowFinch, ids.get('front-desk') ?? '', ids.get('apprentices') ?? '');

  const cafeLinden = demoTeam(CAFE_LINDEN);
  for (const talk of cafeLindenTalk()) writeTalk(cafeLinden, talk);
}

function writeTalk(team: DemoTeam, talk: Talk): string {
  const { organizationId, idOf } = team;
  const conversationId = randomUUID();
  const said = inOrder(talk.lines);
  // The conversation begins with its first message, and its people join at that same moment. The
  // fixed workday is used for a talk without lines.
  const createdAt = said[0]?.at ?? workday(60, '09:00');
  // Comes before messages and members, which carry its id. For a talk about a ticket the subject
  // is looked up here, so the tickets have to be in the database already.
  insert('conversations', {
    id: conversationId,
    organizationId,
    kind: kindOf(talk),
    name: talk.channel,
    description: talk.about,
    private: talk.private,
    ticketId: talk.discusses && ticketAbout(talk.discusses, organizationId),
    lastSeq: said.length,
    lastMessageAt: said.at(-1)?.at,
    createdById: talk.people[0] && idOf(talk.people[0]),
    createdAt,
  });
  // The whole list goes along, because a message may quote another one and needs its id.
  for (const message of said) writeMessage(team, conversationId, message, said);
  // A talk about a ticket lists nobody and gets no rows here; peopleIn reads the people of such a
  // conversation from membersIn.
  for (const person of talk.people) {
    const fromOthers = said.filter(({ who, parentId }) => who !== person && !parentId);
    // Takes the first of the newest unread messages. In the talk of two with five messages and 1
    // unread, the other person wrote numbers 1, 4 and 5. Index 3 - 1 = 2 gives number 5, so
    // lastReadSeq is 4.
    const firstUnread = fromOthers[fromOthers.length - (talk.unread?.[person] ?? 0)];
    insert('conversationMembers', {
      conversationId,
      membershipId: idOf(person),
      organizationId,
      notify: talk.mutedBy?.includes(person) ? 'muted' : 'all',
      lastReadSeq: firstUnread ? firstUnread.seq - 1 : said.length,
      joinedAt: createdAt,
    });
  }
  return conversationId;
}

/**
 * The fields named in the signature need translating into ids, times or rows of their own.
 * Whatever remains in message is inserted under its own name, so a new field in More has to match
 * a column or be taken out here.
 */
function writeMessage(
  { organizationId, idOf, members }: DemoTeam,
  conversationId: string,
  { who, answers, files, ticket, reactions = {}, pinned, edited, ...message }: Said,
  others: readonly Said[],
): void {
  // Written before its reactions, card and mentions, which refer to its id. The quoted message is
  // the first in time whose text begins with answers; if none does, quoteId stays undefined.
  insert('messages', {
    ...message,
    conversationId,
    organizationId,
    authorId: idOf(who),
    quoteId: answers && others.find(({ text }) => text.startsWith(answers))?.id,
    // The files themselves are made later, see `files.ts`.
    fileIds: files && JSON.stringify(files),
    pinnedAt: pinned && message.at,
    editedAt: edited && message.at,
  });
  // One row for each emoji and person, all dated to the moment of the message itself.
  for (const [emoji, names] of Object.entries(reactions)) {
    for (const name of names) {
      const reaction = { messageId: message.id, emoji, written: emoji, organizationId };
      insert('chatReactions', { ...reaction, membershipId: idOf(name), at: message.at });
    }
  }
  const recordId = ticket && ticketAbout(ticket, organizationId);
  // A subject that matches no ticket gives no recordId, and the message then goes without a card.
  if (recordId) addCard({ id: message.id, organizationId }, { name: 'ticket', recordId });
  for (const { id: membershipId, name } of taggedIn(message.text, members)) {
    insert('mentions', { messageId: message.id, membershipId, organizationId, name });
  }
}

/**
 * Matches the whole subject exactly and within one organization, so the same subject at the other
 * team is not picked up. Gives undefined when there is no such ticket.
 */
function ticketAbout(subject: string, organizationId: string): string | undefined {
  return get<{ id: string }>(
    sql`select id from tickets where organizationId = ${organizationId} and subject = ${subject}`,
  )?.id;
}

function kindOf({ channel, discusses, people }: Talk): ConversationKind {
  if (channel) return 'channel';
  // Has to be asked before people are counted: a talk about a ticket lists nobody and would
  // otherwise come out as direct.
  if (discusses) return 'ticket';
  return people.length > 2 ? 'group' : 'direct';
}

/**
 * A message as it will be numbered and written. replyCount and lastReplyAt are set on messages
 * that begin a line, with 0 replies if there are none; the replies themselves go without both.
 */
type Said = More & {
  id: string;
  seq: number;
  parentId: string | null;
  who: string;
  at: string;
  text: string;
  replyCount?: number;
  lastReplyAt?: string | undefined;
};

/** Messages and the replies in their threads, as they came. */
function inOrder(lines: readonly Line[]): Said[] {
  return lines
    .flatMap((line) => {
      const first = asSaid(line, null);
      // The first three parts are who, when and text, so the search starts after them. Arrays are
      // replies and the object is More. Replies go one level deep: an array inside a reply is not
      // turned into a message.
      const replies = line.slice(3).filter((part) => Array.isArray(part)) as Line[];
      // The question about F28 has three replies, so its replyCount is 3 and lastReplyAt is the
      // time of the third. The last one written is taken, not the latest by time, so replies
      // belong in the order they came.
      const thread = { replyCount: replies.length, lastReplyAt: replies.at(-1)?.[1] };
      return [{ ...first, ...thread }, ...replies.map((reply) => asSaid(reply, first.id))];
    })
    .toSorted((one, other) => (one.at < other.at ? -1 : 1))
    .map((message, index) => ({ ...message, seq: index + 1 }));
}

/**
 * Serves first messages and replies alike, so a reply can have files or reactions too. Leaves out
 * seq, which is known only after all messages are sorted.
 */
function asSaid([who, at, text, ...rest]: Line, parentId: string | null): Omit<Said, 'seq'> {
  const more = rest.find((part): part is More => !Array.isArray(part));
  return { id: randomUUID(), parentId, who, at, text, ...more };
}

/** What Priya has not sent yet. */
function writeUnsent({ organizationId, idOf }: DemoTeam, frontDesk: string, apprentices: string): void {
  const membershipId = idOf('Priya');
  const text = 'Leo, would you like to come along to the school on';
  insert('chatDrafts', {
    membershipId,
    conversationId: apprentices,
    organizationId,
    draftKey: randomUUID(),
    text,
    updatedAt: minutesAgo(25),
  });
  // Scheduling wants a whole member instead of a membership id, and memberOf needs the user id for
  // that.
  const user = get<{ userId: string }>(sql`select userId from memberships where id = ${membershipId}`);
  const priya = user && memberOf({ ...user, organizationId, sessionId: '', authenticator: false });
  // Stops the writing of the demo when no member can be built, rather than leaving the scheduled
  // message out silently.
  if (!priya) throw new Error('Priya does not work here.');
  // Goes through the same function as a real scheduled message instead of a plain insert, and is
  // due 15 hours after the demo is written.
  scheduleMessage(priya, conversationFor(priya, frontDesk), {
    text: 'Good morning! I am at the school until eleven, so the phone is with Ella.',
    mentions: [],
    fileIds: [],
    sendAt: fromNow(15 * HOUR_MS),
  });
}

function writeGroup(team: DemoTeam, person: string, name: string, channelIds: readonly string[]): void {
  const groupId = randomUUID();
  const owner = { membershipId: team.idOf(person), organizationId: team.organizationId };
  insert('channelGroups', { id: groupId, ...owner, name, position: 0 });
  // The index becomes the position, so three channels are placed at 0, 1 and 2. Each row repeats
  // the owner of the group.
  channelIds.forEach((conversationId, position) => {
    insert('groupedChannels', { ...owner, conversationId, groupId, position });
  });
}
