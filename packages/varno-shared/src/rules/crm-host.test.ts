/*
 * Checks that parsing hands back only the members a message type knows, and undefined as soon as
 * one of them is off. The table pairs members that fit with members that do not, for one type per
 * row, and the last test covers what parsing changes by itself: cutting and filling in.
 */
import { expect, test } from 'vitest';
import { parseCrmMessage } from './crm-host.ts';

const ID = '5A110000-0000-4000-8000-000000000001';
const token = `v3.${'a'.repeat(20)}.${'b'.repeat(43)}`;
const card = {
  kind: 'document',
  id: ID,
  title: 'Plan',
  subtitle: null,
  url: 'https://crm.example/d/1',
  file: null,
};
/**
 * Both belong together: a new ticket with the name alone is refused.
 */
const client = { clientId: ID, clientName: 'Rosa' };

// Each wrong side breaks one thing, such as `+ ()`, which has permitted characters but no digit.
test.each([
  ['crm:hello', { theme: 'ink', mode: 'desktop' }, { theme: 'ink', mode: 'tv' }],
  ['crm:open-client', { clientId: ID }, { clientId: '1' }],
  ['crm:new-ticket', client, { clientName: 'Rosa' }],
  ['crm:new-ticket', { subject: 'Leak' }, { ...client, subject: null }],
  ['crm:share', { requestId: null, token, card }, { token, card }],
  [
    'crm:share',
    { requestId: 'r1', token, card },
    { requestId: 'r1', token, card: { ...card, kind: 'invoice' } },
  ],
  ['crm:discuss', { token, card }, { token, card: { ...card, file: undefined } }],
  ['crm:discuss', { token, card }, { token: token.replace('v3', 'v2'), card }],
  ['crm:share-refused', { requestId: 'r1', reason: 'forbidden' }, { requestId: 'r1', reason: 'no' }],
  [
    'crm:open-notification',
    { id: 'n', conversationId: null, ticketId: ID },
    { id: 'n', conversationId: null },
  ],
  ['crm:compose-email', { emailId: ID }, {}],
  ['crm:new-email', { to: 'a@b.example', clientId: ID, clientName: null }, { to: 'a@b' }],
  [
    'crm:contact',
    { kind: 'call', tel: '+1 (604) 555-0100', label: 'Rosa' },
    { kind: 'call', tel: '+ ()', label: 'R' },
  ],
])('%s is taken as %j, and not as %j', (type, right, wrong) => {
  const message = { v: 1, type, ...right };
  // The unknown `more` is dropped and does not make the message fail.
  expect(parseCrmMessage({ ...message, more: 1 })).toEqual(message);
  expect(parseCrmMessage({ v: 1, type, ...wrong })).toBeUndefined();
  // The members are the right ones here, so the version alone causes the refusal.
  expect(parseCrmMessage({ ...message, v: 2 })).toBeUndefined();
});

test('a long subject is cut, and what is missing of a client becomes null', () => {
  // 400 characters come back as the first 300.
  const subject = 'x'.repeat(400);
  expect(parseCrmMessage({ v: 1, type: 'crm:new-ticket', subject })).toMatchObject({
    subject: subject.slice(0, 300),
  });
  const email = { v: 1, type: 'crm:new-email', to: 'a@b.example' };
  expect(parseCrmMessage(email)).toEqual({ ...email, clientId: null, clientName: null });
});
