/** People come to a team, get other roles and leave it, and somebody takes over what they were at work on. */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { simpleParser } from 'mailparser';
import { run, sql, write } from '#server/core/database.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import { expectAccessible } from './support/accessible.ts';
import { expect, test } from './support/test.ts';

/**
 * Finds the first link in a mail to this address among those the server has put in its outbox. It
 * reads the folder once and does not wait, so the mail has to be there already. Without a mail or
 * a link the answer is empty.
 */
async function linkTo(email: string, data: string): Promise<string> {
  const folder = join(data, 'outbox');
  const mails = await Promise.all(
    readdirSync(folder).map((name) => simpleParser(readFileSync(join(folder, name)))),
  );
  // The parser gives one object, a list or nothing for `to`. All three become a list here, and its
  // first entry is compared.
  const { text = '' } = mails.find(({ to }) => [to].flat()[0]?.text === email) ?? {};
  return /http\S+/.exec(text)?.[0] ?? '';
}

/**
 * The name may be any part of the row's text. The locator looks anew at each use, so a row can be
 * kept in a variable while the page changes under it.
 */
const rowOf = (page: Page, list: string, name: string) =>
  page.getByRole('region', { name: list }).getByRole('listitem').filter({ hasText: name });

test('somebody is invited and joins, and the team hears of them', async ({ browser, server, team }) => {
  // This gives the test three times the usual time.
  test.slow();
  const { page, ...ann } = await team.join('Ann', 'owner');
  const hello = makeConversation([ann], { name: 'hello' });
  await page.goto('/app/team');
  const welcome = page.getByRole('form', { name: 'When someone joins' });
  // The greeting checked at the end appears in this channel, so it is chosen and saved before
  // anybody is invited.
  await welcome.getByLabel('Announce new teammates in').selectOption('#hello');
  await welcome.getByRole('button', { name: 'Save' }).click();
  await expect(page.getByText('Saved', { exact: true })).toBeVisible();

  const form = page.getByRole('form', { name: 'Invite someone' });
  await form.getByLabel('Email address').fill('amy@mail.example');
  await form.getByLabel('What can they do?').selectOption('Manager');
  await form.getByRole('button', { name: 'Send invitation' }).click();
  // The row appears after the invitation has been made, so waiting for it also keeps the outbox
  // from being read too early.
  await expect(rowOf(page, 'Invitations waiting', 'amy@mail.example')).toContainText('Manager');
  await expect(form.getByLabel('Email address')).toHaveValue('');
  await expectAccessible(page);

  // A context of its own has none of Ann's cookies: Amy comes as somebody who is not signed in.
  const context = await browser.newContext({ baseURL: server.address });
  const amy = await context.newPage();
  // The new link goes where an old one still shows.
  await amy.goto('/invite#token=old');
  // The old token has to be refused first. The same tab then takes the real link, and nothing of
  // the refusal may stay.
  await expect(amy.getByRole('alert')).toBeVisible();
  await amy.goto(await linkTo('amy@mail.example', server.data));
  await expect(amy.getByText('on Halvo Varno as Manager.')).toBeVisible();
  // Amy has no account yet. The way leads through creating one and back to the invitation, which
  // she still has to accept.
  await amy.getByRole('button', { name: 'Sign in or create a Halvo Account to join' }).click();
  await amy.getByRole('link', { name: 'Create a Halvo Account' }).click();
  await amy.getByLabel('Your name').fill('Amy Adams');
  await amy.getByLabel('Email address').fill('amy@mail.example');
  await amy.getByLabel('Password').fill('tea at four');
  await amy.getByRole('button', { name: 'Create account' }).click();
  await amy.getByRole('button', { name: 'Join as amy@mail.example' }).click();
  await expect(amy.getByRole('heading', { level: 1 })).toBeVisible();
  await expect(amy).toHaveURL(/\/app/);
  await expect(amy.getByRole('link', { name: 'Browse channels' })).toBeVisible();
  // The day after, by the same e-mail.
  await amy.goto(await linkTo('amy@mail.example', server.data));
  // The same mail gives the same link. A used invitation explains itself and leads back to the
  // app, where Amy is still signed in.
  await expect(amy.getByText('This invitation has already been used.')).toBeVisible();
  await expectAccessible(amy);
  await amy.getByRole('link', { name: 'Back to Halvo Varno' }).click();
  await expect(amy.getByRole('link', { name: 'Browse channels' })).toBeVisible();
  await context.close();

  // Without a reload.
  await expect(rowOf(page, 'Members', 'Amy Adams')).toBeVisible();
  await expect(page.getByRole('region', { name: 'Invitations waiting' })).toBeHidden();
  await page.goto(`/app/chat/${hello}`);
  await expect(page.getByText('Amy Adams joined the team')).toBeVisible();
  await page.getByRole('button', { name: /^Say hi/ }).click();
  // One click sends the whole greeting, with the new member's name in it.
  await expect(page.getByText('Welcome to the team, @Amy Adams!')).toBeVisible();
});

