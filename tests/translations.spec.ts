/** What others write shows in the reader's own language, and a customer gets the answer in theirs. */
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import { startTranslator, type Translator } from '#server/outside/translator/translator.ts';
import { expectAccessible } from './support/accessible.ts';
import { test as base, expect } from './support/test.ts';

/**
 * Both fixtures live as long as a worker. The settings ask for the translator, so Playwright
 * starts it first and its address is known before the server gets it. The plain `object` says that
 * nothing is added for single tests.
 */
const test = base.extend<object, { translator: Translator }>({
  translator: [
    async ({}, use) => {
      const translator = await startTranslator();
      await use(translator);
      // Comes after `use`, so it runs when the worker is done and the server needs no translations
      // any more.
      await translator.stop();
    },
    { scope: 'worker' },
  ],
  serverSettings: [
    ({ translator }, use) => use({ VARNO_TRANSLATION_URL: translator.address }),
    { scope: 'worker' },
  ],
});

test('a message follows its writer’s corrections, in the reader’s language', async ({ team, translator }) => {
  const [ann, cora] = [await team.join('Ann', 'owner'), await team.join('Cora')];
  const yard = makeConversation([ann, cora], { name: 'yard' });
  const { page } = ann;
  // Both sentences are taught before either is written, so no translation can be asked for too
  // early.
  translator.teach('Das Dach ist undicht.', 'The roof leaks.');
  translator.teach('Das Dach ist dicht.', 'The roof is tight.');
  // Writes as Cora through the API, so one browser page is enough. The fresh key tells each
  // message from the others, and the id is kept for the correction.
  const say = async (text: string) => {
    const data = { text, clientKey: crypto.randomUUID() };
    const answer = await cora.api.post(`/api/v1/chat/conversations/${yard}/messages`, { data });
    return ((await answer.json()) as { id: string }).id;
  };
  // Sent before Ann looks, whereas the correction further down reaches a page that is already
  // open.
  const id = await say('Das Dach ist undicht.');
  await page.goto(`/app/chat/${yard}`);
  await expect(page.getByText('The roof leaks.')).toBeVisible();
  await expect(page.getByText('Translated from German')).toBeVisible();
  await page.getByRole('button', { name: 'Show original' }).click();
  await expect(page.getByText('Das Dach ist undicht.')).toBeVisible();
  await expectAccessible(page);
  const data = { text: 'Das Dach ist dicht.', mentions: [] };
  await cora.api.patch(`/api/v1/chat/messages/${id}`, { data });
  // Ann had switched to the original, yet the corrected message has to show in her language. The
  // new text is awaited first, then the old one must be gone.
  await expect(page.getByText('The roof is tight.')).toBeVisible();
  await expect(page.getByText('The roof leaks.')).toBeHidden();
});

test('a customer is answered in their language, with the words as they were written', async ({
  team,
  translator,
}) => {
  const ann = await team.join('Ann', 'owner');
  const { page } = ann;
  const mailboxId = makeMailbox(ann.organizationId);
  // Taught without the quoted line that the email ends with, so the translation appears only if
  // the quote is kept out of the text that is translated.
  translator.teach('Wir haben noch kein Wasser, seit 12 Tagen.', 'We still have no water, for 12 days.');
  // The time differs on purpose, 10:30 against 11:30. That is what brings up the warning about
  // numbers below.
  translator.teach('We come at 10:30.', 'Wir kommen um 11:30.');
  const id = makeTicket(
    ann.organizationId,
    { mailboxId, subject: 'Kein Wasser' },
    { text: 'Wir haben noch kein Wasser, seit 12 Tagen.\n\n> Was ist passiert?' },
  );
  await page.goto(`/app/tickets/${id}`);
  await expect(page.getByText('We still have no water, for 12 days.')).toBeVisible();
  await page.getByRole('button', { name: 'Reply to Helen Ashworth by email' }).click();
  // Types into whatever has the focus, so this also needs the reply box to take it when it opens.
  await page.keyboard.type('We come at 10:30.');
  await page.getByRole('button', { name: 'Reply in German' }).click();
  const preview = page.getByRole('region', { name: 'This exact text will be sent:' });
  await expect(preview).toBeFocused();
  await expect(preview).toContainText('Check the numbers: they may differ in the translation.');
  // While the preview is open its own button is the one that sends, so the untranslated text
  // cannot go out by mistake.
  await expect(page.getByRole('button', { name: 'Send email' })).toBeHidden();
  await expectAccessible(page);

  // Another text is another translation.
  await page.getByRole('textbox', { name: 'Your email' }).fill('We come today.');
  // A preview promises the exact text, so it may not outlive the words that it was made from.
  await expect(preview).toBeHidden();
  await page.getByRole('button', { name: 'Reply in German' }).click();
  await page.getByRole('button', { name: 'Send this' }).click();
  // This sentence was not taught, so the translator answers it with the language in front. Seeing
  // that proves that the new text was translated, and not the earlier one sent.
  await expect(page.getByText('(de) We come today.')).toBeVisible();
  await expect(page.getByText('(Original / English)')).toBeVisible();
});
