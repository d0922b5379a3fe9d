/** Whoever leaves the app's pages without loading them anew, and comes back, finds what happened meanwhile. */
import type { Page } from '@playwright/test';
import { get, sql } from '#server/core/database.ts';
import { makeOrganization, makePerson } from '#server/core/testing.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import type { MessagePage } from '#shared/records/chat.ts';
import { type Colleague, expect, test } from './support/test.ts';

/**
 * Goes to a path inside the running page. A goto would load the document anew and throw away the
 * stale state that these tests are about.
 */
const open = (page: Page, path: string) =>
  page.evaluate((place) => {
    history.pushState(null, '', place);
    // Browsers do not fire popstate for pushState, so it is sent by hand to let the app notice the
    // new address.
    dispatchEvent(new PopStateEvent('popstate'));
  }, path);

/** As a phone does it, whose page stays. */
async function workIn({ page, api }: Colleague, organizationId: string, name: string): Promise<void> {
  // The server learns of the change first and the page is told second, so that whatever the page
  // then asks for is already answered for the new organization.
  await api.post('/api/v1/me/active-organization', { data: { organizationId } });
  await page.evaluate(() => dispatchEvent(new Event('varno:org-switched')));
  // The name in the sidebar shows that the page has followed. Without this wait the next step
  // could run in the old organization.
  await expect(page.getByLabel('Sidebar', { exact: true }).getByText(name)).toBeVisible();
}

/** Each answers the way back. */
const WAYS: Record<string, (ann: Colleague) => Promise<() => Promise<void>>> = {
  'a page outside of the frame': async ({ page }) => {
    await open(page, '/app/approve-sign-in');
    await expect(page.getByRole('heading', { name: 'Is it you signing in?' })).toBeVisible();
    // Nothing to undo here: the test opens the conversation itself after calling this.
    return async () => {};
  },
  'another organization': async (ann) => {
    const other = makeOrganization('Other company');
    // The fallbacks satisfy the types when no row is found. The user is looked up so that the
    // second membership belongs to the same person and not to a new Ann.
    const { userId = '' } =
      get<{ userId: string }>(sql`select userId from memberships where id = ${ann.membershipId}`) ?? {};
    makePerson(other, ann.name, 'staff', userId);
    await workIn(ann, other, 'Other company');
    // Handed back without being run, so that the caller can have things happen while Ann is away.
    return () => workIn(ann, ann.organizationId, 'Test company');
  },
};

for (const [way, leave] of Object.entries(WAYS)) {
  test(`who comes back from ${way} sees what was said meanwhile`, async ({ team }) => {
    const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
    const [tea, milk] = ['tea', 'milk'].map((name) => makeConversation([ann, ben], { name }));
    // The empty defaults are there for the types, since ids taken out of a mapped array may be
    // undefined. Every message gets a fresh key, so none passes for a repetition of another.
    const say = (id = '', text = '') =>
      ben.api.post(`/api/v1/chat/conversations/${id}/messages`, {
        data: { text, clientKey: crypto.randomUUID() },
      });
    // Said and seen before Ann leaves, so that her page already holds a version of this
    // conversation that can go stale.
    await say(tea, 'The kettle is on');
    await ann.page.goto(`/app/chat/${tea}`);
    await expect(ann.page.getByText('The kettle is on')).toBeVisible();
    const comeBack = await leave(ann);
    // Both are said between leaving and coming back: one where she will look, the other where only
    // the sidebar can tell her.
    await say(tea, 'Tea is ready');
    await say(milk, 'Milk is out');
    await comeBack();
    await open(ann.page, `/app/chat/${tea}`);
    await expect(ann.page.getByText('Tea is ready')).toBeVisible();
    await expect(ann.page.getByRole('link', { name: 'milk 1 unread' })).toBeVisible();
  });
}

test('a message whose page went before it had left is sent from whatever page comes next', async ({
  team,
}) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  const { page, api } = ann;
  const id = makeConversation([ann, ben], { name: 'tea' });
  const messages = `/api/v1/chat/conversations/${id}/messages`;
  await page.goto(`/app/chat/${id}`);
  // On its way for as long as the page is there.
  await page.route(`**${messages}`, () => {});
  const box = page.getByRole('form', { name: 'Message #tea' }).getByRole('textbox');
  await box.fill('We meet at ten');
  await box.press('Enter');
  await expect(box).toHaveValue('');
  const questions: string[] = [];
  // Once a listener is set, Playwright leaves the dialog to it, and the page would hang if it were
  // not answered. Accepting lets the page go.
  page.on('dialog', (question) => {
    questions.push(question.type());
    void question.accept();
  });
  await page.goto('/app');
  // Exactly one question is expected: the page warns because the message is still on its way.
  expect(questions).toEqual(['beforeunload']);
  // Lifted only now that the chat page is gone, so the message has to be sent from a page that
  // does not show the conversation.
  await page.unroute(`**${messages}`);
  const said = async () => ((await (await api.get(messages)).json()) as MessagePage).messages;
  // The array must also match in length, so a message sent twice would fail here.
  await expect.poll(said).toMatchObject([{ text: 'We meet at ten' }]);
});

test('a window in which somebody else was signed in meanwhile says nothing in their name', async ({
  team,
}) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  const id = makeConversation([ann, ben], { name: 'tea' });
  const { page } = ben;
  await page.goto(`/app/chat/${id}`);
  const box = page.getByRole('form', { name: 'Message #tea' }).getByRole('textbox');
  await box.fill('Ben writes this');
  // In another window of the same browser.
  await page.context().addCookies(await ann.page.context().cookies());
  // Ben's page still shows his text, but the request now carries Ann's cookies.
  await box.press('Enter');
  await expect(page.getByRole('button', { name: 'Your account' })).toContainText('Ann');
  await expect(page.getByText('Ben writes this')).toBeHidden();
  const { messages } = (await (
    await ann.api.get(`/api/v1/chat/conversations/${id}/messages`)
  ).json()) as MessagePage;
  // Ann belongs to the conversation and can read it, so an empty list means that nothing was
  // stored, not that it was kept from her.
  expect(messages).toEqual([]);
});
