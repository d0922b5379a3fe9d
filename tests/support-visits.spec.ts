/** Halvo Support is let in with a code, and sees what somebody shows them. */
import type { Browser, Page } from '@playwright/test';
import { SESSION_COOKIE } from '#server/core/routes.ts';
import { settings } from '#server/core/settings.ts';
import { makePerson } from '#server/core/testing.ts';
import { makeConversation, talk } from '#server/domains/chat/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import type { Me } from '#shared/records/me.ts';
import { expectAccessible } from './support/accessible.ts';
import { loseAnswers } from './support/lose-answers.ts';
import { type Colleague, expect, test } from './support/test.ts';

/** Somebody of Halvo Support, in a browser of their own. */
async function openConsole(browser: Browser, address = '') {
  // Belongs to the organization that the settings name as the support one. The sign-in page is
  // skipped: the token of the new session goes into the cookie before the first navigation. The
  // context is separate from those of the colleagues, and each test closes it at its end.
  const { token } = makePerson(settings.supportOrganization, 'Ines Okafor', 'manager');
  const context = await browser.newContext({
    baseURL: address,
    permissions: ['clipboard-read', 'clipboard-write'],
  });
  // A cookie given by `url` needs a full address, so both callers pass on `baseURL`.
  await context.addCookies([{ name: SESSION_COOKIE, value: token, url: address }]);
  const page = await context.newPage();
  await page.goto('/app/support');
  return page;
}

/** Makes a code, and answers its digits. */
async function makeCode({ page }: Colleague): Promise<string> {
  await page.goto('/app/support-access');
  await page.getByRole('radio', { name: 'Look and fix' }).check();
  await page.getByRole('button', { name: 'Make a code' }).click();
  // Answered as it is displayed, in two groups of four with a space between them.
  return page.getByLabel('Support code').innerText();
}

/**
 * Finds the organization through the e-mail address of one of its members. The last click names no
 * button, and a locator that matches several fails, so the search has to list exactly one.
 */
async function findOrganization(page: Page, somebody: Colleague): Promise<void> {
  await page.getByLabel('Email address').fill(await addressOf(somebody));
  await page.getByRole('button', { name: 'Find vavados' }).click();
  await page.getByRole('list', { name: 'Vavados' }).getByRole('button').click();
}

/**
 * The tests know a colleague by the displayed name, so the address is asked of the server.
 */
const addressOf = async ({ api }: Colleague) =>
  ((await (await api.get('/api/v1/me')).json()) as Me).user.email;

