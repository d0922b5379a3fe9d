/*
 * Follows tickets from their arrival through rules, sharing out, snoozing and channels to paper,
 * and checks the opening hours on the same settings page. Mail comes in through a development
 * endpoint, and `receive` finds the ticket that a delivery made, so that a test can go on with its
 * id. Lost answers, slow answers and changes made at the same time are staged on purpose; the
 * checks after them ask that nothing is doubled, dropped or overwritten.
 */
import type { APIRequestContext, Page } from '@playwright/test';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import type { TicketListItem } from '#shared/records/tickets.ts';
import { expectAccessible } from './support/accessible.ts';
import { loseAnswers } from './support/lose-answers.ts';
import { expect, test } from './support/test.ts';

/**
 * Delivers one e-mail and answers the ticket with exactly that subject, or undefined if `api` sees
 * none. Subjects should differ within a test, as the first match wins. `more` is spread last, so
 * it can replace the sender or the text as well as add fields such as `html`.
 */
const receive = async (api: APIRequestContext, mailboxId: string, subject: string, more = {}) => {
  const data = {
    fromEmail: 'helen@mail.example',
    fromName: 'Helen Ashworth',
    subject,
    text: 'Hello',
    ...more,
  };
  const answer = await api.post(`/api/v1/mailboxes/${mailboxId}/dev-email`, { data });
  // A 204 has no body, so the ticket has to be looked up in the list. The list is read once,
  // without polling: the ticket must exist by the time the delivery is answered.
  expect(answer.status()).toBe(204);
  const { data: tickets } = (await (await api.get('/api/v1/tickets?view=all')).json()) as {
    data: TicketListItem[];
  };
  return tickets.find((ticket) => ticket.subject === subject);
};
const history = (page: Page) => page.getByRole('region', { name: 'History' });

