/*
 * Takes an owner from an empty signature form to a ticket reply that announces the signature. The
 * mailbox and its ticket are made directly beforehand, and the ticket hangs on that mailbox, so
 * that the reply at the end concerns the one the signature was saved for. The logo is generated at
 * run time, much larger than an e-mail should carry, to see it scaled down.
 */
import { randomBytes } from 'node:crypto';
import sharp from 'sharp';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import { expectAccessible } from './support/accessible.ts';
import { expect, test } from './support/test.ts';

test('a person makes their signature, with a logo that is small enough for every e-mail', async ({
  team,
}) => {
  const { page, organizationId } = await team.join('Ann', 'owner');
  const ticket = makeTicket(organizationId, { mailboxId: makeMailbox(organizationId) });
  await page.goto('/app/mailboxes');
  await page.getByRole('button', { name: 'Create my signature' }).click();
  await page.getByRole('textbox', { name: 'Job title' }).fill('Engineer');
  // As detailed as can be: no PNG of it is small.
  const raw = { width: 1000, height: 400, channels: 3 } as const;
  // The buffer has to match `raw` exactly: 1000 × 400 pixels × 3 channels = 1,200,000 random
  // bytes, which hardly compress.
  const photo = await sharp(randomBytes(raw.width * raw.height * 3), { raw })
    .png()
    .toBuffer();
  await page
    .locator('input[type="file"]')
    .setInputFiles({ name: 'a.png', mimeType: 'image/png', buffer: photo });
  await expect(page.getByRole('checkbox', { name: 'Show the business logo' })).toBeChecked();
  await page.getByRole('checkbox', { name: 'Add a confidentiality notice?' }).check();
  await expectAccessible(page);
  await page.getByRole('button', { name: 'Create', exact: true }).click();
  const preview = page.getByRole('region', { name: 'How it looks' });
  await expect(preview.getByText('Engineer, Test company')).toBeVisible();
  const logo = preview.getByRole('img', { name: 'Test company' });
  // Polled because `naturalWidth` is 0 until the image has loaded. It is the width of the picture
  // itself, not of its place on the screen, so 1000 pixels really became 480.
  await expect.poll(() => logo.evaluate((img: HTMLImageElement) => img.naturalWidth)).toBe(480);
  await expectAccessible(page);
  await page
    .getByRole('article', { name: 'Service' })
    .getByRole('button', { name: 'Save', exact: true })
    .click();
  await expect(page.getByText('Signature saved. Your replies now end with it.')).toBeVisible();
  await page.goto(`/app/tickets/${ticket}`);
  await page.getByRole('button', { name: 'Reply to Helen Ashworth by email' }).click();
  await expect(page.getByText('with your name and your own signature')).toBeVisible();
});
