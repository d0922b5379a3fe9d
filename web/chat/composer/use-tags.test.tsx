/*
 * Checks whom a message tags when picked people are combined with names written in full after an
 * @. A small component runs the hook and copies its result out on each render. Once people have
 * been read, the test passes text, picks and known names to mentionsOf and compares the membership
 * ids.
 */
import { createRef } from 'react';
import { expect, test, vi } from 'vitest';
import type { Conversation } from '#shared/records/chat.ts';
import { conversationWith, renderInChat } from '../testing.tsx';
import { mentionsOf, NOTHING, unsentMessage } from './unsent-message.ts';
import { useTags } from './use-tags.tsx';

/**
 * Two entries share the name Sam Lee, so the text alone cannot tell them apart, while a pick of
 * sam 2 can.
 */
const people = [
  { membershipId: 'ann', name: 'Ann' },
  { membershipId: 'emma', name: 'Emma Ray' },
  { membershipId: 'sam 1', name: 'Sam Lee' },
  { membershipId: 'sam 2', name: 'Sam Lee' },
];

test.each<[Conversation['kind'], string, string[], string[]]>([
  ['channel', '@Emma Ray, can you?', [], ['emma']],
  ['channel', 'Ask Emma Ray or @Emma', [], []],
  // Nobody knows which one is meant.
  ['channel', '@Sam Lee, can you?', [], []],
  ['channel', '@Sam Lee and @Emma Ray', ['sam 2'], ['sam 2', 'emma']],
  // Whether somebody may see the ticket is asked when they are picked.
  ['ticket', '@Emma Ray, can you?', [], []],
])(
  'in a %s “%s” tags those who were picked, and whom else it surely means',
  async (kind, text, picked, expected) => {
    vi.stubGlobal('fetch', async () => Response.json({ data: people }));
    const store = unsentMessage({ writerId: 'ann', conversationId: 'tea', parentId: null });
    let known: ReturnType<typeof useTags>['known'] = [];
    // The hook starts out with no people, so without this flag the cases that expect no tags would
    // pass before the answer is read.
    let isRead = false;
    function Composer() {
      const tags = useTags(createRef(), store, conversationWith({ kind }));
      known = tags.known;
      isRead = tags.people.length > 0;
      return null;
    }
    renderInChat(<Composer />);
    await vi.waitFor(() => expect(isRead).toBe(true));
    const tagged = people.filter(({ membershipId }) => picked.includes(membershipId));
    expect(mentionsOf({ ...NOTHING, text, tagged }, known)).toEqual(expected);
    vi.unstubAllGlobals();
  },
);