test('somebody is added directly, chooses a password of their own, and may only read from then on', async ({
  browser,
  server,
  team,
}) => {
  test.slow();
  const { page, organizationId } = await team.join('Ann', 'owner');
  // Bea will be sent straight to this ticket after signing in, and writes her reply there.
  const ticket = makeTicket(organizationId, { mailboxId: makeMailbox(organizationId) });
  await page.goto('/app/team');
  const form = page.getByRole('form', { name: 'Add someone directly' });
  await form.getByLabel('Name').fill('Bea Brook');
  await form.getByLabel('Sign-in email').fill('bea@mail.example');
  await form.getByRole('button', { name: 'Add and get a temporary password' }).click();
  const sheet = page.getByRole('dialog', { name: 'Temporary password for Bea Brook' });
  // A missing text becomes an empty one, which the pattern below refuses.
  const password = (await sheet.getByLabel('Temporary password').textContent()) ?? '';
  // Four groups of four characters with hyphens between them, in the manner of
  // `ab12-cd34-ef56-gh78`.
  expect(password).toMatch(/^\w{4}(-\w{4}){3}$/);
  // Nobody is shown it again.
  await page.mouse.click(5, 5);
  await page.keyboard.press('Escape');
  await expect(sheet).toBeVisible();
  await expectAccessible(page);
  await sheet.getByRole('button', { name: 'I have given it to them' }).click();
  await expect(sheet).toBeHidden();
  // The focus returns to the button that opened the sheet, so whoever works by keyboard goes on
  // from the same place.
  await expect(form.getByRole('button', { name: 'Add and get a temporary password' })).toBeFocused();
  const row = rowOf(page, 'Members', 'Bea Brook');
  await expect(row).toContainText('Waiting for first sign-in');

  const context = await browser.newContext({ baseURL: server.address });
  const bea = await context.newPage();
  // The address to return to has to outlast both the sign-in and the choice of a new password.
  await bea.goto(`/api/auth/login?returnTo=/app/tickets/${ticket}`);
  await bea.getByLabel('Email address').fill('bea@mail.example');
  await bea.getByLabel('Password').fill(password);
  await bea.getByRole('button', { name: 'Sign in' }).click();
  // This is a second form with the same label: the temporary password was good for getting here,
  // and now Bea sets her own.
  await bea.getByLabel('Password').fill('my own words');
  await bea.getByRole('button', { name: 'Save and go on' }).click();
  await bea
    .getByRole('dialog', { name: 'Welcome to Halvo Varno' })
    .getByRole('button', { name: 'Skip' })
    .click();
  await bea.getByRole('button', { name: 'Reply to Helen Ashworth by email' }).click();
  const reply = bea.getByRole('textbox', { name: 'Your email' });
  await reply.fill('Somebody comes at two.');
  // Ann's page learns of the first sign-in without a reload.
  await expect(row).not.toContainText('Waiting for first sign-in');

  // Ann changes the role while Bea has an unsent reply open, so the change has to reach a page
  // that is in use.
  await row.getByLabel('Role for Bea Brook').selectOption('Read only');
  await expect(page.getByText('Role updated')).toBeVisible();
  // Bea's page takes the box away by itself, with nothing done on her side.
  await expect(reply).toBeHidden();
  // Nothing that was written is lost with it.
  await row.getByLabel('Role for Bea Brook').selectOption('Staff');
  // With the old role the box is back, and the unsent text is still in it.
  await expect(reply).toHaveValue('Somebody comes at two.');
  // A key shows the roles, and gives none.
  await row.getByLabel('Role for Bea Brook').press('ArrowDown');
  // The value is `staff`, while the choice above went by the label `Staff`. Had the key alone
  // picked the next role, the value would have changed.
  await expect(row.getByLabel('Role for Bea Brook')).toHaveValue('staff');
  await context.close();
});

