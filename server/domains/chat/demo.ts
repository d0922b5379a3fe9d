/** Writes the demo companies' conversations as if people had typed them. */
import { randomUUID } from 'node:crypto';
import { insert } from '#server/core/database.ts';
import { CAFE_LINDEN, type DemoTeam, demoTeam, MARLOW_FINCH, workday } from '#server/core/demo.ts';
import type { ConversationKind } from '#shared/records/chat.ts';
import { cafeLindenTalk, type Line, marlowFinchTalk, type Talk } from './demo-talk.ts';

export function writeDemoChat(): void {
  const marlowFinch = demoTeam(MARLOW_FINCH);
  // Conversations without a channel name share the key undefined and replace one another in the
  // map. Only named channels are looked up in it.
  const ids = new Map(marlowFinchTalk().map((talk) => [talk.channel, writeTalk(marlowFinch, talk)]));
  // The order of these names becomes the order inside the group. A name that is not in the map
  // adds nothing instead of leaving a gap.
  const fieldWork = ['on-call', 'parts-and-vans', 'apprentices'].flatMap((name) => ids.get(name) ?? []);
  for (const person of ['Priya', 'Nora']) writeGroup(marlowFinch, person, 'Field work', fieldWork);

  const cafeLinden = demoTeam(CAFE_LINDEN);
  for (const talk of cafeLindenTalk()) writeTalk(cafeLinden, talk);
}

function writeTalk(team: DemoTeam, talk: Talk): string {
  const { organizationId, idOf } = team;
  const conversationId = randomUUID();
  const createdAt = workday(60, '09:00');
  // Sorted before the conversation is inserted, since the number of messages is its lastSeq and
  // the last one gives lastMessageAt.
  const said = inOrder(talk.lines);
  insert('conversations', {
    id: conversationId,
    organizationId,
    kind: kindOf(talk),
    name: talk.channel,
    description: talk.about,
    private: talk.private ?? false,
    lastSeq: said.length,
    lastMessageAt: said.at(-1)?.at,
    createdById: idOf(talk.people[0] ?? ''),
    createdAt,
  });
  // who is a first name and has no place in the row, so it is taken out and stored as authorId.
  for (const { who, ...message } of said) {
    insert('messages', { ...message, conversationId, organizationId, authorId: idOf(who) });
    for (const { id, name } of team.members) {
      // Looks for the full member name after the @ sign. A member gets one mention per message,
      // however often the name occurs in it.
      if (!message.text.includes(`@${name}`)) continue;
      insert('mentions', { messageId: message.id, membershipId: id, organizationId, name });
    }
  }
  for (const person of talk.people) {
    // Neither a person's own messages nor replies in threads count towards the unread number.
    const fromOthers = said.filter(({ who, parentId }) => who !== person && !parentId);
    // With ten messages from others and 4 unread, this picks index 6, the first of the last four.
    // If that one has seq 12, lastReadSeq becomes 11. With 0 unread the index is past the end,
    // firstUnread is undefined and everything counts as read.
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

function kindOf({ channel, people }: Talk): ConversationKind {
  if (channel) return 'channel';
  // A conversation with one person, or with none, comes out as direct too.
  return people.length > 2 ? 'group' : 'direct';
}

type Said = { id: string; seq: number; parentId: string | null; who: string; at: string; text: string };

/** Messages and the replies in their threads, as they came. */
function inOrder(lines: readonly Line[]): Said[] {
  // A reply needs the id of the message it belongs to, so that id is made before the replies are
  // mapped.
  const said = lines.flatMap(([who, at, text, ...replies]) => {
    const id = randomUUID();
    const first = { id, parentId: null, who, at, text };
    return [first, ...replies.map(([who, at, text]) => ({ id: randomUUID(), parentId: id, who, at, text }))];
  });
  // Replies are sorted in among the other messages and share their numbering from 1. A late reply
  // can therefore have a higher seq than messages outside its thread.
  return said
    .toSorted((one, other) => one.at.localeCompare(other.at))
    .map((message, index) => ({ ...message, seq: index + 1 }));
}

/**
 * The group belongs to one person: both the group and its channels carry that membershipId, so two
 * people with the same group get separate rows. Positions count from 0 in the order of channelIds.
 */
function writeGroup(team: DemoTeam, person: string, name: string, channelIds: readonly string[]): void {
  const groupId = randomUUID();
  const owner = { membershipId: team.idOf(person), organizationId: team.organizationId };
  insert('channelGroups', { id: groupId, ...owner, name, position: 0 });
  channelIds.forEach((conversationId, position) => {
    insert('groupedChannels', { ...owner, conversationId, groupId, position });
  });
}
