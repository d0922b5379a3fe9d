/** Large files on their way: colleagues see them come, and a lost connection loses nothing. */
import { createHash, randomBytes } from 'node:crypto';
import { readFileSync, writeFileSync } from 'node:fs';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { expectAccessible } from './support/accessible.ts';
import { expect, test } from './support/test.ts';

const sha256 = (path: string) => createHash('sha256').update(readFileSync(path)).digest('hex');

test('a message is there with the first piece of its file, which goes on by itself once the network is back', async ({
  team,
}, testInfo) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  const id = makeConversation([ann, ben], { name: 'tea' });
  for (const { page } of [ann, ben]) await page.goto(`/app/chat/${id}`);
  const survey = testInfo.outputPath('survey.dat');
  writeFileSync(survey, randomBytes(25 * 1024 * 1024));
  const released = Promise.withResolvers<void>();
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
  for (const { page } of [ann, ben]) {
    await expect(page.getByText('Still sending · 16%')).toBeVisible();
    await expectAccessible(page);
  }

  const failed = ann.page.waitForEvent('requestfailed', (request) => request.url().endsWith('/pieces/1'));
  await ann.page.context().setOffline(true);
  released.resolve();
  await failed;
  await expect(ben.page.getByText('Still sending · 16%')).toBeVisible();
  await ann.page.context().setOffline(false);

  const download = ben.page.waitForEvent('download');
  await ben.page.getByTitle('Download survey.dat').click();
  expect(sha256(await (await download).path())).toBe(sha256(survey));
  // Her live events take a few seconds to come back.
  await expect(ann.page.getByTitle('Download survey.dat')).toBeVisible({ timeout: 15_000 });
});
