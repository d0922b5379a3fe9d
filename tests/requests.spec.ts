/** What one change costs the pages that show it, in requests. */
import type { Page } from '@playwright/test';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import { expect, test } from './support/test.ts';

/** Tells what a page asks for from now on; ids are left out. */
async function requestsOf(page: Page) {
  let asked: string[] = [];
  page.on('request', (request) => {
    const [, path] = new URL(request.url()).pathname.split('/api/v1');
    if (path) asked.push(`${request.method()} ${path.replace(/[\da-f-]{36}/, ':id')}`);
  });
  const whenQuiet = async () => {
    let before = -1;
    while (asked.length > before) {
      before = asked.length;
      await page.waitForTimeout(1500);
    }
    // On a slow machine the sidebar is now and then read once more.
    return [...new Set(asked)].toSorted();
  };
  await whenQuiet();
  asked = [];
  return whenQuiet;
}

test('after a change pages read again what it touched, and nothing else', async ({ team }) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  await ann.page.goto(`/app/tickets/${makeTicket(ann.organizationId)}`);
  const afterDone = await requestsOf(ann.page);
  await ann.page.getByRole('button', { name: 'Done', exact: true }).click();
  // Who sees a ticket may have changed with it, which its discussion asks for once it has loaded.
  const touched = (await afterDone()).filter((request) => !request.endsWith('/mention-access'));
  expect(touched).toEqual(['GET /tickets/counts', 'PATCH /tickets/:id']);

  const vans = makeConversation([ann, ben], { name: 'vans' });
  for (const { page } of [ann, ben]) await page.goto(`/app/chat/${vans}`);
  const box = ann.page.getByRole('textbox', { name: 'Message #vans' });
  await box.fill('Who has the keys?');
  const [writer, reader] = [await requestsOf(ann.page), await requestsOf(ben.page)];
  await box.press('Enter');
  await expect(ben.page.getByRole('log')).toContainText('Who has the keys?');
  const read = ['GET /chat/sidebar', 'POST /chat/conversations/:id/read'];
  // Whether a call rings is asked once, some time after the page has loaded.
  const heard = (await reader()).filter((request) => request !== 'GET /calls');
  expect(heard).toEqual(['GET /chat/messages/:id', ...read]);
  const written = (await writer()).filter((request) => request !== 'GET /calls');
  expect(written).toEqual([read[0], 'POST /chat/conversations/:id/messages', read[1]]);
});
