import { expectAccessible } from './support/accessible.ts';
import { expect, test } from './support/test.ts';

test('choosing Arabic turns the page right to left, and a reload keeps it', async ({ team }) => {
  const { page } = await team.join('Ann');
  const root = page.locator('html');
  const language = page.getByLabel('My language');
  await page.goto('/app/language');
  await expect(language).toHaveValue('');
  await expect(root).toHaveAttribute('dir', 'ltr');

  await language.selectOption('ar');
  await expect(root).toHaveAttribute('dir', 'rtl');
  await expect(page.getByText('Language saved.')).toBeVisible();
  await expect(language).toBeFocused();

  await page.reload();
  await expect(root).toHaveAttribute('dir', 'rtl');
  await expect(language).toHaveValue('ar');
  await expectAccessible(page);
});

test('a language that could not be saved stays as it was', async ({ team }) => {
  const { page } = await team.join('Ann');
  await page.goto('/app/language');
  await page.route('**/api/v1/me/language', (route) =>
    route.request().method() === 'PUT' ? route.abort() : route.fallback(),
  );
  const language = page.getByLabel('My language');
  await language.selectOption('de');
  await expect(page.getByText('Could not save your language just now. Try again.')).toBeVisible();
  await expect(language).toHaveValue('');
  await expect(language).toBeFocused();
});
