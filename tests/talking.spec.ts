/** Talking instead of typing: what was said stands where it was spoken, and a word that was put right stays right. */
import type { Page } from '@playwright/test';
import sharp from 'sharp';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import { type SpeechServer, startSpeechServer } from '#server/outside/speech/speech-server.ts';
import { expectAccessible } from './support/accessible.ts';
import { withDevices } from './support/calls/devices.ts';
import { test as base, expect } from './support/test.ts';

/**
 * One speech server serves all tests of a worker. The settings of the app's server ask for
 * `speech`, so it is up and its address known before they are made. What it was asked adds up from
 * test to test.
 */
const test = base.extend<object, { speech: SpeechServer }>({
  speech: [
    async ({}, use) => {
      const speech = await startSpeechServer(1500);
      await use(speech);
      await speech.stop();
    },
    { scope: 'worker' },
  ],
  serverSettings: [({ speech }, use) => use({ VARNO_SPEECH_URL: speech.address }), { scope: 'worker' }],
});
test.use(withDevices);

/**
 * Two colours give two files with different contents. The result is a promise, so callers have to
 * await it.
 */
const photo = (colour: string) =>
  sharp({ create: { width: 900, height: 600, channels: 3, background: colour } })
    .jpeg()
    .toBuffer();

/**
 * Without `exact` a name would also match as a part of longer ones, whatever their case: `quay`
 * would find any button with that word in its name.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
const box = (page: Page, name = '#yard') => page.getByRole('textbox', { name: `Message ${name}` });
/**
 * The button is found by its label, while its text shows the running time. The tests read that
 * time to know that something has been recorded.
 */
const stop = (page: Page) => button(page, 'Stop and write down what you said');

test('a word that Voice mishears is put right once and for all', async ({ speech, team }) => {
  const [ann, ben] = [await team.join('Ann', 'owner'), await team.join('Ben')];
  const yard = makeConversation([ann, ben], { name: 'yard' });
  makeConversation([ann, ben], { name: 'office' });
  const { page, api } = ann;
  // Ann is the owner here, and switches on for the team what the test needs.
  await api.patch('/api/v1/voice', { data: { enabled: true } });
  await api.patch('/api/v1/ketto-ai', { data: { enabled: true } });
  // Whoever switches it on has allowed it, and may take that back.
  await api.put('/api/v1/ketto-ai/consent', { data: { agree: false } });

  await page.goto(`/app/chat/${yard}`);
  await box(page).click();
  await page.keyboard.type('Hello');
  await button(page, 'Talk instead of typing').click();
  // A second has to pass before the stop, so that there is a recording to write down.
  await expect(stop(page)).toContainText('0:01');
  // Dictation and voice notes cannot record at the same time.
  await expect(button(page, 'Record a voice note')).toBeDisabled();
  await stop(page).click();
  // The spoken words come behind what was typed, with a space between that nobody entered.
  await expect(box(page)).toHaveValue('Hello the quay is here');
  // The focus is back in the box, so that typing can go on at once.
  await expect(box(page)).toBeFocused();

  await button(page, 'Fix a word').click();
  // While a word is being fixed, the words of the message are buttons.
  await button(page, 'quay').click();
  await expectAccessible(page);
  await page.getByRole('textbox', { name: "How it's spelt" }).fill('key');
  await page.keyboard.press('Enter');
  await expect(box(page)).toHaveValue('Hello the key is here');
  await expect(page.getByText('Added to My words.')).toBeVisible();

  // The next dictation has it right by itself, and comes to the place where it was spoken.
  await button(page, 'Talk instead of typing').click();
  await expect(stop(page)).toContainText('0:01');
  await stop(page).click();
  // Ann leaves after the stop but without waiting for the text, so the answer can arrive while
  // another channel is open.
  await page.getByRole('link', { name: 'office' }).click();
  await expect(box(page, '#office')).toHaveValue('');
  // Both dictations of this test are counted. The second request has reached the speech server by
  // then, but its text may still be on its way.
  await expect.poll(() => speech.asked.length).toBe(2);
  // An empty box passes the next check at once, so a text that lands in the wrong channel gets
  // time to show up first.
  await page.waitForTimeout(2000);
  await expect(box(page, '#office')).toHaveValue('');
  await page.getByRole('link', { name: 'yard' }).click();
  // The speech server still hears `quay`. That `key` stands here without a hand on it comes from
  // the word saved before.
  await expect(box(page)).toHaveValue('Hello the key is here the key is here');

  await button(page, 'Polish: tidy the grammar and layout').click();
  const dialog = page.getByRole('dialog', { name: 'Polish' });
  await dialog.getByRole('radio', { name: 'Friendly' }).check();
  await expectAccessible(page);
  await dialog.getByRole('button', { name: 'Polish' }).click();
  // Her consent was taken back at the start, so the first polish has to ask for it.
  await button(page, 'Allow').click();
  await expect(dialog).toBeHidden();
  await expect(box(page)).toHaveValue('Hello the key is here the key is here.');
  // Undo brings back the text from before the polish, without the full stop that it added.
  await button(page, 'Undo polish: back to your own words').click();
  await expect(box(page)).toHaveValue('Hello the key is here the key is here');
});

