/*
 * Takes one mailbox through the life that the settings give it: set up, set up again, no longer
 * named, and named again on a server that others reach. The steps share one database and the same
 * settings object, so each builds on the one before.
 */
import { expect, test } from 'vitest';
import { all, sql } from '#server/core/database.ts';
import { unseal } from '#server/core/secrets.ts';
import { settings } from '#server/core/settings.ts';
import { openTestServer } from '#server/core/testing.ts';
import type { Mailbox } from '#shared/records/mailboxes.ts';
import { mailLogin } from './mail-servers.ts';
import { setUpOwnMailbox } from './own-mailbox.ts';

const server = openTestServer();

test('the mailbox that the settings name is there while they do, and nobody reads its password', async () => {
  const ann = server.join(server.organization(), 'Ann', 'owner');
  const mailboxes = async () => (await ann.ask<{ data: Mailbox[] }>('GET', '/mailboxes')).body.data;
  const password = 'very-secret';
  const imap = 'imap.test.example';
  settings.mailbox = {
    address: 'info@test.example',
    user: '',
    password,
    imap,
    smtp: 'smtp.test.example:587',
  };

  // Must be set before the setup, which seals the password with it.
  settings.secretKey = 'a key';
  setUpOwnMailbox();
  // The second run must find the mailbox of the first and not add another.
  setUpOwnMailbox();
  const [mailbox, ...others] = await mailboxes();
  expect(others).toEqual([]);
  expect(mailbox).toMatchObject({
    name: 'info',
    imap: { host: imap, port: 993, secure: true, username: 'info@test.example' },
    smtp: { port: 587, secure: false },
  });
  expect(await mailLogin(mailbox?.id ?? '', 'imap')).toMatchObject({ password });
  // Reads whole rows of both tables, so a readable password in any column would show.
  const stored = all<{ sealed: string }>(sql`select * from mailboxes join mailPasswords on mailboxId = id`);
  expect(JSON.stringify([mailbox, stored])).not.toContain(password);
  settings.secretKey = 'another key';
  // With another key unseal gives undefined and does not throw, which mailLogin relies on.
  expect(unseal(stored[0]?.sealed ?? '')).toBeUndefined();

  // An empty address alone is enough for the mailbox to go.
  settings.mailbox.address = '';
  setUpOwnMailbox();
  expect(await mailboxes()).toEqual([]);
  expect(all(sql`select * from mailPasswords`)).toEqual([]);

  // Where others reach the server, nobody can be the demo people, who have no password.
  settings.mailbox.address = 'info@test.example';
  settings.url = 'https://varno.example';
  setUpOwnMailbox();
  expect(await mailboxes()).toEqual([]);
});
