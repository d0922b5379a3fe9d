/*
 * Checks that a page already open shows one unread message when a colleague posts over the API.
 * The page must have loaded before the post, since the first load could otherwise be what counts
 * the message.
 */
import { randomUUID } from 'node:crypto';
import { makeConversation } from '#server/domains/chat/testing.ts';
import { expect, test } from './support/test.ts';

test('a colleague’s message is counted without a reload', async ({ team }) => {
  const ann = await team.join('Ann');
  const ben = await team.join('Ben');
  const conversationId = makeConversation([ann, ben], { name: 'tea' });
  await ann.page.goto('/app');
  await expect(ann.page.getByRole('link', { name: 'tea' })).toBeVisible();
  const posted = await ben.api.post(`/api/v1/chat/conversations/${conversationId}/messages`, {
    data: { text: 'Tea is ready', clientKey: randomUUID() },
  });
  expect(posted.status()).toBe(200);
  await expect(ann.page.getByLabel('Sidebar').getByLabel('1 unread')).toBeVisible();
});
