/** The phone app: its pages on a made-up phone. */
import { makeOrganization, makePerson } from '#server/core/testing.ts';
import { openPhone } from './support/phone.ts';
import { expect, test } from './support/test.ts';

const HOME = 'https://localhost/app';

test('started without a network, the app goes on by itself once there is one', async ({
  browser,
  server: { address },
}) => {
  const { token } = makePerson(makeOrganization('Tea house'), 'Ann', 'owner');
  const phone = await openPhone(browser, { platform: 'ios', address, token });
  const { page, context } = phone;
  await context.setOffline(true);
  await page.goto(`${HOME}/inbox`);
  await expect(page.getByRole('heading', { name: 'Halvo Varno is not answering' })).toBeVisible();
  await context.setOffline(false);
  await expect(page.getByRole('heading', { name: 'Inbox' })).toBeVisible();
  // The phone itself learns who is signed in, too.
  const session = () => phone.told('VarnoShared', 'setSession').at(-1);
  await expect.poll(session).toMatchObject({ token, server: address, org: expect.any(String) });
  expect(phone.lost).toEqual([]);
  await context.close();
});