test('what was said is kept: when its speaker leaves, when the line breaks, and as it was before the polish', async ({
  speech,
  team,
}) => {
  const [ann, ben] = [await team.join('Ann', 'owner'), await team.join('Ben')];
  const yard = makeConversation([ann, ben], { name: 'yard' });
  makeConversation([ann, ben], { name: 'office' });
  const { page, api } = ann;
  await api.patch('/api/v1/voice', { data: { enabled: true } });
  await page.goto(`/app/chat/${yard}`);
  await button(page, 'Talk instead of typing').click();
  await expect(stop(page)).toContainText('0:01');
  // A colleague switches something on: nobody stops talking for that.
  await api.patch('/api/v1/ketto-ai', { data: { enabled: true } });
  await api.put('/api/v1/ketto-ai/consent', { data: { agree: true } });
  // From here on a dictation is polished without a click. Consent is given already, so no question
  // comes in between.
  await api.put('/api/v1/voice/polish', { data: { autoPolish: true } });
  // The time has gone on from 0:01, which shows that the three changes did not end the recording.
  await expect(stop(page)).toContainText('0:03');
  // Earlier tests of the same worker may have asked too, so the count is compared with itself and
  // not with a fixed number.
  const asked = speech.asked.length;
  await page.getByRole('link', { name: 'office' }).click();
  await expect(page.getByText('You left while you were talking. It is not written down yet.')).toBeVisible();
  // Leaving keeps the recording but sends nothing: it is written down when its speaker asks for
  // that.
  expect(speech.asked).toHaveLength(asked);

  await page.getByRole('link', { name: 'yard' }).click();
  await expect(button(page, 'Write down what you said before')).toBeVisible();
  // Just the first request is broken off. It has to be set up before the click, and `Try again`
  // then gets through with the same recording.
  await page.route('**/api/v1/voice/transcribe', (route) => route.abort(), { times: 1 });
  await button(page, 'Write it down').click();
  await button(page, 'Try again').click();
  // This is the polished text, with its capital and full stop. The undo below shows that the
  // spoken words were kept beside it.
  await expect(box(page)).toHaveValue('The quay is here.');
  await expect(button(page, 'Talk instead of typing')).toBeVisible();
  await button(page, 'Undo polish: back to your own words').click();
  await expect(box(page)).toHaveValue('the quay is here');
});

test('a voice note waits for whoever went elsewhere while they spoke, or took a call', async ({ team }) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  const { page } = ann;
  const yard = makeConversation([ann, ben], { name: 'yard' });
  makeConversation([ann], { name: 'office' });
  await page.goto(`/app/chat/${yard}`);
  await button(page, 'Record a voice note').click();
  await expect(page.getByText('0:01')).toBeVisible();
  await page.getByRole('link', { name: 'office' }).click();
  // The recording ended with the change of channel, so a new one could be started here.
  await expect(button(page, 'Record a voice note')).toBeVisible();
  await page.getByRole('link', { name: 'yard' }).click();
  // The locator looks anew at each check, so the same one serves for one note and later for two.
  const notes = page.getByRole('list', { name: 'Files to send' }).getByText(/^Voice note/);
  await expect(notes).toHaveCount(1);

  await button(page, 'Record a voice note').click();
  await ben.page.goto(`/app/chat/${yard}`);
  await button(ben.page, 'Start a call').click();
  // Taking the call ends the second recording, and its note has to join the first.
  await button(page, 'Accept').click();
  // The call is made small to get back to the conversation and its files.
  await button(page, 'Minimize').click();
  await expect(notes).toHaveCount(2);
});

