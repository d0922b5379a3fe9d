/** Parts of the page that come after its first screen, or never: nobody misses what happened until then. */
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { expect, test } from './support/test.ts';

test('what happens while the cards and the calls are still on their way is told once they are there', async ({
  team,
}) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  const direct = makeConversation([ann, ben], { kind: 'direct' });
  const { page } = ann;
  // Holds the popup-manager script back until the message has been posted and the call begun. When
  // that code finally runs, both are in the past, so a notification can only come from something
  // the page kept or read again.
  const happened = Promise.withResolvers<void>();
  await page.route(/assets\/popup-manager.*\.js/, async (route) => {
    await happened.promise;
    await route.continue();
  });
  // The line breaks once.
  await page.route(/assets\/incoming-call.*\.js/, (route) => route.abort(), { times: 1 });
  // The wait starts before the navigation, because an answer that had already come would be
  // missed. Once the stream has answered, what Ben does next reaches a page that is listening.
  const listens = page.waitForResponse('**/api/v1/events*');
  await page.goto('/app/inbox');
  await listens;
  await ben.api.post(`/api/v1/chat/conversations/${direct}/messages`, {
    data: { text: 'Is the boiler there?', clientKey: crypto.randomUUID() },
  });
  await ben.api.post('/api/v1/calls', { data: { conversationId: direct } });
  // The first fetch of the dialog's script was aborted, so the dialog can only appear if the page
  // asks for it a second time.
  await expect(page.getByRole('alertdialog', { name: 'Incoming call' })).toBeVisible();
  happened.resolve();
  await expect(
    page.getByRole('region', { name: 'Notifications', exact: true }).getByText('Is the boiler there?'),
  ).toBeVisible();
});

test('a dialog that cannot be fetched leaves the page as it is, and a screen of a version that is gone loads the new one', async ({
  team,
}) => {
  const { page } = await team.join('Ann');
  const files = /assets\/(new-message-dialog|language-page).*\.js/;
  await page.route(files, (route) => route.fulfill({ status: 404 }));
  await page.goto('/app/inbox');
  await page.getByRole('button', { name: 'New message' }).last().click();
  await expect(page.getByText('That did not work. Try again.')).toBeVisible();
  await expect(page.getByRole('heading', { name: 'Inbox', level: 1 })).toBeVisible();

  // The server has another version by now.
  await page.route('**/app/language', async (route) => {
    // A plain fetch of the address gets HTML whose first script has another name, as after a new
    // release. A real navigation gets the true page, and lifts the 404s first, since the screen's
    // script could not load otherwise.
    if (route.request().isNavigationRequest()) await page.unroute(files);
    const answer = await route.fetch();
    const body = (await answer.text()).replace(/(src="\/assets\/)[^"]+/, '$1another.js');
    await (route.request().isNavigationRequest()
      ? route.continue()
      : route.fulfill({ response: answer, body }));
  });
  // Calling pushState fires no popstate, so the event is sent by hand to make the page change its
  // screen without a full load.
  await page.evaluate(() => {
    history.pushState(null, '', '/app/language');
    dispatchEvent(new PopStateEvent('popstate'));
  });
  await expect(page.getByRole('heading', { name: 'Language', level: 1 })).toBeVisible();
});
