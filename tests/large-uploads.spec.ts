/** Large files on their way: colleagues see them come, and a lost connection loses nothing. */
import { createHash, randomBytes } from 'node:crypto';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { expectAccessible } from './support/accessible.ts';
import { ownServer } from './support/own-server.ts';
import { expect, test } from './support/test.ts';

/**
 * Comparing digests keeps a failure readable: two short strings instead of 25 MiB of bytes.
 */
const sha256 = (path: string) => createHash('sha256').update(readFileSync(path)).digest('hex');

test('a message is there with the first piece of its file, which goes on by itself once the network is back', async ({
  team,
}, testInfo) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  const id = makeConversation([ann, ben], { name: 'tea' });
  for (const { page } of [ann, ben]) await page.goto(`/app/chat/${id}`);
  const survey = testInfo.outputPath('survey.dat');
  // Random bytes, so that a piece lost, doubled or put in the wrong place changes the digest.
  writeFileSync(survey, randomBytes(25 * 1024 * 1024));
  const released = Promise.withResolvers<void>();
  // Holds back the second piece, as they are numbered from 0. With `times: 1` the later attempt
  // passes freely.
  await ann.page.route(
    '**/pieces/1',
    async (route) => {
      await released.promise;
      await route.continue();
    },
    { times: 1 },
  );

  const chooser = ann.page.waitForEvent('filechooser');
  await ann.page.getByRole('button', { name: 'Attach files' }).click();
  await (await chooser).setFiles(survey);
  await ann.page.getByRole('form', { name: 'Message #tea' }).getByRole('textbox').fill('The survey');
  await ann.page.keyboard.press('Enter');
  // One piece has arrived: 4 of 25 MiB is 16%. The message is already there for both, though the
  // file is not.
  for (const { page } of [ann, ben]) {
    await expect(page.getByText('Still sending · 16%')).toBeVisible();
    await expectAccessible(page);
  }

  // Listened for before the network goes, so the failure cannot slip by. The held piece is
  // released only once the page is offline, which makes it fail.
  const failed = ann.page.waitForEvent('requestfailed', (request) => request.url().endsWith('/pieces/1'));
  await ann.page.context().setOffline(true);
  released.resolve();
  await failed;
  await expect(ben.page.getByText('Still sending · 16%')).toBeVisible();
  await ann.page.context().setOffline(false);

  // Nobody presses anything to resume. Ben's download link has to come from Ann's page going on by
  // itself.
  const download = ben.page.waitForEvent('download');
  await ben.page.getByTitle('Download survey.dat').click();
  expect(sha256(await (await download).path())).toBe(sha256(survey));
  // Her live events take a few seconds to come back.
  await expect(ann.page.getByTitle('Download survey.dat')).toBeVisible({ timeout: 15_000 });
});

/** Does it once the server has done what the page asks for there. The answer is lost. */
async function instead(page: Page, urlPattern: string, work: () => Promise<void>): Promise<void> {
  const session = await page.context().newCDPSession(page);
  const answered = new Promise<string>((resolve) => {
    // The listener must stand before `Fetch.enable`, or the first paused request could be missed.
    session.once('Fetch.requestPaused', ({ requestId }) => resolve(requestId));
  });
  // Pausing at the response means the server has already done its part, so the page will ask again
  // for something that is done.
  await session.send('Fetch.enable', { patterns: [{ urlPattern, requestStage: 'Response' }] });
  const requestId = await answered;
  await work();
  await session.send('Fetch.failRequest', { requestId, errorReason: 'ConnectionReset' });
  // Ends the interception, so the repeated request gets through.
  await session.detach();
}

test('a server that is killed again and again loses nothing of a file on its way', async ({
  team,
  server,
  browser,
}, testInfo) => {
  test.slow();
  const people = [await team.join('Ann'), await team.join('Ben')] as const;
  const id = makeConversation(people, { name: 'tea' });
  const own = await ownServer(server, browser, people);
  const [ann, ben] = own.pages;
  await Promise.all(own.pages.map((page) => page.goto(`/app/chat/${id}`)));
  const survey = testInfo.outputPath('survey.dat');
  writeFileSync(survey, randomBytes(25 * 1024 * 1024));

  const chooser = ann.waitForEvent('filechooser');
  await ann.getByRole('button', { name: 'Attach files' }).click();
  // Set up before the file is chosen, since sending may begin at once. The first kill then falls
  // while this piece is under way.
  const onItsWay = ann.waitForRequest('**/pieces/1');
  await (await chooser).setFiles(survey);
  const box = ann.getByRole('form', { name: 'Message #tea' }).getByRole('textbox');
  await box.fill('The survey');
  await box.press('Enter');
  // A draft begun after sending. It must survive every kill and not be mixed into the message.
  await box.fill('Half a');
  await onItsWay;
  await own.kill();
  await own.start();
  // Seven pieces of up to 4 MiB make 25 MiB, numbered 0 to 6. The kills thus hit a middle piece,
  // the last one and the request that completes the file.
  for (const step of ['*/pieces/3', '*/pieces/6', '*/finish']) {
    await instead(ann, step, own.kill);
    await own.start();
  }

  await expect(ann.getByTitle('Download survey.dat')).toBeVisible({ timeout: 60_000 });
  await expect(box).toHaveValue('Half a');
  await ben.reload();
  const download = ben.waitForEvent('download');
  await ben.getByTitle('Download survey.dat').click();
  expect(sha256(await (await download).path())).toBe(sha256(survey));
  // The repeated requests must not post the message twice.
  await expect(ben.getByText('The survey')).toHaveCount(1);
  // Once the file is complete, none of its pieces may stay on the disk.
  expect(readdirSync(join(own.data, 'file-pieces'))).toEqual([]);
  await own.end();
});