test('Halvo Support looks in, sees one message, fixes a ticket, and is sent away', async ({
  team,
  browser,
  baseURL,
}) => {
  // Three people, one after the other.
  test.slow();
  const [owner, ben] = [await team.join('Nora Finch', 'owner'), await team.join('Ben Reed')];
  const conversation = makeConversation([owner, ben], { name: 'general' });
  talk(conversation, owner.membershipId, 2);
  const ticket = makeTicket(owner.organizationId);
  // Left open from here on, so that the banner and the hidden messages are tried on a page that
  // was there before the visit began.
  await ben.page.goto(`/app/chat/${conversation}`);

  const code = await makeCode(owner);
  expect(code).toMatch(/^\d{4} \d{4}$/);
  await expectAccessible(owner.page);

  const ines = await openConsole(browser, baseURL);
  await findOrganization(ines, owner);
  // Pasted with its space, nine characters for eight digits, which the field has to accept. The
  // other test types the digits without it.
  await ines.evaluate((text) => navigator.clipboard.writeText(text), code);
  await ines.getByLabel('Code', { exact: true }).press('ControlOrMeta+V');
  await expectAccessible(ines);
  await ines.getByRole('button', { name: 'Open visit' }).click();
  for (const { page } of [owner, ben]) {
    await expect(page.getByText('Ines from Halvo Support is connected').first()).toBeVisible();
  }
  await expect(owner.page.getByText('Halvo Support has used this code.')).toBeVisible();

  await ines.getByRole('tab', { name: 'Chat' }).click();
  await ines.getByRole('button', { name: 'general' }).click();
  const messages = ines.getByRole('list', { name: 'Messages' });
  // Both messages are listed, but as placeholders with the sender in place of the words.
  await expect(messages.getByText(/^Message hidden · Nora · /)).toHaveCount(2);
  const second = ben.page.getByRole('listitem').filter({ hasText: 'Message 2' });
  await second.hover();
  await second.getByRole('button', { name: 'More actions' }).click();
  await ben.page.getByRole('menuitem', { name: 'Show to Halvo Support' }).click();
  await expect(messages).toContainText('Message 2');
  // Showing one message must not reveal its neighbour.
  await expect(messages).not.toContainText('Message 1');
  // Either form of the mark will do, a label on an element or a text inside the message.
  await expect(
    ben.page.getByLabel('Shown to Halvo Support').or(second.getByText('Shown to Halvo')),
  ).toBeVisible();

  await ines.getByRole('tab', { name: 'Tickets' }).click();
  await ines.getByRole('button', { name: 'Ticket #1' }).click();
  const toolbox = ines.getByRole('region', { name: 'Toolbox' });
  await toolbox.getByRole('button', { name: 'Move to Trash' }).click();
  const question = ines.getByRole('dialog', { name: 'Move this ticket to Trash?' });
  await expect(question).toContainText('Ticket #1 leaves the inbox and goes to Trash.');
  await question.getByRole('button', { name: 'Move to Trash' }).click();
  await expect(ines.getByRole('button', { name: 'Ticket #1 · In Trash' })).toBeVisible();
  await expectAccessible(ines);
  await ben.page.goto(`/app/tickets/${ticket}`);
  await expect(ben.page.getByText('Halvo Support deleted it')).toBeVisible();
  // However far down somebody reads.
  await ben.page.setViewportSize({ width: 1280, height: 400 });
  // Tried again until it works, since the page may still be too short while it loads or adapts to
  // the low window. More than 100 pixels proves that it did scroll, without which the check of the
  // banner would say little.
  await expect(async () => {
    await ben.page.evaluate(() => scrollTo(0, document.body.scrollHeight));
    expect(await ben.page.evaluate(() => scrollY)).toBeGreaterThan(100);
  }).toPass();
  // A ratio of 1 asks for the whole line to be in view, not just its edge.
  await expect(ben.page.getByText('from Halvo Support is connected')).toBeInViewport({ ratio: 1 });
  await toolbox.getByRole('button', { name: 'Restore' }).click();
  await ines
    .getByRole('dialog', { name: 'Restore this ticket?' })
    .getByRole('button', { name: 'Restore' })
    .click();
  // Ben's page has not been reloaded since the restoring, so the news has to reach it by itself.
  await expect(ben.page.getByText('Halvo Support restored it')).toBeVisible();

  await ines.getByRole('tab', { name: 'People' }).click();
  await ines.getByRole('button', { name: '1 device for Ben' }).click();
  await ines.getByRole('list', { name: 'Devices' }).getByRole('button').click();
  await toolbox.getByRole('button', { name: 'Sign out this device' }).click();
  await ines.getByRole('dialog').getByRole('button', { name: 'Sign out', exact: true }).click();
  // Nothing is done on Ben's page: ending its session from outside has to take it to the sign-in.
  await expect(ben.page).toHaveURL(/halvo-account|sign/);

  const banner = owner.page.getByRole('region', { name: 'Halvo Support', exact: true });
  await banner.getByRole('button', { name: 'End now' }).click();
  await owner.page.getByRole('button', { name: 'End visit' }).click();
  await expect(ines.getByRole('heading', { name: 'Session ended' })).toBeVisible();
  await expect(ines.getByText('The vavado ended it.')).toBeVisible();
  await expectAccessible(ines);
  await expect(banner).toBeHidden();
  await owner.page.getByText('Ines · Look and fix').click();
  const record = owner.page.getByRole('region', { name: 'Support visits' });
  // What the owner can read afterwards, matching the steps above. The last line records something
  // a colleague did, not the visitor.
  for (const line of [
    'Let in with a code',
    'Looked at the ticket list',
    'Moved a ticket to Trash',
    'Showed message to Halvo Support',
  ]) {
    await expect(record).toContainText(line);
  }
  await ines.context().close();
});

test('neither a lost answer nor a wrong clock keeps Halvo Support out', async ({
  team,
  browser,
  baseURL,
}) => {
  const owner = await team.join('Nora Finch', 'owner');
  // Sets the clock of the page 20 × 60,000 ms ahead, and before the page is opened, so that its
  // scripts never see the right time. The timer must still start at about 15 minutes; reckoned
  // from this clock alone, the code would seem to have expired 5 minutes ago.
  await owner.page.clock.install({ time: Date.now() + 20 * 60_000 });
  const code = await makeCode(owner);
  await expect(owner.page.getByRole('timer')).toHaveText(/^1[45]:\d\d left$/);

  const ines = await openConsole(browser, baseURL);
  await findOrganization(ines, owner);
  await ines.getByLabel('Code', { exact: true }).fill(code.replace(' ', ''));
  const open = ines.getByRole('button', { name: 'Open visit' });
  // Only the first answer is lost. The second press sends the same code again, and has to lead
  // into the visit instead of being turned away because the code was used.
  await loseAnswers(ines, '**/api/support/v1/visits', { times: 1 });
  await open.click();
  await expect(ines.getByRole('alert')).toContainText('Could not reach');
  await expect(ines.getByLabel('Code', { exact: true })).toBeFocused();
  await open.click();
  await expect(ines.getByRole('heading', { name: 'Overview' })).toBeVisible();

  // Without `times`, so the visit cannot be loaded until the routes are removed. After the reload
  // the console still has to offer the way back, and a failure there must leave a button to try
  // again.
  await loseAnswers(ines, '**/api/support/v1/visits/*?*');
  await ines.reload();
  await ines.getByRole('button', { name: 'Return to session' }).click();
  const again = ines.getByRole('button', { name: 'Try again' });
  await expect(again).toBeVisible();
  // Comes before the press, or that attempt would go unanswered too.
  await ines.unrouteAll();
  await again.click();
  await expect(ines.getByRole('heading', { name: 'Overview' })).toBeVisible();
  await ines.context().close();
});
