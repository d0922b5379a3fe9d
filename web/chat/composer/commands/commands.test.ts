/*
 * Checks how slash commands are read from a text, how suggestions are ordered and when they end,
 * and whom an invitation names. The functions under test get plain values, so nothing is rendered
 * and no server is asked.
 */
import { expect, test } from 'vitest';
import { peopleNamedIn } from './own-commands.tsx';
import { findCommandQuery, matchCommands, parseSlashCommand } from './parse-command.ts';

test.each([
  ['/Topic  Tea\nand cake ', { name: 'topic', text: 'Tea\nand cake' }],
  ['/mute', { name: 'mute', text: '' }],
  ['/etc/hosts is gone', null],
  ['/2 cups', null],
])('“%s”', (text, command) => {
  expect(parseSlashCommand(text)).toEqual(command);
});

test('names that begin so are listed first, as long as only the name is typed', () => {
  const commands = ['unmute', 'mute', 'help'].map((name) => ({ name }));
  // Both names contain "mu", but "mute" begins with it and so overtakes "unmute", which comes
  // earlier in the input.
  expect(matchCommands(commands, findCommandQuery('/Mu', 3) ?? '')).toEqual([
    { name: 'mute' },
    { name: 'unmute' },
  ]);
  expect(findCommandQuery('/topic Tea', 10)).toBeNull();
  // Somebody puts the caret before what they have written.
  expect(findCommandQuery('/Tea at four?', 1)).toBeNull();
});

test('people are invited by their whole name, and of two alike only who was picked', () => {
  const people = ['Ann', 'Anna', 'Ben Okoro', 'Kim', 'Kim'].map((name, place) => ({
    membershipId: `${place}`,
    name,
  }));
  // Membership ids are the places in the list, so the two people called Kim are "3" and "4".
  const named = (text: string, picked: string[] = []) =>
    peopleNamedIn(
      text,
      people,
      people.filter(({ membershipId }) => picked.includes(membershipId)),
    ).map(({ membershipId }) => membershipId);
  expect(named('@Anna')).toEqual(['1']);
  expect(named('ann, @ben okoro')).toEqual(['0', '2']);
  expect(named('@Kim')).toEqual([]);
  expect(named('@Kim', ['4'])).toEqual(['4']);
  // Words are compared whole: "annabel" is not "ann".
  expect(named('Annabel')).toEqual([]);
});
