/*
 * Checks that a chosen language reaches the page, the notices in a chat and the server's answers,
 * and that it outlasts a reload, a failed save and a missing file of words. The first test chooses
 * on the language page; the others set it with `speak` before they open a page, so that the page
 * starts in it. Controls are then found by translated names, which `german` and `arabic` look up
 * from the English ones.
 */
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import type { Language } from '#shared/languages.ts';
import { expectAccessible } from './support/accessible.ts';
import { type Colleague, expect, test } from './support/test.ts';
import { wordsOf } from './support/words.ts';

/**
 * Each takes the English text, with values for its placeholders where it has some, and gives the
 * words to look for on the page.
 */
const [german, arabic] = [wordsOf('de'), wordsOf('ar')];

const speak = ({ api }: Colleague, language: Language) =>
  api.put('/api/v1/me/language', { data: { language } });

test('choosing Arabic turns the page right to left, and a reload keeps it', async ({ team }) => {
  const { page } = await team.join('Ann');
  const root = page.locator('html');
  await page.goto('/app/language');
  await expect(page.getByLabel('My language')).toHaveValue('');
  await expect(root).toHaveAttribute('dir', 'ltr');

  await page.getByLabel('My language').selectOption('ar');
  await expect(root).toHaveAttribute('dir', 'rtl');
  await expect(page.getByText(arabic('Language saved.'))).toBeVisible();
  // A locator is looked up anew at each use, so this one still works after the reload. That it is
  // found at all shows that the label has changed to Arabic.
  const language = page.getByLabel(arabic('My language'));
  await expect(language).toBeFocused();

  await page.reload();
  await expect(root).toHaveAttribute('dir', 'rtl');
  await expect(language).toHaveValue('ar');
  await expectAccessible(page);

  // Cuts off only the saving. The select must then fall back to Arabic and keep the focus, and the
  // error comes in the language that still holds.
  await page.route('**/api/v1/me/language', (route) => route.abort());
  await language.selectOption('de');
  await expect(page.getByText(arabic('Could not save your language just now. Try again.'))).toBeVisible();
  await expect(language).toHaveValue('ar');
  await expect(language).toBeFocused();
  await expect(root).toHaveAttribute('lang', 'ar');
});

test('two colleagues share a channel, one in German and one in Arabic', async ({ team }) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben', 'admin')];
  await Promise.all([speak(ann, 'de'), speak(ben, 'ar')]);
  const id = makeConversation([ann, ben], { name: 'front-desk' });
  for (const { page } of [ann, ben]) await page.goto(`/app/chat/${id}`);

  const menu = ann.page.getByRole('button', { name: german('Conversation settings'), exact: true });
  await menu.click();
  await ann.page.getByRole('menuitemradio', { name: german('Mute (mentions still reach you)') }).click();
  await expect(ann.page.getByText(german(' · muted'))).toBeVisible();
  await menu.click();
  await ann.page
    .getByRole('menuitem', { name: german('Leave {name}', { name: '#front-desk' }), exact: true })
    .click();
  // Written out in German, not looked up, so the finished sentence is checked with the name in its
  // place.
  await expect(ann.page.getByText('Sie haben #front-desk verlassen')).toBeVisible();

  await ben.page.getByRole('button', { name: arabic('Conversation settings'), exact: true }).click();
  await ben.page.getByRole('menuitem', { name: arabic('Edit channel'), exact: true }).click();
  // The last choice is the private one, as the "Make private" button that confirms it after saving
  // shows.
  await ben.page.getByRole('radio').last().check();
  await ben.page.getByRole('button', { name: arabic('Save'), exact: true }).click();
  await ben.page.getByRole('button', { name: arabic('Make private'), exact: true }).click();
  // The two escapes are invisible marks that isolate the name, so that "#front-desk" keeps its own
  // direction within the Arabic sentence.
  await expect(ben.page.getByText('\u2068#front-desk\u2069 خاصة الآن')).toBeVisible();
});

test('what the server says of an invitation is in German, too', async ({ team }) => {
  const ann = await team.join('Ann', 'owner');
  await speak(ann, 'de');
  const invite = () =>
    ann.api.post('/api/v1/team/seats/invite', { data: { email: 'amy@mail.example', role: 'staff' } });
  // The form below must meet an address that is already invited. Had this first invitation failed,
  // the form would send the first one and get another answer.
  expect((await invite()).ok()).toBe(true);
  await ann.page.goto('/app/team');
  const form = ann.page.getByRole('form', { name: german('Invite someone') });
  await form.getByLabel(german('Email address')).fill('amy@mail.example');
  await form.getByRole('button', { name: german('Send invitation') }).click();
  await expect(ann.page.getByText(/war schon eingeladen/)).toBeVisible();
});

test('words that do not come at the start are there once the connection is back', async ({ team }) => {
  const ann = await team.join('Ann');
  await speak(ann, 'de');
  const { page } = ann;
  // Only the file with the German words is stopped, so the page still starts and falls back to
  // English.
  await page.route('**/assets/de-*.js', (route) => route.abort());
  await page.goto('/app/language');
  await expect(page.getByText('Your settings')).toBeVisible();
  // Must come before the event, or the new attempt would be stopped as well.
  await page.unroute('**/assets/de-*.js');
  // The browser itself was never offline, so it would not send this event. There is no reload
  // either: the page has to fetch the words and redraw by itself.
  await page.evaluate(() => window.dispatchEvent(new Event('online')));
  await expect(page.locator('html')).toHaveAttribute('lang', 'de');
  await expect(page.getByRole('link', { name: german('My work'), exact: true })).toBeVisible();
});
