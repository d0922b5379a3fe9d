import { expect, test } from './support/desktop.ts';

test('try', async ({ startDesktop }) => {
  const t = Date.now();
  const { page: pageAt, system } = await startDesktop({ keyring: true });
  const page = await pageAt('/app');
  console.log(Date.now() - t, page.url());
  await page.waitForTimeout(1500);
  console.log(await page.locator('body').innerText(), await page.evaluate(() => Object.keys(window.varnoDesktop ?? {})));
  console.log(JSON.stringify(await system.look(), null, 1));
});
