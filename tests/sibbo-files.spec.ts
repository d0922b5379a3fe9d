/** Asking Sibbo for a file: it is found by the words on a photo, opens, and goes out again. */
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { photoWith } from '#server/domains/found-files/testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import type { FileInfo } from '#shared/records/files.ts';
import { expectAccessible } from './support/accessible.ts';
import { needProgram } from './support/programs.ts';
import { type Colleague, expect, test } from './support/test.ts';

/**
 * The name travels in a header, which cannot carry every character, so it is percent-encoded:
 * "Boiler guarantee, our terms.txt" becomes "Boiler%20guarantee%2C%20our%20terms.txt". The body is
 * the bare bytes, and the id that comes back is what a message lists in its fileIds.
 */
async function upload({ api }: Colleague, name: string, data: Uint8Array): Promise<string> {
  const answer = await api.post('/api/v1/files', {
    headers: { 'x-file-name': encodeURIComponent(name) },
    data: Buffer.from(data),
  });
  return ((await answer.json()) as FileInfo).id;
}

test('a guarantee that somebody once photographed is found, opened and sent again', async ({
  team,
  server,
}) => {
  needProgram('tesseract');
  const ann = await team.join('Ann Lee', 'owner');
  await ann.api.patch('/api/v1/ketto-ai', { data: { enabled: true } });
  await ann.api.put('/api/v1/ketto-ai/consent', { data: { agree: true } });
  await ann.api.patch('/api/v1/varno-settings', { data: { replyHoldSeconds: 30 } });
  const ticket = { mailboxId: makeMailbox(ann.organizationId), customerName: 'Kim Oak' };
  const ticketId = makeTicket(ann.organizationId, ticket);
  const photo = await upload(ann, 'IMG_2041.jpg', photoWith(['Boiler guarantee', 'Mill Lane, five years']));
  const sent = await ann.api.post(`/api/v1/tickets/${ticketId}/messages`, {
    data: { text: 'Here is your guarantee.', fileIds: [photo], clientKey: 'the-first-time', kind: 'reply' },
  });
  expect(sent.ok()).toBe(true);
  // One second more than the 30 seconds of replyHoldSeconds, so the first sending is past its hold
  // before anybody asks for the photo.
  server.moveClock(31_000);
  const notes = makeConversation([ann], { name: 'boilers' });
  const plan = await upload(ann, 'Boiler guarantee, our terms.txt', Buffer.from('Five years.'));
  await ann.api.post(`/api/v1/chat/conversations/${notes}/messages`, {
    data: { text: '', fileIds: [plan], clientKey: 'the-terms' },
  });
  const { page } = ann;
  await page.goto('/app');
  await page.getByRole('button', { name: 'Sibbo', exact: true }).click();
  const sheet = page.getByRole('dialog', { name: 'Sibbo', exact: true });
  const box = sheet.getByRole('textbox', { name: 'Ask Sibbo anything' });
  // A locator looks again at each use. Several tries below may leave several such groups, so every
  // use takes the first; without that, two matches would be an error.
  const card = sheet.getByRole('radiogroup', { name: 'Files Sibbo found' });
  // It is read in good time.
  await expect(async () => {
    // Each try moves the clock by 61 seconds and asks the question anew, rather than waiting for
    // an earlier answer to change. The short timeout of three seconds ends a vain try early enough
    // for the next one.
    server.moveClock(61_000);
    await box.fill('Where is the boiler’s guarantee?');
    await box.press('Enter');
    await expect(card.first().getByRole('group', { name: 'Also in pictures' })).toBeVisible({
      timeout: 3000,
    });
  }).toPass();
  await expect(card.first()).toContainText('Best match');
  await expect(card.first()).toContainText('words read from the photo');
  const row = card.first().getByRole('radio', { name: /IMG_2041/ });
  // The order counts in this pattern: the customer's name has to stand before the words from the
  // photo.
  await expect(row).toHaveAccessibleName(/Kim Oak .*Boiler guarantee/);
  await row.check();
  await expectAccessible(page);
  await sheet.getByRole('button', { name: 'Open', exact: true }).first().click();
  const viewer = page.getByRole('dialog', { name: /^IMG_2041\.jpg/ });
  await expect(viewer.getByRole('img')).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(viewer).toBeHidden();
  // Looking at the photo must not lose the choice, since the row has to be still chosen when "Send
  // again" is pressed.
  await expect(row).toBeChecked();

  await sheet.getByRole('button', { name: 'Send again' }).first().click();
  const proposal = sheet.getByRole('region', { name: 'Send IMG_2041.jpg to Kim Oak again' });
  await proposal.getByRole('button', { name: 'Send', exact: true }).click();
  // The clock stands still after the press, so the second sending is seen while its own hold still
  // runs.
  await expect(proposal.getByText(/Goes out in/)).toBeVisible();
});
