/*
 * Runs typed organization fields through `applyRule`, one table for what is accepted and tidied,
 * one for refusals and their messages. Fields can be tested singly because `organizationRule` is
 * partial.
 */
import { expect, test } from 'vitest';
import { applyRule } from './form.ts';
import { organizationRule } from './organizations.ts';

// A lone closing slash is cut from a website, but not one that belongs to its query.
test.each([
  [{ website: 'Example.com/' }, { website: 'https://example.com' }],
  [{ website: 'http://example.com/?next=/' }, { website: 'http://example.com/?next=/' }],
  [{ phone: '+1 (604) 555-0100 ext. 12' }, { phone: '+1 (604) 555-0100 ext. 12' }],
  [{ email: ' Ann@Example.com' }, { email: 'ann@example.com' }],
  [
    { address: ' ', phone: '', email: '', website: '' },
    { address: null, phone: null, email: null, website: null },
  ],
])('reads %j', (typed, value) => {
  expect(applyRule(organizationRule, typed)).toEqual({ ok: true, value });
});

test.each([
  ['name', ' ', 'Enter a name'],
  ['phone', 'call me', 'Enter a phone number'],
  ['email', 'nobody', 'Enter an email address'],
  ['website', 'localhost', 'Enter a web address, like example.com'],
  ['website', 'javascript:alert(1)//example.com', 'Enter a web address, like example.com'],
])('refuses the %s %j', (path, typed, message) => {
  expect(applyRule(organizationRule, { [path]: typed })).toEqual({
    ok: false,
    failures: [{ path, message }],
  });
});
