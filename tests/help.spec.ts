/** Help, from the first question to somebody at Halvo Support, and Halvo Qimo in a website's chat. */
import { randomUUID } from 'node:crypto';
import { insert, write } from '#server/core/database.ts';
import { SESSION_COOKIE } from '#server/core/routes.ts';
import { makePerson } from '#server/core/testing.ts';
import { expectAccessible } from './support/accessible.ts';
import { loseAnswers } from './support/lose-answers.ts';
import { expect, test } from './support/test.ts';
import { findsWebsites, openWebsite } from './support/website.ts';

/**
 * The server is told this id at its start, and the organization made further down must have the
 * same one. With another id, the questions would not reach Ines.
 */
const SUPPORT = '5a110000-0000-4000-8000-0000000000ff';
test.use({
  launchOptions: findsWebsites,
  serverSettings: { VARNO_SUPPORT_ORGANIZATION: SUPPORT, VARNO_COUNTRY_LIST: 'none' },
});

test('steps that end with a person make a hot lead, and the chosen watcher is told', async ({
  team,
  browser,
}) => {
  test.slow();
  const [{ page, api }, ben] = [await team.join('Ann', 'owner'), await team.join('Ben')];
  await api.patch('/api/v1/ketto-ai', { data: { enabled: true } });
  await page.setViewportSize({ width: 1300, height: 900 });
  await page.goto('/app/live-chat');
  await page.getByLabel('Show the chat bubble on our website').check();
  await page.getByLabel('Let Halvo Qimo answer website chats').check();
  await page.getByRole('group', { name: 'Who is told about a hot lead' }).getByLabel('Ben').check();
  await page.getByRole('button', { name: 'Save', exact: true }).click();
  await expect(page.getByText('Saved', { exact: true })).toBeVisible();

  const add = page.getByRole('button', { name: 'Add a step' });
  const saveTree = page.getByRole('button', { name: 'Save tree' });
  await add.click();
  await expect(page.getByLabel('Kind').last()).toBeFocused();
  // Saved while the step is still empty, to see the message about its words before anything is
  // filled in.
  await saveTree.click();
  await expect(page.getByText('Words of 1 to 500 characters.')).toBeVisible();
  // Looks a step up by its number at the moment of use, so `end` can be named here although the
  // second step is added later.
  const step = (n: number) => page.getByRole('group', { name: `Step ${n}`, exact: true });
  const [ask, end] = [step(1), step(2)];
  await add.click();
  // The end is written first because the choices name their target by its words: "Step 2: Somebody
  // will be with you" can be selected only once step 2 has them.
  await end.getByLabel('Kind').selectOption('End');
  await end.getByLabel('Words').fill('Somebody will be with you in a minute.');
  await end.getByLabel('At the end').selectOption('Hand to a person (hot lead)');
  await ask.getByLabel('Kind').selectOption('Ask');
  await ask.getByLabel('Question').fill('What is it about?');
  for (const [n, label] of ['A repair', 'Something else'].entries()) {
    const choice = ask.getByRole('group', { name: `Choice ${n + 1}` });
    await choice.getByLabel('Choice', { exact: true }).fill(label);
    await choice.getByLabel('Then go to').selectOption('Step 2: Somebody will be with you');
  }
  await expectAccessible(page);
  // What is typed while the answer is on its way stays.
  await page.route('**/live-chat/tree', async (route) => {
    await ask.getByLabel('Question').pressSequentially(' Tell us.');
    await route.continue();
  });
  await saveTree.click();
  await expect(page.getByText('Version 1')).toBeVisible();
  await expect(ask.getByLabel('Question')).toHaveValue('What is it about? Tell us.');

  const { pageUrl } = (await (await api.get('/api/v1/live-chat')).json()) as { pageUrl: string };
  // A new context is a stranger to the app, with none of Ann's cookies.
  const visitor = await (await browser.newContext()).newPage();
  await visitor.goto(pageUrl);
  const box = visitor.getByRole('textbox', { name: /^Your message to/ });
  await box.fill('Hello');
  await visitor.keyboard.press('Enter');
  await visitor.getByRole('button', { name: 'A repair' }).click();
  await expect(visitor.getByText('Somebody will be with you in a minute.')).toBeVisible();
  await expect(box).toBeFocused();

  // Ben's name was ticked in the settings above, so he has to find the lead in his own activity.
  await ben.page.goto('/app/activity');
  await ben.page.getByText('Hot lead from your website').click();
  await expect(ben.page.getByText('Hot lead', { exact: true })).toBeVisible();
});

