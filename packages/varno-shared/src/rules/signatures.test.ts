/*
 * Checks how signature fields are cleaned and when they are refused, by running signatureRule
 * through applyRule. The first table sets what was typed beside what is kept; the second names a
 * field, a bad value and the message it brings.
 */
import { expect, test } from 'vitest';
import { applyRule } from './form.ts';
import { signatureRule } from './signatures.ts';

const empty = {
  title: null,
  phone: null,
  mobile: null,
  email: null,
  website: null,
  tagline: null,
  disclaimer: null,
  showLogo: false,
  madeWithHalvoQimo: false,
};

test.each([
  ['a name alone', { name: ' Ann   Lee ' }, { name: 'Ann Lee' }],
  [
    'a phone with its extension',
    { phone: '+1 (604) 555-0100 ext. 2' },
    { phone: '+1 (604) 555-0100 ext. 2' },
  ],
  ['a bare domain', { website: 'example.com' }, { website: 'example.com' }],
  [
    'a whole address',
    { website: 'HTTP://a-b.example.com:8080/x?y' },
    { website: 'HTTP://a-b.example.com:8080/x?y' },
  ],
  ['a notice in paragraphs', { disclaimer: 'One\r\n\r\n\r\n\r\nTwo ' }, { disclaimer: 'One\n\nTwo' }],
  ['no notice', { disclaimer: ' \n ' }, { disclaimer: null }],
])('keeps %s', (_, typed, kept) => {
  // Later spreads win, so a case lists only the fields it changes, and may replace even the name.
  const value = { name: 'Ann', ...empty, ...kept };
  expect(applyRule(signatureRule, { name: 'Ann', ...typed })).toEqual({ ok: true, value });
});

// 'ext' has only permitted letters but no digit. In the last website, 'javascript' is followed by
// a colon before any dot, which no host in the pattern allows.
test.each([
  ['name', '  ', 'Enter your name.'],
  ['phone', 'ext', 'Use digits, spaces and + ( ) - only.'],
  ['mobile', 'call 604', 'Use digits, spaces and + ( ) - only.'],
  ['email', 'ann@example', 'Enter an email address like ann@example.com.'],
  ['website', 'example', 'Enter a website like www.example.com.'],
  ['website', 'javascript:alert(1)//a.b', 'Enter a website like www.example.com.'],
])('refuses as %s: %s', (path, typed, message) => {
  expect(applyRule(signatureRule, { name: 'Ann', [path]: typed })).toEqual({
    ok: false,
    failures: [{ path, message }],
  });
});
