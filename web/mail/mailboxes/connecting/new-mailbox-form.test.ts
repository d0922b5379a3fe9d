/*
 * Checks the two pure steps behind adding a mailbox: what the form holds once the search for
 * servers has ended, and which way in follows from a form. Both tables vary one shared discovery
 * or the empty form, so a row states only what differs from it. No server or component takes part.
 */
import { expect, test } from 'vitest';
import type { MailboxDiscovery } from '#shared/records/mailboxes.ts';
import { afterDiscovery, EMPTY_FORM, type NewMailboxForm, type Way, wayOf } from './new-mailbox-form.ts';

/**
 * One server wants the part before the @ as user name and the other the whole address, so a single
 * record covers both forms of user name.
 */
const found: MailboxDiscovery = {
  kind: 'provider',
  provider: 'Small Hosting',
  domain: 'office.example',
  source: 'mx',
  imap: { host: 'in.small.example', port: 993, secure: true, username: 'local_part' },
  smtp: { host: 'out.small.example', port: 587, secure: false, username: 'address' },
  connect: null,
  password: 'normal',
  note: null,
  steps: [],
  links: [],
};
const typed = { ...EMPTY_FORM, address: ' Info@Office.example ', password: 'old' };

test.each<[string, MailboxDiscovery | null, object]>([
  [
    'with the servers that were found',
    found,
    {
      isByHand: false,
      imap: { host: 'in.small.example', username: 'info' },
      smtp: { host: 'out.small.example', port: '587', secure: false, username: 'info@office.example' },
    },
  ],
  [
    'with the usual names where nobody knows any',
    { ...found, kind: 'unknown', imap: null, smtp: null },
    {
      isByHand: true,
      imap: { host: 'mail.office.example', port: '993', username: 'info@office.example' },
      smtp: { host: 'mail.office.example', port: '465' },
    },
  ],
  ['with them also where looking failed', null, { isByHand: true, smtp: { host: 'mail.office.example' } }],
])('signing in begins %s', (_, discovery, form) => {
  // `toMatchObject` compares only the fields named here, so a row may leave out a port or a user
  // name it does not care about.
  expect(afterDiscovery(typed, discovery)).toMatchObject({ step: 'signin', password: '', ...form });
});

// The boolean is whether forwarded mail can arrive. Where it is false, even a chosen `forwarding`
// gives `imap`.
test.each<[string, Partial<NewMailboxForm>, boolean, Way]>([
  ['nobody chose', {}, true, { inbound: 'forwarding', needsPassword: true, isBlocked: false }],
  [
    'nothing is sent',
    { sends: false },
    true,
    { inbound: 'forwarding', needsPassword: false, isBlocked: false },
  ],
  [
    'forwarded mail reaches nobody',
    { chosen: 'forwarding', sends: false },
    false,
    { inbound: 'imap', needsPassword: true, isBlocked: false },
  ],
  [
    'the provider takes no password',
    { found: { ...found, password: 'not_supported' } },
    false,
    { inbound: 'imap', needsPassword: true, isBlocked: true },
  ],
  [
    'somebody knows better',
    { found: { ...found, password: 'not_supported' }, isByHand: true },
    false,
    { inbound: 'imap', needsPassword: true, isBlocked: false },
  ],
])('the way in when %s', (_, form, forwarding, way) => {
  expect(wayOf({ ...EMPTY_FORM, ...form }, forwarding)).toEqual(way);
});
