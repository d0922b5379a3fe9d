import { expect, test, vi } from 'vitest';
import type { Conversation } from '#shared/records/chat.ts';
import type { ShareTarget } from '#web/chat/public/share-targets.ts';
import { ApiError } from '#web/foundation/api.ts';
import type { NewShare } from './queries.ts';
import { sendShare } from './send-share.ts';

const kitchen = {
  kind: 'conversation',
  key: 'c1',
  label: '#Kitchen',
  conversation: { id: 'c1' },
} as ShareTarget;

test('after a lost answer the same words go under the same key, and changed ones in their place', async () => {
  vi.useFakeTimers();
  const posted: NewShare[] = [];
  // Empty words are refused with a 422. All others get status 0, where nobody knows whether the
  // message arrived.
  const post = async (_: string, message: NewShare) => {
    posted.push(message);
    throw message.text === ''
      ? new ApiError(422, 'invalid', 'Say something')
      : new ApiError(0, 'network', 'Lost');
  };
  const sending = { post, upload: () => Promise.reject(), openDirect: async () => ({}) as Conversation };
  // Shared by all four sends, because the memory of earlier attempts lives in it.
  const sentTo = new Map();
  const send = async (text: string) => {
    const sent = sendShare([kitchen], {
      organizationId: 'o1',
      text,
      files: [],
      people: [],
      sending,
      sentTo,
      tell: () => {},
      onSent: () => {},
    });
    // Faked timers stand still until told to run, so waits inside the send must run off before its
    // end is awaited.
    await vi.runAllTimersAsync();
    await sent;
  };
  await send('Lunch at noon');
  await send('Lunch at noon');
  await send('');
  await send('Lunch at one');
  vi.useRealTimers();
  const keysOf = (words: string) =>
    new Set(posted.flatMap(({ text, clientKey }) => (text === words ? clientKey : [])));
  const [first] = keysOf('Lunch at noon');
  expect(keysOf('Lunch at noon').size).toBe(1);
  expect(keysOf('Lunch at one')).not.toContain(first);
  // Only the key of the lost words is named, not that of the refused empty ones.
  expect(posted.at(-1)?.insteadOf).toEqual([first]);
});
