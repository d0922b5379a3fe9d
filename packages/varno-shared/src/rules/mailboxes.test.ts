/*
 * Runs sample values through `applyRule` with the mailbox rules. One table expects the cleaned
 * value, with defaults filled in and blank texts turned into null; the other expects a single
 * failure with its exact path and message.
 */
import { expect, test } from 'vitest';
import type { z } from 'zod';
import { applyRule } from './form.ts';
import * as mailboxes from './mailboxes.ts';

const id = '7d444840-9dc0-41d1-b245-5ffdce74fad2';
/**
 * A valid server without a password, which the rule allows. The refused row changes only the host.
 */
const server = { host: 'mail.example.com', port: 993, secure: true, username: 'ann' };
/**
 * Switched off, so its empty text is allowed and becomes null. Switched on, the same reply is
 * refused.
 */
const reply = { enabled: false, text: '', outOfHoursText: null };

test.each<[string, z.ZodType, unknown, unknown]>([
  [
    'a mailbox that only its owner sees',
    mailboxes.newMailboxRule,
    { name: ' Desk ', address: 'Info@Example.com', inbound: 'forwarding' },
    { name: 'Desk', address: 'info@example.com', inbound: 'forwarding', access: 'chosen', membershipIds: [] },
  ],
  ['a server to remove', mailboxes.mailboxChangesRule, { smtp: null }, { smtp: null }],
  ['a signature to remove', mailboxes.mailboxChangesRule, { signature: ' ' }, { signature: null }],
  [
    'an empty reply that is off',
    mailboxes.mailboxChangesRule,
    { acknowledgement: reply },
    { acknowledgement: { ...reply, text: null } },
  ],
  ['everyone', mailboxes.mailboxAccessRule, { access: 'team' }, { access: 'team', membershipIds: [] }],
])('keeps %s', (_, rule, value, cleaned) => {
  expect(applyRule(rule, value)).toEqual({ ok: true, value: cleaned });
});

// Rows whose list or person is left out show that the default, an empty list or null, is filled in
// first and then refused.
test.each<[string, z.ZodType, unknown, string, string]>([
  [
    'a server name with an underscore',
    mailboxes.mailboxChangesRule,
    { imap: { ...server, host: 'my_mail.example.com' } },
    'imap.host',
    'A server name like imap.example.com',
  ],
  [
    'an empty reply that is on',
    mailboxes.mailboxChangesRule,
    { acknowledgement: { ...reply, enabled: true, text: '  ' } },
    'acknowledgement.text',
    'Write the reply before switching it on.',
  ],
  [
    'a mailbox that nobody sees',
    mailboxes.mailboxAccessRule,
    { access: 'chosen' },
    'membershipIds',
    'Choose at least one person.',
  ],
  [
    'tickets for one person who is missing',
    mailboxes.mailboxAssignmentRule,
    { mode: 'one', membershipIds: [id] },
    'membershipId',
    'Choose who gets them.',
  ],
  [
    'tickets shared among nobody',
    mailboxes.mailboxAssignmentRule,
    { mode: 'share_evenly', membershipId: id },
    'membershipIds',
    'Tick at least one person.',
  ],
])('refuses %s', (_, rule, value, path, message) => {
  // The whole list of failures is compared, so a second failure would also break the test.
  expect(applyRule(rule, value)).toEqual({ ok: false, failures: [{ path, message }] });
});
