/*
 * Checks the chat helpers: adding a line, cleaning text before sending, and matching invited
 * people to those in the room.
 */
import { expect, test } from 'vitest';
import type { MeetingChatLine } from './live-room.ts';
import { addChatLine, cleanChatText, isMemberIdentity, markPeopleInRoom } from './meeting-chat.ts';

const line = (id: number, from = 'presenter'): MeetingChatLine => ({
  id: String(id),
  from,
  name: 'Ann',
  text: 'Hello',
  at: id,
});

test('a line counts once for each sender, and the oldest ones go', () => {
  const lines = Array.from({ length: 200 }, (_, id) => line(id));
  expect(addChatLine(lines, line(7))).toBe(lines);
  // Id 7 is known only from the presenter, so from another sender it is new: 201 lines are cut to
  // 200, id 0 falls out and id 1 leads.
  const more = addChatLine(lines, line(7, 'g-zoe'));
  expect([more.length, more[0]?.id, more.at(-1)?.from]).toEqual([200, '1', 'g-zoe']);
});

// In the last row the cut at 500 characters leaves 499 letters and a space, which the second trim
// removes.
test.each([
  [' \t\n ', ''],
  ['two\n\n lines ', 'two lines'],
  [`${'a'.repeat(499)} ${'b'.repeat(100)}`, 'a'.repeat(499)],
])('%j is sent as %j', (text, clean) => {
  expect(cleanChatText(text)).toBe(clean);
});

test('members are known by their identities in the room', () => {
  const [ann, ben] = ['a', 'b'].map((letter) => ({ membershipId: letter.repeat(36) }));
  const people = [ann, ben].flatMap((person) => person ?? []);
  const identities = ['presenter', 'sibbo', 'g-0123456789ab', `m-${'b'.repeat(36)}`];
  expect(markPeopleInRoom(people, identities).map((person) => person.in)).toEqual([false, true]);
  expect(identities.map(isMemberIdentity)).toEqual([false, false, false, true]);
});