test('an owner sets up rules and sharing, and shares out what waited', async ({ team }) => {
  const [olga, ann, ben] = [await team.join('Olga', 'owner'), await team.join('Ann'), await team.join('Ben')];
  // There to be left out: four people are in the organization, but three boxes are expected among
  // those who take new tickets.
  await team.join('Rea', 'read_only');
  const { organizationId, api, page } = olga;
  const [service, byHand] = [
    makeMailbox(organizationId),
    makeMailbox(organizationId, undefined, { name: 'Applications' }),
  ];
  // Two tickets in one mailbox and one in the other, made before there is any rule or sharing.
  // They wait with nobody on them until the end of the test.
  for (const mailboxId of [service, service, byHand]) makeTicket(organizationId, { mailboxId });

  await page.goto('/app/sorting');
  await page.getByLabel('New category').fill('Billing');
  await page.getByRole('button', { name: 'Add', exact: true }).click();
  await page.getByRole('button', { name: 'Write my own' }).click();
  const sheet = page.getByRole('dialog', { name: 'New rule' });
  await sheet.getByLabel('Rule name').fill('Billing');
  await sheet.getByLabel('Words, separated by commas').fill('invoice, refund');
  await expectAccessible(page);
  // A click beside the sheet loses nothing.
  await page.mouse.click(5, 300);
  const question = page.getByRole('dialog', { name: 'Discard your changes?' });
  // Cancels the discarding, not the sheet: the name and the words typed so far stay, and the rule
  // is completed from there.
  await question.getByRole('button', { name: 'Cancel' }).click();
  await sheet.getByLabel('File it under').selectOption('Billing');
  await sheet.getByLabel('Give it to').selectOption('Ben');
  // Holds back the request for the new rule until `answer()` is called. Without it the server
  // could be done before the focus is tried, and the sheet would already be gone.
  const { promise: answered, resolve: answer } = Promise.withResolvers<void>();
  await page.route('**/api/v1/rules', (route) => answered.then(() => route.continue()), { times: 1 });
  await sheet.getByRole('button', { name: 'Add rule' }).click();
  // What somebody wrote now would go with the sheet.
  await sheet.getByLabel('Rule name').focus();
  // While the rule is being saved the field must refuse the focus, although `focus()` was just
  // called on it.
  await expect(sheet.getByLabel('Rule name')).not.toBeFocused();
  answer();
  await expect(
    page.getByText(
      'When the subject or message mentions any of: invoice, refund: file it under Billing, give it to Ben.',
    ),
  ).toBeVisible();

  await page.getByLabel(/^Share new tickets evenly/).check();
  const takers = page.getByRole('group', { name: 'Who takes new tickets' });
  await expect(takers.getByRole('checkbox')).toHaveCount(3);
  // Two quick ticks, the second before the server has answered the first.
  await page.route('**/api/v1/varno-settings', async (route) => {
    // With 300 ms before each save goes out, the second tick falls into the wait of the first. If
    // it were sent with the list from before the first tick, Ann would drop out, and the assignees
    // checked further down would show it.
    await new Promise((resolve) => {
      setTimeout(resolve, 300);
    });
    await route.continue();
  });
  await takers.getByLabel('Ann').check();
  await takers.getByLabel('Ben').check();
  const applications = page.getByRole('group', { name: 'Applications' });
  await applications.getByLabel('New tickets go to').selectOption('Always to one person');
  await expect(
    applications.getByText('Choose someone. Until then this mailbox keeps its old setting.'),
  ).toBeVisible();
  await applications.getByLabel('New tickets go to').selectOption('Nobody, picked up by hand');
  // Saving is slowed by the route above, so this waits until the choice has settled. The mailbox
  // has to be on "nobody" before the waiting tickets are shared out.
  await expect(applications.getByLabel('New tickets go to')).toBeEnabled();
  await expectAccessible(page);

  // Delivered one after the other, since the order decides who gets what. "My refund" contains a
  // word of the rule and goes to Ben. The other two match no word and are shared evenly, the first
  // to Ann and the second to Ben.
  const [refund, leak, other] = [
    await receive(api, service, 'My refund'),
    await receive(api, service, 'A leak'),
    await receive(api, service, 'Another leak'),
  ];
  expect([refund, leak, other].map((ticket) => ticket?.assignee?.name)).toEqual(['Ben', 'Ann', 'Ben']);
  await ben.page.goto(`/app/tickets/${refund?.id}`);
  await expect(history(ben.page)).toContainText('Sorted by the rule “Billing”');
  await ann.page.goto(`/app/tickets/${leak?.id}`);
  await expect(history(ann.page)).toContainText('Shared out to Ann');

  // The three tickets from the start; the delivered ones have somebody already. Two of them lie in
  // the mailbox that shares its tickets and one in the mailbox set to nobody, hence 2 shared out
  // and 1 left.
  await expect(page.getByText('3 tickets with nobody on them.')).toBeVisible();
  await page.getByRole('button', { name: 'Share them out now' }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Share them out' }).click();
  await expect(
    page.getByText('Shared out 2 tickets; 1 left, their mailbox gives new tickets to nobody'),
  ).toBeVisible();

  // The row goes, and whoever uses the keyboard stays where they are.
  await page.getByRole('button', { name: 'Remove Billing' }).press('Enter');
  await page.getByRole('dialog').getByRole('button', { name: 'Remove category' }).press('Enter');
  // The pressed button disappears together with its row, so the focus needs a place that remains.
  await expect(page.getByRole('region', { name: 'Categories' })).toBeFocused();
});

test('a ticket is put off, comes back with its customer, and is told of in a channel', async ({ team }) => {
  const { page, api, organizationId, ...ann } = await team.join('Ann');
  const mailboxId = makeMailbox(organizationId);
  // `organizationId` was taken out of `ann` when the colleague was unpacked, so it is put back for
  // the member of the conversation.
  const channel = makeConversation([{ ...ann, organizationId }], { name: 'boilers' });
  const ticket = await receive(api, mailboxId, 'A leak');
  await page.goto(`/app/tickets/${ticket?.id}`);
  await page.getByRole('button', { name: 'Snooze' }).click();
  await expect(page.getByText(/^Snoozed until tomorrow/).first()).toBeVisible();
  await page.getByLabel('When').selectOption('Pick a date and time');
  await page.getByRole('button', { name: 'Remind me' }).click();
  await expect(page.getByText('Choose a date and time.')).toBeVisible();
  await page.getByLabel('When').selectOption('Next Monday, 9:00');
  await page.getByRole('button', { name: 'Remind me' }).click();
  // The press without a date was refused and must not have left a reminder behind, so one is
  // listed, not two.
  await expect(page.getByRole('list', { name: 'Your reminders' }).getByRole('listitem')).toHaveCount(1);
  await expectAccessible(page);

  // The number in brackets ties this e-mail to the ticket that is open on the page. The result is
  // not needed, as the ticket is known, and the history has to change without a reload.
  await receive(api, mailboxId, `Re: A leak [#${ticket?.number}]`);
  await expect(history(page)).toContainText('Back from snooze: the customer wrote');

  await page.getByRole('button', { name: 'Share to a channel' }).click();
  const sheet = page.getByRole('dialog', { name: `Share #${ticket?.number} to a channel` });
  await sheet.getByLabel('Where').selectOption('#boilers');
  await sheet.getByLabel('Add a note').fill('Seen this before?');
  // The answer is lost; the second press, with a better note, does not share it twice.
  const sharing = '**/api/v1/chat/conversations/*/messages';
  // Given without `times`, so answers stay lost for as many attempts as the page makes, until
  // `unroute` is called with the same pattern.
  await loseAnswers(page, sharing);
  await sheet.getByRole('button', { name: 'Share' }).click();
  await expect(sheet.getByRole('alert')).toBeVisible();
  await expectAccessible(page);
  await page.unroute(sharing);
  await sheet.getByLabel('Add a note').fill('Has anybody seen this before?');
  await sheet.getByRole('button', { name: 'Share' }).click();
  await expect(sheet).toBeHidden();
  // Done after the sharing, so that the card in the channel has to follow the ticket instead of
  // keeping the status it had when it was shared.
  await page.getByRole('group', { name: 'Status' }).getByRole('button', { name: 'Done' }).click();
  await page.goto(`/app/chat/${channel}`);
  // One card, although the message was sent once without an answer and once with one.
  await expect(page.getByRole('article', { name: /A leak/ })).toHaveCount(1);
  await expect(page.getByRole('article', { name: /A leak/ })).toContainText('Resolved');
});

test('a new ticket outlives its sheet and a lost answer, and opens on a discussion that begins with it', async ({
  team,
}) => {
  const { page, api } = await team.join('Ann');
  await page.goto('/app/inbox');
  const open = () => page.getByRole('button', { name: 'New ticket' }).click();
  await open();
  const sheet = page.getByRole('dialog', { name: 'New ticket' });
  await sheet.getByLabel('Subject').fill('The van is broken');
  await sheet.getByLabel(/^Details/).fill('It does not start.');
  // Waiting begins before the click and is awaited after it, so that the chooser cannot open
  // unnoticed.
  const chooser = page.waitForEvent('filechooser');
  await sheet.getByRole('button', { name: 'Attach files' }).click();
  await (await chooser).setFiles({
    name: 'van.png',
    mimeType: 'image/png',
    buffer: Buffer.from(PICTURE, 'base64'),
  });
  await expect(sheet.getByRole('button', { name: 'Create ticket' })).toBeEnabled();
  await expectAccessible(page);
  // Unlike the sheet for a rule, this one closes without a question. What was typed is kept
  // instead, and has to be there even after the reload.
  await page.mouse.click(5, 300);
  await expect(sheet).toBeHidden();
  await page.reload();
  await open();
  await expect(sheet.getByLabel('Subject')).toHaveValue('The van is broken');
  // The button is pressed once, though its first answer is lost: the page has to reach the ticket
  // without another press. The list is then read from the server, where a second attempt must not
  // have made a second ticket.
  await loseAnswers(page, '**/api/v1/tickets', { times: 1 });
  await sheet.getByRole('button', { name: 'Create ticket' }).click();
  await expect(page.getByRole('heading', { level: 1 })).toContainText('The van is broken');
  const { data } = (await (await api.get('/api/v1/tickets?view=all')).json()) as { data: unknown[] };
  expect(data).toHaveLength(1);
  const discussion = page.locator('#discussion');
  await expect(discussion).toContainText('It does not start.');
  // The picture was attached before the reload, so it has to come back with the draft and go along
  // into the ticket.
  await expect(discussion.getByRole('button', { name: 'Open van.png' })).toBeVisible();
});

test('a sign-in code is copied with one press by those who see its mailbox', async ({ team }) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  // Restricted to Ann. Ben is in the same organization but not in this mailbox, and serves as the
  // counter-check.
  const mailboxId = makeMailbox(ann.organizationId, [ann]);
  await ann.page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  for (const { page } of [ann, ben]) {
    // The bar has to appear without a reload, so both pages must be listening before the mail is
    // delivered. The wait ends once the response has begun, which suits a stream that stays open.
    const stream = page.waitForResponse('**/api/v1/events*');
    await page.goto('/app/inbox');
    await stream;
  }
  await receive(ann.api, mailboxId, 'Your sign-in code', {
    fromName: 'Slate',
    fromEmail: 'no-reply@slate.example',
    text: 'Your code is 104422. It expires in 10 minutes.',
  });
  const bar = ann.page.getByRole('region', { name: 'One-time codes from email' });
  // The name of the button spells the digits apart for screen readers, while the clipboard must
  // receive `104422` in one piece.
  await bar.getByRole('button', { name: 'Copy the Slate code 1 0 4 4 2 2' }).click();
  await expect(ann.page.getByText('Slate code copied')).toBeVisible();
  expect(await ann.page.evaluate(() => navigator.clipboard.readText())).toBe('104422');
  await expectAccessible(ann.page);
  // Being hidden is also true before anything has arrived. Checked after Ann's bar has shown, it
  // means that the delivery was announced and Ben still sees nothing.
  await expect(ben.page.getByRole('region', { name: 'One-time codes from email' })).toBeHidden();
  const erases = bar.getByLabel('Delete the email for good when I clear a code');
  // `check()` would demand the tick right after its click. Here the tick is awaited, and then the
  // box being enabled again, so that the setting has settled before clearing the code depends on
  // it.
  await erases.click();
  await expect(erases).toBeChecked();
  await expect(erases).toBeEnabled();
  await bar.getByRole('button', { name: 'Clear the Slate code' }).click();
  await expect(bar).toBeHidden();
  // With the box ticked, clearing the code also deletes the e-mail, so its ticket has to leave the
  // inbox.
  await expect(ann.page.getByText('Your sign-in code')).toBeHidden();
});