test('a new ticket waits for its voice note, and keeps it when the sheet is closed', async ({ team }) => {
  const { page } = await team.join('Ann');
  await page.goto('/app/inbox');
  await button(page, 'New ticket').click();
  await page.getByRole('dialog').getByLabel('Subject').fill('The pump hums');
  await button(page, 'Record a voice note').click();
  await expect(page.getByText('0:01')).toBeVisible();
  // A ticket created now would go without the note that is still being spoken.
  await expect(button(page, 'Create ticket')).toBeDisabled();
  // The sheet is closed in the middle of the recording, not after it.
  await button(page, 'Cancel').click();
  await button(page, 'New ticket').click();
  await expect(page.getByRole('list', { name: 'Files to send' }).getByText(/^Voice note/)).toBeVisible();
  // The recording ended with the sheet, so nothing holds the ticket back any more.
  await expect(button(page, 'Create ticket')).toBeEnabled();
});

test('what was said to a customer stands behind the reply, and its photos get good names', async ({
  team,
}) => {
  const ann = await team.join('Ann', 'owner');
  const { page, api } = ann;
  await api.patch('/api/v1/voice', { data: { enabled: true } });
  await api.patch('/api/v1/ketto-ai', { data: { enabled: true } });
  // Whoever switches it on has allowed it, and may take that back.
  await api.put('/api/v1/ketto-ai/consent', { data: { agree: false } });
  const mailboxId = makeMailbox(ann.organizationId);
  const id = makeTicket(ann.organizationId, { mailboxId, subject: 'The tap drips' }, { text: 'It drips.' });
  await page.goto(`/app/tickets/${id}`);
  await button(page, 'Reply to Helen Ashworth by email').click();
  await page.keyboard.type('Hello Helen, ');
  // The cursor goes to the start on purpose: the spoken words must still come behind `Hello Helen,
  // ` and not before it.
  await page.keyboard.press('Home');
  await button(page, 'Talk instead of typing').click();
  await expect(stop(page)).toContainText('0:01');
  await stop(page).click();
  await expect(page.getByRole('textbox', { name: 'Your email' })).toHaveValue(
    'Hello Helen, the quay is here',
  );

  // The wait begins before the click, or the event could be missed. It is not awaited here,
  // because the click that causes it comes after.
  const chooser = page.waitForEvent('filechooser');
  await page
    .getByRole('form', { name: /^Email to/ })
    .getByRole('button', { name: 'Attach files' })
    .click();
  const [red, blue] = [await photo('red'), await photo('blue')];
  await (await chooser).setFiles([
    { name: 'IMG_1.jpg', mimeType: 'image/jpeg', buffer: red },
    { name: 'IMG_2.jpg', mimeType: 'image/jpeg', buffer: blue },
  ]);
  // The second photo has its button once it is attached, and naming should find both.
  await expect(button(page, 'Rename IMG_2.jpg')).toBeVisible();
  await button(page, 'Name with Halvo Qimo').click();
  // Consent was taken back above, so naming the files asks for it just as polishing does.
  await button(page, 'Allow').click();
  await expect(page.getByText('Sample names: no engine is set up here.')).toBeVisible();
  await expectAccessible(page);
  await button(page, 'Use these names').click();
  await expect(page.getByText('2 files renamed.')).toBeVisible();
  // The space after the subject asks for something more in each name, since two photos of one
  // ticket need to be told apart.
  await expect(page.getByRole('button', { name: /^Rename The tap drips / })).toHaveCount(2);

  await page.goto('/app/voice');
  await expect(page.getByRole('heading', { name: 'My words' })).toBeVisible();
  await expectAccessible(page);
  // Switching off asks once more, and the list of words leaves the page after the second click.
  await page.getByRole('switch').click();
  await button(page, 'Switch off').click();
  await expect(page.getByRole('heading', { name: 'My words' })).toBeHidden();
});
