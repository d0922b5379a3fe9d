/*
 * Ann chooses a theme, a density and the key that sends on one device, then opens the same page in
 * a second browser context that has her cookies and nothing else of the first. Theme and density
 * must have come along, while the sending key stands at “Enter sends” there, because that choice
 * belongs to the device.
 */
import { expectAccessible } from './support/accessible.ts';
import { expect, test } from './support/test.ts';

test('how the app looks follows a person to their other devices, and what a device can do stays there', async ({
  browser,
  server,
  team,
}) => {
  const { page } = await team.join('Ann');
  await page.goto('/app/appearance');
  const root = page.locator('html');
  await expect(page.getByRole('radio', { name: /^Glass In use/ })).toBeChecked();
  await page.getByRole('radio', { name: /^Ink/ }).check({ force: true });
  await page.getByRole('radio', { name: /^Compact/ }).check({ force: true });
  await page.getByRole('radio', { name: /^Shift \+ Enter sends/ }).check({ force: true });
  await expect(root).toHaveAttribute('data-theme', 'ink');
  // Saving must be over before the second context loads the page, or it could still get the old
  // choices.
  await expect(page.getByText('Saved to you.')).toBeVisible();
  await expectAccessible(page);

  const other = await browser.newContext({ baseURL: server.address });
  await other.addCookies(await page.context().cookies());
  const elsewhere = await other.newPage();
  await elsewhere.goto('/app/appearance');
  await expect(elsewhere.locator('html')).toHaveAttribute('data-density', 'compact');
  await expect(elsewhere.getByRole('radio', { name: /^Ink In use/ })).toBeChecked();
  await expect(elsewhere.getByRole('radio', { name: /^Enter sends/ })).toBeChecked();
  await other.close();
});
