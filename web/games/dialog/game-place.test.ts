/*
 * Checks the rules for where a game can be posted, who can be invited by name there, and what goes
 * into the message. The small builders below fill in just the fields that these rules read and
 * cast the rest away, so a rule that reads another field needs it added here.
 */
import { expect, test } from 'vitest';
import type { Conversation, ConversationMember } from '#shared/records/chat.ts';
import type { Person } from '#shared/records/people.ts';
import type { ShareTarget } from '#web/chat/public/share-targets.ts';
import { isForGames, placeIn } from './game-place.ts';
import { partOf } from './use-invitation.ts';

/**
 * The name doubles as the membership id, so expected lists can be written as names.
 */
const person = (name: string, guest = false) => ({ membershipId: name, name, guest }) as ConversationMember;
const [ann, ben, cleo, gus] = [person('Ann'), person('Ben'), person('Cleo'), person('Gus', true)] as const;
const team = [ann, ben, cleo, gus] as unknown as Person[];
/**
 * Everything but a channel is private unless `more` says otherwise.
 */
const talk = (kind: Conversation['kind'], members: ConversationMember[], more: Partial<Conversation> = {}) =>
  ({ id: 'c', kind, members, private: kind !== 'channel', self: false, ...more }) as Conversation;

// The open channel lists no members, so its names come from the team. In the private one Cleo is
// missing because she is no member. The group goes by its own members, so Ben is absent. The
// direct conversation has no opponents to choose from.
test.each([
  ['an open channel', talk('channel', []), ['Ben', 'Cleo']],
  ['a private one', talk('channel', [ann, ben, gus], { private: true }), ['Ben']],
  ['a group', talk('group', [ann, cleo, gus]), ['Cleo']],
  ['a direct conversation', talk('direct', [ann, ben]), []],
])('in %s those can be invited who read it and are no guests', (_, conversation, names) => {
  expect(placeIn(conversation, team, 'Ann').opponents.map(({ name }) => name)).toEqual(names);
});

test('games are played where somebody else can join', () => {
  const isOffered = (conversation: Conversation) =>
    isForGames({ kind: 'conversation', conversation } as ShareTarget);
  expect(isOffered(talk('direct', [ann, ben]))).toBe(true);
  expect(isOffered(talk('direct', [ann], { self: true }))).toBe(false);
  // Ann is the only one left once the guest is not counted, and it takes more than one.
  expect(isOffered(talk('direct', [ann, gus]))).toBe(false);
  // A channel passes by its kind alone, even with an empty member list.
  expect(isOffered(talk('channel', []))).toBe(true);
  expect(isOffered(talk('ticket', [ann, ben]))).toBe(false);
  expect(isForGames({ kind: 'self' } as ShareTarget)).toBe(false);
});

test('an invitation names nobody where only one can take it', () => {
  const choice = { kind: 'chess', opponentId: 'Ben', options: {}, place: '' } as const;
  expect(partOf(choice, false)).toEqual({ game: { kind: 'chess', opponentId: 'Ben' } });
  expect(partOf(choice, true)).toEqual({ game: { kind: 'chess', opponentId: null } });
  const puzzle = { ...choice, kind: 'cages', options: { size: 4 } } as const;
  // The opponent is dropped for a group game, and the options are sent instead.
  expect(partOf(puzzle, true)).toEqual({ groupGame: { kind: 'cages', options: { size: 4 } } });
});
