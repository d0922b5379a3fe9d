/** What the kit's controls do that only a browser can tell, on the page that shows them all. */
import { expect, type Page, test } from '@playwright/test';
import { THEME_IDS } from '#shared/vocabulary/appearance.ts';
import { expectAccessible } from './support/accessible.ts';
import { serveKit } from './support/kit-page.ts';

/**
 * Filled in `beforeAll` and read only inside `openKit`. The loops that declare tests run while the
 * file loads, before there is an address, so they must not touch it.
 */
let kit: Awaited<ReturnType<typeof serveKit>>;

// Runs once per worker process, not once per test. Workers that run side by side have different
// parallel indexes, so their kits get different names.
test.beforeAll(async () => {
  kit = await serveKit(`kit-${test.info().parallelIndex}`);
});

test.afterAll(() => kit.server.close());

/**
 * `look` is a raw query string such as `theme=x&motion=still`. Nothing here encodes it, so a value
 * with special characters must be encoded by the caller.
 */
async function openKit(page: Page, look = ''): Promise<void> {
  await page.goto(`${kit.address}?${look}`);
}

/**
 * Without `exact`, "More actions" would also match "More actions, left", and Playwright refuses to
 * act on a locator that finds two elements.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

test('a menu is walked with the keys and gives the focus back', async ({ page }) => {
  await openKit(page);
  const more = button(page, 'More actions');
  const item = (name: string | RegExp) => page.getByRole('menuitem', { name });
  await more.press('Enter');
  await expect(item(/^Reply ?R$/), 'the first item is disabled').toBeFocused();
  // Up from the first item that can be used wraps round to the last, and Down wraps back. End
  // reaches the same last item directly.
  await page.keyboard.press('ArrowUp');
  await expect(item('Delete')).toBeFocused();
  await page.keyboard.press('ArrowDown');
  await expect(item(/^Reply ?R$/)).toBeFocused();
  await page.keyboard.press('End');
  await expect(item('Delete')).toBeFocused();
  await page.keyboard.press('Escape');
  await expect(more).toBeFocused();
  await expect(page.getByRole('menu')).toBeHidden();

  // Tab does not walk the menu: it closes it and moves on to the next button, where Escape above
  // went back to the opener.
  await more.press('Enter');
  await page.keyboard.press('Tab');
  await expect(button(page, 'More actions, left')).toBeFocused();
  await expect(page.getByRole('menu')).toBeHidden();

  await more.click();
  await expect(page.getByRole('menu')).toBeVisible();
  await more.click();
  await expect(page.getByRole('menu')).toBeHidden();
  // Opened once more, so that a click elsewhere on the page has something to close.
  await more.click();
  await page.getByRole('heading', { level: 1 }).click();
  await expect(page.getByRole('menu')).toBeHidden();
});

for (const direction of ['ltr', 'rtl']) {
  test(`a menu shows whole wherever its button stands (${direction})`, async ({ page }) => {
    await page.setViewportSize({ width: 390, height: 600 });
    await openKit(page, `dir=${direction}`);
    for (const name of ['More actions', 'More actions, left', 'More actions, center, above']) {
      await button(page, name).click();
      // A ratio of 1 asks for the whole item. The default would be content with a single visible
      // pixel.
      await expect(page.getByRole('menuitem', { name: 'Delete' })).toBeInViewport({ ratio: 1 });
      // Choosing an item closes the menu, so the next round again finds just one "Delete".
      await page.getByRole('menuitem', { name: 'Delete' }).click();
      await expect(page.getByRole('menu')).toBeHidden();
    }
  });
}

test('whoever saves with the keys keeps the focus, and saves once', async ({ page }) => {
  // The clock must be in place before the page loads, or the page would set its timers with the
  // real one.
  await page.clock.install();
  await openKit(page);
  // Saving takes a second, which a busy machine needs for the keys.
  await page.clock.pauseAt(Date.now() + 60_000);
  const form = page.locator('form', { has: page.getByLabel('Nickname') });
  const saved = form.getByRole('status');
  const controls = ['Save', 'Save a copy'].map((name) => form.getByRole('button', { name, exact: true }));
  // `n` counts from 0, so the three controls must end at "Saved: 1", "Saved: 2" and "Saved: 3".
  for (const [n, pressed] of [...controls, form.getByRole('switch')].entries()) {
    await pressed.focus();
    // These keys go to whatever holds the focus, not to `pressed`. The first one saves; the other
    // two come while saving and must neither count nor move the focus.
    for (let time = 0; time < 3; time++) await page.keyboard.press('Space');
    await expect(pressed).toBeFocused();
    await expect(pressed).toBeDisabled();
    // Enter in a text field submits the form without touching a button, so it is a second way to
    // save twice.
    await form.getByLabel('Nickname').press('Enter');
    await expect(saved).toHaveText(`Saved: ${n + 1}`);
    // Time stands still until here, so the control cannot become enabled before the checks above
    // have run.
    await page.clock.runFor(1000);
    await expect(pressed).toBeEnabled();
  }
  // A second counted press would have turned the switch off again. Three would leave it on, and
  // that case is caught by the count in the loop.
  await expect(form.getByRole('switch')).toBeChecked();
});

test('a question is answered or cancelled, never lost by a click beside it', async ({ page }) => {
  await openKit(page);
  const dialog = page.getByRole('dialog', { name: 'Delete ticket #1042?' });
  await button(page, 'Delete ticket').click();
  await expect(dialog.getByRole('button', { name: 'Cancel' }), 'Enter destroys nothing').toBeFocused();
  // The corner of the window lies beside the dialog. This click must change nothing, while Escape
  // below counts as Cancel.
  await page.mouse.click(5, 5);
  await expect(dialog).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(dialog).toBeHidden();
  await expect(button(page, 'Delete ticket')).toBeFocused();
});

test('a drawer asks before it goes, as often as one tries to leave', async ({ page }) => {
  await openKit(page);
  const drawer = page.getByRole('dialog', { name: 'New poll' });
  const question = page.getByRole('dialog', { name: 'Leave this poll?' });
  await button(page, 'New poll').click();
  await expect(drawer.getByLabel('Question')).toBeFocused();
  // Gives the drawer something to lose, which is also looked for after the question is cancelled.
  await page.keyboard.type('Lunch?');

  await drawer.getByRole('button', { name: 'More actions' }).click();
  await page.keyboard.press('Escape');
  await expect(page.getByRole('menu')).toBeHidden();
  await expect(question, 'Escape closed the menu only').toBeHidden();

  // Each round asks with one Escape and cancels with the next. One round would not be enough,
  // since browsers limit how often a page may hold back Escape on a dialog.
  for (let time = 0; time < 3; time++) {
    await page.keyboard.press('Escape');
    await expect(question).toBeVisible();
    await page.keyboard.press('Escape');
    await expect(question).toBeHidden();
  }
  // As a browser does that lost its patience with the page.
  await drawer.evaluate((dialog: HTMLDialogElement) => dialog.close());
  // `close()` sends no cancel event that the page could stop, so the question has to come after
  // the fact, and the typed text must outlive it.
  await question.getByRole('button', { name: 'Cancel' }).click();
  await expect(drawer.getByLabel('Question')).toHaveValue('Lunch?');

  await page.mouse.click(5, 5);
  await question.getByRole('button', { name: 'Leave' }).click();
  await expect(drawer).toBeHidden();
  await expect(button(page, 'New poll')).toBeFocused();
});

test('toasts follow the person into a drawer and back', async ({ page }) => {
  await openKit(page);
  const drawer = page.getByRole('dialog', { name: 'New poll' });
  await button(page, 'Toast with an action').click();
  await button(page, 'New poll').click();
  // Searched for inside the drawer, because nothing outside an open modal dialog can be clicked,
  // "Undo" included.
  await expect(drawer.getByText('Sending to helen')).toBeInViewport({ ratio: 1 });
  await drawer.getByRole('button', { name: 'Undo' }).click();
  await expect(drawer.getByText('Sending to helen')).toBeHidden();
  await expect(drawer.getByText('Not sent', { exact: true })).toBeVisible();
  await drawer.getByRole('button', { name: 'Cancel' }).click();
  // Searched for on the whole page. A second copy left behind in the drawer would fail here, as
  // the locator may find only one.
  await expect(page.getByText('Not sent', { exact: true })).toBeVisible();
});

test('what the tools of a text box write is undone like typed words', async ({ page }) => {
  await openKit(page);
  const box = page.getByLabel('Details (optional)');
  const undo = () => page.keyboard.press('Control+z');
  await box.fill('one 😀 two');
  // `fill` leaves the caret at the end, so this selects "two". The emoji takes two UTF-16 units,
  // which puts the word at offset 7, not 6; a tool that counted characters would set its stars one
  // place off.
  await box.press('Control+Shift+ArrowLeft');
  await box.press('Control+b');
  await expect(box).toHaveValue('one 😀 *two*');
  await page.keyboard.type('2');
  await expect(box, 'the word stays selected').toHaveValue('one 😀 *2*');
  // The first undo takes back the typed 2, the second the stars. The tool's change has to be a
  // step of its own in the browser's history.
  await undo();
  await undo();
  await expect(box).toHaveValue('one 😀 two');

  await button(page, 'Formatting').last().click();
  await box.press('Control+a');
  await button(page, 'Code block').click();
  await expect(box).toHaveValue('```\none 😀 two\n```');
  await undo();
  await expect(box).toHaveValue('one 😀 two');

  // Two stars would make 502 characters. The tool must then leave the text as it is, not push out
  // the last letters.
  await box.fill('x'.repeat(500));
  await box.press('Control+a');
  await button(page, 'Bold').click();
  await expect(box, 'no word is cut off at the limit').toHaveValue('x'.repeat(500));
});

test('colleagues are named and emoji picked with the keys alone', async ({ page }) => {
  await openKit(page);
  const box = page.getByLabel('Details (optional)');
  await box.fill('Thanks @');
  // A real key press after `fill`, so that the list opens from typing.
  await box.press('b');
  const colleagues = page.getByRole('listbox', { name: 'Tag someone' });
  await expect(colleagues.getByRole('option', { selected: true })).toHaveText(/Ben Marlow$/);
  await expectAccessible(page);
  await box.press('ArrowDown');
  await box.press('Enter');
  await expect(box).toHaveValue('Thanks @Bella Ortiz ');
  await expect(colleagues).toBeHidden();

  const emoji = page.getByRole('dialog', { name: 'Emoji' });
  await button(page, 'Emoji').press('Enter');
  await expect(emoji.getByLabel('Search emoji')).toBeFocused();
  await page.keyboard.type('heart');
  await expectAccessible(page);
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('ArrowRight');
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('ArrowDown');
  // Where four arrow keys end depends on the order of the results for "heart" and on how many
  // stand in a row. A change to either moves this target.
  await expect(button(page, 'red heart')).toBeFocused();
  await page.keyboard.press('Enter');
  // Written as escapes because the second character, which asks for the coloured form, cannot be
  // seen in the source.
  await expect(box).toHaveValue('Thanks @Bella Ortiz \u2764\uFE0F');
  await expect(box).toBeFocused();
  await page.keyboard.press('Escape');
  await expect(emoji).toBeHidden();
});

for (const theme of THEME_IDS) {
  test(`everyone can read ${theme}`, async ({ page }) => {
    await openKit(page, `theme=${theme}&motion=still`);
    await button(page, 'Fail').click();
    await button(page, 'Error toast').click();
    // Opened last and left open, so that one check covers the failure, the toast and the menu
    // together.
    await button(page, 'More actions').click();
    await expectAccessible(page);
  });
}