test('an e-mail is printed once, with its pictures, and saved as a PDF that fetches nothing', async ({
  team,
}) => {
  const { page, api, organizationId } = await team.join('Ann');
  const asked: string[] = [];
  // Listens on the context rather than the page, so that the requests of the print window count as
  // well, and starts before the first navigation.
  page.context().on('request', (request) => asked.push(new URL(request.url()).hostname));
  // The first image refers to the picture delivered with the mail, by the same `cid`; the second
  // would have to come from a foreign host, which must not show up in `asked`.
  const ticket = await receive(api, makeMailbox(organizationId), 'A leak', {
    html: '<p>See <b>this</b></p><img src="cid:leak"><img src="https://shop.example/seen"><script>alert(1)</script>',
    pictures: [{ cid: 'leak', pngBase64: PICTURE }],
  });
  // An init script runs in each new document of the context ahead of the page's own scripts, so
  // the replaced `print` is in place when the popup opens. Each call notes whether a picture had
  // loaded by then, as `naturalWidth` is 0 before that. The pictures are sought in a shadow root,
  // which a query on the document does not enter.
  await page.context().addInitScript(() => {
    const prints: boolean[] = [];
    Object.assign(window, { prints });
    window.print = () => {
      const pictures = [
        ...(document.querySelector('main div > div')?.shadowRoot?.querySelectorAll('img') ?? []),
      ];
      prints.push(pictures.some(({ naturalWidth }) => naturalWidth > 0));
    };
  });
  await page.goto(`/app/tickets/${ticket?.id}`);
  const popup = page.waitForEvent('popup');
  await page.getByRole('button', { name: 'Print' }).click();
  const paper = await popup;
  await expect(paper).toHaveTitle('A leak');
  const prints = () => paper.evaluate(() => (window as unknown as { prints: boolean[] }).prints);
  // One entry means that it printed once, and `true` that it waited for the picture. The same list
  // is read again at the end, to catch a late second print.
  await expect.poll(prints).toEqual([true]);
  await expectAccessible(paper);
  await paper.emulateMedia({ media: 'print' });
  await expect(paper.getByRole('button', { name: 'Print' })).toBeHidden();
  await expect(paper.getByText(/^Pictures from the internet are hidden/)).toBeHidden();
  await expect(paper.getByText('helen@mail.example')).toBeVisible();

  const address = await page.getByRole('link', { name: 'Save as PDF' }).getAttribute('href');
  const pdf = await api.get(address ?? '');
  expect(pdf.headers()['content-disposition']).toContain('A%20leak.pdf');
  // Latin-1 turns each byte into one character, so the binary parts do no harm and the file can be
  // searched as text. `/Subtype /Image` marks an embedded picture in a PDF.
  const content = (await pdf.body()).toString('latin1');
  expect(content.slice(0, 5)).toBe('%PDF-');
  expect(content).toContain('/Subtype /Image');
  expect(await prints()).toEqual([true]);
  expect(asked).not.toContain('shop.example');
});

