/*
 * Checks what the e-mail rules fill in, clean up, drop and refuse. One small valid e-mail is the
 * base, and the refused cases each replace one field of it.
 */
import { expect, test } from 'vitest';
import { emailDraftRule, newEmailRule, sendCrmEmailRule } from './emails.ts';
import { applyRule } from './form.ts';

const id = '7d444840-9dc0-41d1-b245-5ffdce74fad2';
/**
 * The key holds spaces, which `looseClientKey` allows and the stricter `clientKey` would refuse.
 */
const email = {
  mailboxId: id,
  to: ['Ann@Example.com'],
  subject: 'Hi',
  text: ' Hello ',
  clientKey: 'any 8 to 64',
};

test('a new e-mail needs little more than an address and words', () => {
  const whole = {
    ...email,
    to: ['ann@example.com'],
    text: 'Hello',
    cc: [],
    bcc: [],
    fileIds: [],
    priority: 'normal',
    crmClientId: null,
    locked: null,
  };
  const sendAt = '2027-01-01T09:00:00+05:30';
  expect(applyRule(newEmailRule, { ...email, sendAt })).toEqual({ ok: true, value: { ...whole, sendAt } });
  // `sendAt` is dropped without a failure, because the rule no longer lists it.
  expect(applyRule(sendCrmEmailRule, { ...email, sendAt })).toEqual({ ok: true, value: whole });
});

test.each([
  ['nobody to send to', { to: [] }],
  ['eleven recipients', { to: Array.from({ length: 11 }, (_, n) => `a${n}@example.com`) }],
  ['a short password', { locked: { password: '1234567', days: 7 } }],
  ['a lock of two weeks', { locked: { password: '12345678', days: 14 } }],
])('refuses %s', (_, change) => {
  expect(applyRule(newEmailRule, { ...email, ...change }).ok).toBe(false);
});

test('a draft stays as it was typed', () => {
  // A draft needs no mailbox, recipient or subject, and the spaces around its text stay.
  const draft = { mailboxId: null, to: [], cc: [], bcc: [], subject: '', text: ' Dear ', client: null };
  expect(applyRule(emailDraftRule, draft)).toEqual({
    ok: true,
    value: { ...draft, priority: 'normal', locked: null },
  });
});