test('somebody asks, is not helped, and gets a person at Halvo Support', async ({
  team,
  browser,
  server,
}) => {
  test.slow();
  const { page } = await team.join('Ann Lee');
  const createdAt = new Date().toISOString();
  // The organization is made before its first person, and under the id that the server's setting
  // names.
  write(() => insert('organizations', { id: SUPPORT, name: 'Halvo Support', createdAt }));
  const ines = await (await browser.newContext({ baseURL: server.address })).newPage();
  const { token } = makePerson(SUPPORT, 'Ines', 'owner');
  // Signs Ines in with the token that `makePerson` gave, without the sign-in page. The cookie has
  // to be there before her first `goto`.
  await ines.context().addCookies([{ name: SESSION_COOKIE, value: token, url: server.address }]);

  await page.goto('/app/help');
  await page.getByRole('button', { name: 'Continue as Ann' }).click();
  await expect(page.getByRole('list', { name: 'Things to ask' })).toBeVisible();
  const box = page.getByRole('textbox', { name: 'Ask Fenwa' });
  await expect(box).toBeFocused();
  await box.fill('How do I make a channel?');
  // The question arrives, and the line is dead before the answer comes.
  await loseAnswers(page, '**/help/turns');
  await box.press('Enter');
  await expect(page.getByRole('alert')).toBeVisible();
  // The failed question is back in the box, so Enter alone sends it again. Since the first one did
  // arrive, the log may still show it only once.
  await expect(box).toHaveValue('How do I make a channel?');
  await page.unroute('**/help/turns');
  await box.press('Enter');
  const log = page.getByRole('log', { name: 'Messages' });
  await expect(log.getByText('How do I make a channel?')).toHaveCount(1);
  await expect(log.getByRole('button', { name: 'Enlarge the picture: Make a channel' })).toBeVisible();
  await expectAccessible(page);

  await log.getByRole('list', { name: 'Help articles' }).getByRole('button').first().click();
  const article = page.getByRole('dialog', { name: 'Make a channel' });
  await expect(article.getByRole('heading', { name: 'Keep it tidy' })).toBeVisible();
  // The article has an address of its own under Help, and closing it returns to `/app/help`.
  await expect(page).toHaveURL(/\/app\/help\/a\/make-a-channel$/);
  await expectAccessible(page);
  await article.getByRole('button', { name: 'Close article' }).click();
  await expect(page).toHaveURL(/\/app\/help$/);

  await page.getByRole('button', { name: "That didn't work" }).click();
  await page.getByRole('button', { name: 'Ask Halvo Support' }).click();
  await expect(page.getByText('Halvo Support has it. A person will reply here.')).toBeVisible();
  await expect(page.getByRole('main').getByRole('textbox')).toBeFocused();

  await ines.goto('/app/inbox');
  await ines.getByRole('button', { name: 'Show the 1 not given to anyone' }).click();
  await ines
    .getByRole('link', { name: /Ann Lee/ })
    .first()
    .click();
  const reply = ines.getByRole('textbox', { name: 'Your reply' });
  await reply.fill('Shall I make it for you?');
  await reply.press('Enter');
  // `log` belongs to Ann's page, so this waits for the reply to arrive there without a reload.
  await expect(log.getByText('Shall I make it for you?')).toBeVisible();
  const answer = page.getByRole('textbox', { name: 'Your message to Halvo Support' });
  await answer.fill('Yes, please');
  await answer.press('Enter');
  await expect(ines.getByText('Yes, please')).toBeVisible();
  // What came in live must also be there when the page is loaded afresh, and not a second time.
  await page.reload();
  await expect(log.getByText('Shall I make it for you?')).toBeVisible();
  await expect(log.getByText('Yes, please')).toHaveCount(1);
  await expectAccessible(page);
});

test('a visitor without an account gets help in the frame of any website', async ({ browser, server }) => {
  const frame = `<iframe title="Help" src="${server.address}/help?p=anything" width="400" height="640"></iframe>`;
  const website = await openWebsite(() => frame);
  const page = await (await browser.newContext()).newPage();
  // The page comes from another host than the frame inside it, as it would on a customer's
  // website.
  await page.goto(`http://shop.example:${website.port}`);
  const help = page.frameLocator('iframe');
  await help.getByLabel('First name').fill('Val');
  await help.getByLabel('Last name').fill('Ito');
  // A new address on each run, so the visitor is nobody the server has met.
  await help.getByLabel('Email').fill(`${randomUUID()}@mail.example`);
  await help.getByRole('button', { name: 'Continue' }).click();
  await help.getByRole('textbox', { name: 'Ask Fenwa' }).fill('How do I answer a customer?');
  // `fill` left focus in the box inside the frame, and the page's keyboard types wherever focus
  // is.
  await page.keyboard.press('Enter');
  await expect(help.getByRole('button', { name: "That didn't work" })).toBeVisible();
  await help.getByRole('button', { name: 'Watch tutorials' }).click();
  await expect(help.getByRole('heading', { name: 'First steps' })).toBeVisible();
  // The website's next page.
  await page.reload();
  // The frame starts again with the new page, yet the conversation is there without giving name
  // and e-mail a second time.
  await expect(help.getByText('How do I answer a customer?')).toBeVisible();
  website.close();
});

test('the tour opens once for somebody new, and again when they ask for it', async ({ team }) => {
  const { page, api } = await team.join('Ann');
  // Reading says "not seen" whatever the server has stored, so the tour opens. Other methods share
  // the address and go through, so marking it as seen really reaches the server.
  await page.route('**/me/intro', (route) =>
    route.request().method() === 'GET' ? route.fulfill({ json: { seenAt: null } }) : route.continue(),
  );
  await page.goto('/app/help');
  const tour = page.getByRole('dialog', { name: 'Welcome to Halvo Varno' });
  await expect(tour.getByText('1 of 6')).toBeVisible();
  // Starts to listen before the tour is closed and is awaited only afterwards; begun after Escape,
  // it could miss the request. The method is checked because reading uses the same address.
  const marked = page.waitForRequest(
    (request) => request.method() === 'PUT' && request.url().endsWith('/me/intro'),
  );
  for (const n of [2, 3]) {
    await tour.getByRole('button', { name: 'Next' }).press('Enter');
    await expect(tour.getByText(`${n} of 6`)).toBeVisible();
  }
  await expectAccessible(page);
  // Closed at 3 of 6: leaving early also counts as seen. When asked for again, the tour begins at
  // 1 and not where it was left.
  await page.keyboard.press('Escape');
  expect((await marked).postDataJSON()).toEqual({ seen: true });
  await expect(tour).toBeHidden();
  await page.getByRole('button', { name: 'Show the intro again' }).click();
  await expect(tour.getByText('1 of 6')).toBeVisible();
  // Goes past the page's route to the server itself, since the page only ever got the made-up
  // answer to this request.
  expect((await api.get('/api/v1/me/intro')).ok()).toBe(true);
});