test('whoever has to confirm who they are comes back to the form that they filled in', async ({ team }) => {
  const { page, organizationId } = await team.join('Ann', 'owner');
  // Joining leaves a session that counts as freshly confirmed. The time is taken out of the
  // database directly, so that the next delicate step has to ask.
  write(() => run(sql`update sessions set recentAuthUntil = null where organizationId = ${organizationId}`));
  await page.goto('/app/team');
  const form = page.getByRole('form', { name: 'Add someone directly' });
  await form.getByLabel('Name').fill('Bea Brook');
  await form.getByLabel('Sign-in email').fill('bea.brook@mail.example');
  await form.getByLabel('Temporary password').fill('four cups of tea');
  await form.getByRole('button', { name: 'Add and get a temporary password' }).click();
  const confirm = form.getByRole('button', { name: 'Confirm with Halvo Account' });
  // The focus moves to the way forward, so that it is not missed by whoever sent the form by
  // keyboard.
  await expect(confirm).toBeFocused();
  await confirm.click();
  await page.getByRole('button', { name: 'Yes, it is me' }).click();
  // Confirming leads away from the page, so the form is built anew here and what it shows was kept
  // in between.
  await expect(page).toHaveURL(/\/app\/team$/);
  await expect(form.getByLabel('Name')).toHaveValue('Bea Brook');
  // The name is kept on the way, but the password is not.
  await expect(form.getByLabel('Temporary password')).toHaveValue('');
  await form.getByRole('button', { name: 'Add and get a temporary password' }).click();
  // The same button now gets through, with the password field left empty.
  await expect(page.getByRole('dialog', { name: 'Temporary password for Bea Brook' })).toBeVisible();
});

test('somebody leaves, and a colleague takes over what they were at work on', async ({ team }) => {
  test.slow();
  const { page, ...ann } = await team.join('Ann', 'owner');
  const [cleo, dan, eve] = [await team.join('Cleo'), await team.join('Dan'), await team.join('Eve')];
  // Gus is there for the end of the test, where a guest leaves without work to hand over.
  await team.join('Gus', 'guest');
  const { organizationId } = ann;
  const mailboxId = makeMailbox(organizationId, [cleo]);
  // Three tickets: one without a mailbox and two in the one that Cleo belongs to. All are assigned
  // to Cleo, so they count as three to hand over.
  for (const box of [undefined, mailboxId, mailboxId]) {
    const id = makeTicket(organizationId, box ? { mailboxId: box } : {});
    await cleo.api.patch(`/api/v1/tickets/${id}`, { data: { assigneeMembershipId: cleo.membershipId } });
  }
  for (const name of ['one', 'two', 'three', 'four']) {
    // The first channel is private and the other three are open, and all four have to count.
    makeConversation([cleo, ann], { name, private: name === 'one' });
  }
  // Dan is in neither conversation, so whatever he reads of them later came with the handover.
  const direct = [ann, eve].map((other) => makeConversation([cleo, other], { kind: 'direct' }));
  for (const id of direct) {
    await cleo.api.post(`/api/v1/chat/conversations/${id}/messages`, {
      data: { text: 'The key is under the mat', clientKey: crypto.randomUUID() },
    });
  }
  // Cleo has the app open when the removal comes, which shows what happens to a page in use.
  await cleo.page.goto('/app');
  await expect(cleo.page.getByRole('navigation').first()).toBeVisible();

  await page.goto('/app/team');
  await rowOf(page, 'Members', 'Cleo').getByRole('button', { name: 'Remove Cleo' }).click();
  await expectAccessible(page);
  await page.getByRole('dialog').getByRole('button', { name: 'Remove' }).click();
  await expect(page.getByText('Removed from your team')).toBeVisible();
  // Nothing is clicked on Cleo's page: the app has to go away by itself within eight seconds.
  await expect(cleo.page.getByRole('navigation')).toHaveCount(0, { timeout: 8000 });

  const row = rowOf(page, 'Former members', 'Cleo');
  // The numbers are those made above: three tickets, four channels, the conversations with Ann and
  // Eve, and one mailbox.
  await expect(row).toContainText('3 open tickets · 4 channels · 2 conversations · 1 mailboxes');
  await row.getByRole('button', { name: 'Hand over Cleo' }).click();
  const question = page.getByRole('dialog', { name: 'Hand over Cleo’s work?' });
  await question.getByLabel('To').selectOption('Dan');
  await expectAccessible(page);
  await question.getByRole('button', { name: 'Hand over' }).click();
  await expect(
    page.getByText('Handed over to Dan: 3 tickets, 1 mailboxes, 4 channels, 2 conversations'),
  ).toBeVisible();
  // The row stays in the list and names who took over.
  await expect(row).toContainText('Handed over to Dan');

  const guests = page.getByRole('region', { name: 'Guests' });
  await guests.getByRole('button', { name: 'Remove Gus' }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Remove' }).click();
  // Guests have a list of their own, and it is empty once Gus has left.
  await expect(guests.getByRole('listitem')).toHaveCount(0);
  // Nobody takes a guest's seat.
  await expect(page.getByRole('region', { name: 'Former members' }).getByRole('listitem')).toHaveCount(1);

  // The second conversation is the one between Cleo and Eve. Dan can read what was said there, but
  // gets a notice that he cannot write.
  await dan.page.goto(`/app/chat/${direct[1]}`);
  await expect(dan.page.getByText('The key is under the mat')).toBeVisible();
  await expect(
    dan.page.getByText('This conversation was handed to you to read. You cannot write in it.'),
  ).toBeVisible();
  await expectAccessible(dan.page);
});
