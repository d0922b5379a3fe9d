import { expect, test } from 'vitest';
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

test('after a lost answer the same words go under the same key, and changed ones as a message of their own', async () => {
  const posted: NewShare[] = [];
  const post = async (_: string, message: NewShare) => {
    posted.push(message);
    throw new ApiError(0, 'network', 'Lost');
  };
  const sending = { post, upload: () => Promise.reject(), openDirect: async () => ({}) as Conversation };
  const attempts = new Map();
  const send = (text: string) =>
    sendShare([kitchen], {
      organizationId: 'o1',
      text,
      files: [],
      people: [],
      sending,
      attempts,
      tell: () => {},
      onSent: () => {},
    });
  await send('Lunch at noon');
  await send('Lunch at noon');
  await send('Lunch at one');
  const [first, again, changed] = posted.map(({ clientKey }) => clientKey);
  expect(again).toBe(first);
  expect(changed).not.toBe(first);
});
