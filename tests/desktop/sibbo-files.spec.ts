/** A file that Sibbo finds opens in the app's own window, and the way back leads to the chat. */
import { randomUUID } from 'node:crypto';
import { makeOrganization, makePerson } from '#server/core/testing.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { photoWith } from '#server/domains/found-files/testing.ts';
import type { FileInfo } from '#shared/records/files.ts';
import { expect, test } from './support/desktop.ts';
import { signInInBrowser, startSigningIn } from './support/signing-in.ts';

test('a file that Sibbo finds opens over the chat, and others are saved', async ({
  startDesktop,
  context: browser,
  server,
}) => {
  const ann = makePerson(makeOrganization(), `Ann ${randomUUID()}`, 'owner');
  // Whatever the test prepares over HTTP goes through here as Ann. `more` is spread last and so
  // can replace a default header, and a refused request fails the test at once instead of showing
  // up later as a missing file.
  const ask = async (method: string, path: string, body: BodyInit, more: Record<string, string> = {}) => {
    const headers = { authorization: `Bearer ${ann.token}`, 'x-ketto-request': '1', ...more };
    const answer = await fetch(`${server.address}/api/v1${path}`, { method, headers, body });
    expect(answer.ok).toBe(true);
    return answer;
  };
  await ask('PATCH', '/ketto-ai', '{"enabled":true}');
  await ask('PUT', '/ketto-ai/consent', '{"agree":true}');
  const channel = makeConversation([ann], { name: 'boilers' });
  // Both names hold the word that the question asks for, so both can be offered. One is a photo
  // that can be shown, the other plain text under a name that ends in `.zip`.
  const files = { 'Guarantee, boiler.jpg': photoWith(['Five years']), 'Guarantee, pump.zip': 'no zip' };
  for (const [name, content] of Object.entries(files)) {
    // Encoded, the name fits into a header whatever its characters: `Guarantee, boiler.jpg` is
    // sent as `Guarantee%2C%20boiler.jpg`.
    const headers = { 'x-file-name': encodeURIComponent(name) };
    const { id } = (await (
      await ask('POST', '/files', new Blob([content as BlobPart]), headers)
    ).json()) as FileInfo;
    const message = { text: '', fileIds: [id], clientKey: randomUUID() };
    await ask('POST', `/chat/conversations/${channel}/messages`, JSON.stringify(message));
  }

  const desktop = await startDesktop({ keyring: true });
  const page = await desktop.page('/app');
  await desktop.startAgain(await signInInBrowser(browser, await startSigningIn(desktop, page), ann));
  await page.getByRole('button', { name: 'Sibbo', exact: true }).click();
  const sheet = page.getByRole('dialog', { name: 'Sibbo', exact: true });
  await sheet.getByRole('textbox', { name: 'Ask Sibbo anything' }).fill('Where is the guarantee?');
  await page.keyboard.press('Enter');
  await sheet.getByRole('radio', { name: /boiler\.jpg/ }).check();
  // A locator looks anew at each use, so this one serves both files and the check of the focus.
  const open = sheet.getByRole('button', { name: 'Open', exact: true });
  await open.click();
  const viewer = page.getByRole('dialog', { name: /^Guarantee, boiler/ });
  await expect(viewer.getByRole('img')).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(viewer).toBeHidden();
  // Closing the viewer gives the focus back to the button that opened it.
  await expect(open).toBeFocused();

  await sheet.getByRole('radio', { name: /pump\.zip/ }).check();
  await open.click();
  // The whole answer is searched as text, whichever part of it holds the name. It is polled
  // because saving goes on after the click.
  await expect.poll(async () => JSON.stringify(await desktop.system.look())).toContain('Guarantee, pump.zip');
  // Neither file opened a second window.
  expect((await desktop.system.look()).windows).toHaveLength(1);
});
