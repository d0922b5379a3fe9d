/** The phone app: its pages on a made-up phone. */
import { makeOrganization, makePerson } from '#server/core/testing.ts';
import { openPhone } from './support/phone.ts';
import { expect, test } from './support/test.ts';

test('started without a network, the app goes on by itself once there is one', async ({
  browser,
  server: { address },
}) => {
  const { token } = makePerson(makeOrganization('Tea house'), 'Ann', 'owner');
  const phone = await openPhone(browser, { platform: 'ios', address, token });
  const { page, context } = phone;
  await context.setOffline(true);
  await page.goto('https://localhost/app/inbox');
  await expect(page.getByRole('heading', { name: 'Halvo Varno is not answering' })).toBeVisible();
  await context.setOffline(false);
  await expect(page.getByRole('heading', { name: 'Inbox' })).toBeVisible();
  // The phone itself learns who is signed in, too.
  await expect
    .poll(() => phone.told('VarnoShared', 'setSession').at(-1))
    .toMatchObject({ token, server: address });
  await expect.poll(() => phone.told('VarnoShared', 'setSession').at(-1)).toHaveProperty('org');
  expect(phone.lost).toEqual([]);
  await context.close();
});