test('two who change the vavado hours at once keep what each of them changed', async ({ team }) => {
  const { page, api } = await team.join('Olga', 'owner');
  // Plays the other person: it writes the hours straight to the server, past the open page, and
  // sends 17:00 as the end each time.
  const save = async (start: string) => {
    const data = { hours: { days: [1, 2], start, end: '17:00' } };
    expect((await api.patch('/api/v1/varno-settings', { data })).ok()).toBe(true);
  };
  await save('09:00');
  await page.goto('/app/sorting');
  const [opens, closes] = [page.getByLabel('Opens at'), page.getByLabel('Closes at')];
  // Typed but not saved when the other change comes in. The hours go from 09:00–17:00 to
  // 08:00–17:00 on the server, and the page has to take over 08:00 without losing its own 18:00,
  // so that saving gives 08:00–18:00.
  await closes.fill('18:00');
  await save('08:00');
  // Waits until the other change has reached the page; saving earlier would test something else.
  await expect(opens).toHaveValue('08:00');
  await page.getByRole('button', { name: 'Save vavado hours' }).click();
  await expect(page.getByText('Vavado hours saved')).toBeVisible();
  await expect(opens).toHaveValue('08:00');
  await expect(closes).toHaveValue('18:00');
  await page.getByRole('button', { name: 'Remove vavado hours' }).press('Enter');
  await expect(page.getByRole('region', { name: 'Vavado hours' })).toBeFocused();
});

/**
 * Stands below the tests that use it, which works because their bodies run after the whole module
 * has been loaded.
 */
const PICTURE =
  'iVBORw0KGgoAAAANSUhEUgAAAAoAAAAKCAYAAACNMs+9AAAAFUlEQVR42mP8z8BQz0AEYBxVSF+FABJADveWkH6oAAAAAElFTkSuQmCC';
