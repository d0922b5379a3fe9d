/*
 * Checks which share targets are built, in what order and how they are found, and that `runInTurn`
 * stops at a failure. Targets are compared by key, with plain data and no rendering.
 */
import { expect, test } from 'vitest';
import type { ChatSidebar } from '#shared/records/chat.ts';
import { conversationWith } from '../testing.tsx';
import { runInTurn } from './run-in-turn.ts';
import { buildShareTargets, shareTargetMatches } from './share-targets.ts';

/**
 * The name in lower case serves as id, so Ann is the `ann` passed as the own id below.
 */
const person = (name: string) => ({ membershipId: name.toLowerCase(), name });
const member = (name: string) => ({ ...person(name), guest: false, developer: false });
const post = { can: { post: true } };
/**
 * Gus stands before Cleo here and after her in the result, which shows the sorting by name.
 */
const people = ['Gus', 'Ann', 'Ben', 'Cleo'].map(person);

test('offers notes to self, conversations by their last message, and people one has not talked to', () => {
  const side: ChatSidebar = {
    channels: [
      conversationWith({ ...post, id: 'quiet', title: 'quiet' }),
      conversationWith({ ...post, id: 'tea', title: 'tea', lastMessageAt: '2026-03-01' }),
      conversationWith({ id: 'closed', title: 'closed' }),
    ],
    direct: [
      conversationWith({
        ...post,
        id: 'ben',
        kind: 'direct',
        title: 'Ben',
        members: [member('Ann'), member('Ben')],
        lastMessageAt: '2026-03-02',
      }),
      conversationWith({
        ...post,
        id: 'trio',
        kind: 'group',
        title: 'The three',
        members: [member('Ann'), member('Ben'), member('Cleo')],
        lastMessageAt: '2026-02-01',
      }),
    ],
    myWork: { notifications: 0 },
  };
  // Ann is the viewer and Ben has a direct conversation, so neither is offered as a person. Cleo
  // is, because sharing the group `trio` does not count as having talked.
  const targets = buildShareTargets(side, people, 'ann');
  expect(targets.map(({ key }) => key)).toEqual([
    'self',
    'ben',
    'tea',
    'trio',
    'quiet',
    'person:cleo',
    'person:gus',
  ]);
  // `trio` is found through its member Cleo; its title does not contain "cle".
  expect(targets.filter((target) => shareTargetMatches(target, 'cle')).map(({ key }) => key)).toEqual([
    'trio',
    'person:cleo',
  ]);
  // Existing notes are listed under their own id, so a `self` entry would offer them twice.
  const notes = conversationWith({ ...post, id: 'notes', kind: 'direct', title: 'Ann', self: true });
  expect(buildShareTargets({ ...side, direct: [notes] }, [], 'ann').map(({ key }) => key)).not.toContain(
    'self',
  );
});

test('does one after the other, and stops at the first that fails', async () => {
  const tried: string[] = [];
  const error = new Error('No.');
  const result = await runInTurn(['a', 'b', 'c'], async (item) => {
    tried.push(item);
    if (item === 'b') throw error;
  });
  // `b` was tried but is not among the sent, and `c` was never tried.
  expect([tried, result]).toEqual([['a', 'b'], { sent: ['a'], failed: { target: 'b', error } }]);
});
