/*
 * Founds organizations through the route as somebody who is in none yet, then compares what /me
 * says with what the tables hold. One test sends the same founding twice, the other sends time
 * zones that do not exist.
 */
import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { startSession } from '#server/core/accounts.ts';
import { get, sql } from '#server/core/database.ts';
import { makeUser, openTestServer } from '#server/core/testing.ts';
import type { Me } from '#shared/records/me.ts';

const server = openTestServer();
/**
 * Each call makes another user, whose session is in no organization.
 */
const newcomer = () => server.asking(startSession(makeUser('Sam'), null));

test('whoever founds an organization owns it and is at work there, also when the answer was lost', async () => {
  const ask = newcomer();
  const clientKey = randomUUID();
  const details = {
    phone: 'ask for Sam',
    email: 'HELLO@sam.example',
    address: '1 Lane',
    website: 'nonsense',
  };
  // Both requests carry the same clientKey and details. Only the name differs, which makes the
  // second a repetition and not another founding.
  const send = (name: string) =>
    ask('POST', '/organizations', { name, timezone: 'Asia/Tokyo', details, clientKey });
  expect((await send(' Sam’s ')).status).toBe(200);
  await send('Sam & Co');
  const { body: me } = await ask<Me>('GET', '/me');
  // toMatchObject also compares the length of arrays, so the single entry proves that the second
  // request founded nothing new.
  expect(me).toMatchObject({
    organization: { name: 'Sam & Co' },
    organizations: [{ role: 'owner' }],
    membership: { role: 'owner' },
  });
  // What another app knows and this one cannot use is left out.
  expect(
    get(
      sql`select phone, email, address, website, timezone
          from organizationDetails join organizations using (id) where id = ${me.organization?.id}`,
    ),
  ).toEqual({
    phone: null,
    email: 'hello@sam.example',
    address: '1 Lane',
    website: null,
    timezone: 'Asia/Tokyo',
  });
});

test.each(['Mars/Phobos', 'now', '+25:00'])('there is no time zone %s', async (timezone) => {
  const { status, body } = await newcomer()('POST', '/organizations', {
    name: 'Sam',
    timezone,
    clientKey: randomUUID(),
  });
  expect([status, body]).toMatchObject([422, { error: { message: 'Choose a time zone' } }]);
});
