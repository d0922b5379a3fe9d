/*
 * Pins down what becomes of the reply box when a sent reply is taken back and when a reply has
 * gone out. The cases pass plain values through `withRestored`, `withDraftRestored` and
 * `withoutSent` and look at the result, so they need neither a store nor a server.
 */
import { expect, test } from 'vitest';
import type { FileInfo } from '#shared/records/files.ts';
import type { TicketHold } from '#shared/records/messages.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import { type UnsentReply, withDraftRestored, withoutSent, withRestored } from './unsent-reply.ts';

const ticket = {
  customer: { name: 'Helen', email: 'helen@mail.example' },
  replyTo: null,
  replyAll: ['mia@mail.example'],
} as Ticket;
const file = (id: string) => ({ id, name: id }) as FileInfo;
const unsent = (text: string, more: Partial<UnsentReply> = {}): UnsentReply => ({
  text,
  recipients: null,
  files: [],
  isOpen: true,
  basis: null,
  attempt: null,
  earlierKeys: [],
  answersBefore: null,
  ...more,
});

/**
 * Its address differs from those of the ticket, so a test can tell whose recipients came back.
 */
const undone = { to: 'tom@mail.example', cc: ['ben@mail.example'], text: 'At ten.', files: [file('plan')] };
const restored = (reply: UnsentReply, hold: Partial<TicketHold> = {}) =>
  withRestored(reply, { ...undone, mine: true, ...hold } as TicketHold, ticket);

// The third text stays beside the undone one, as nothing ties it to that reply. The fourth differs
// only in the white space around it and counts as the same.
test.each([
  ['an empty box', '', 'At ten.'],
  ['what was typed since', 'PS: the key', 'At ten.\n\nPS: the key'],
  ['what only begins the same', 'At ten. Or eleven?', 'At ten.\n\nAt ten. Or eleven?'],
  ['a box that still holds it, since its answer was lost', ' At ten.\n', 'At ten.'],
])('a reply that was undone stands before %s', (_, typed, text) => {
  expect(restored(unsent(typed)).text).toBe(text);
});

// The same words as in the third case above, but here the hold's key is among `earlierKeys`. That
// marks the text as grown out of the undone reply, so nothing is put before it and the key is
// dropped.
test('what was undone stands in the box once where its writer wrote on before any answer, and no late answer takes it', () => {
  const writtenOn = unsent('At ten. Or eleven?', { earlierKeys: ['first'] });
  expect(restored(writtenOn, { clientKey: 'first' })).toMatchObject({
    text: 'At ten. Or eleven?',
    attempt: null,
    earlierKeys: [],
  });
});

test('a reply that comes back while the next one is being sent stays when that has gone', () => {
  const next = { text: 'At eleven.', files: [] };
  const both = restored(unsent(next.text, { attempt: { clientKey: 'second' } }));
  // The box now begins with 'At ten.', so `startsWith` is false and the text counts as rewritten.
  // 'At eleven.' must still go.
  expect(withoutSent(both, next, !both.text.startsWith(next.text)).text).toBe('At ten.');
});

test('a reply comes back with its people, and with its files to whoever sent it', () => {
  const own = restored(unsent('', { files: [file('photo')], isOpen: false }));
  expect(own.recipients).toMatchObject({ to: 'tom@mail.example', cc: ['ben@mail.example'] });
  expect(own.files.map(({ id }) => id)).toEqual(['plan', 'photo']);
  expect(own.isOpen).toBe(true);
  // An empty `to` falls back to the address of the ticket's customer.
  const colleagues = restored(unsent(''), { mine: false, to: '' });
  expect(colleagues.recipients?.to).toBe('helen@mail.example');
  expect(colleagues.files).toEqual([]);
});

test('what was undone goes anew under another key, which takes the place of the first', () => {
  const hold = { ...undone, mine: true } as TicketHold;
  const tried = unsent('At ten.', { attempt: { clientKey: 'first' } });
  for (const restore of [withRestored, withDraftRestored]) {
    expect(restore(tried, hold, ticket)).toMatchObject({ attempt: null, earlierKeys: ['first'] });
  }
});

// 'Hello Tom' begins with the sent 'Hello' too, so only `isRewritten` keeps it whole, while
// 'Hello\nhow are you' loses the sent part and the line break. The box closes only when neither
// text nor files are left.
test.each<[what: string, reply: UnsentReply, isRewritten: boolean, left: Partial<UnsentReply>]>([
  ['nothing was typed since', unsent('Hello'), false, { text: '', isOpen: false }],
  ['it went on', unsent('Hello\nhow are you'), false, { text: 'how are you', isOpen: true }],
  ['it was written anew', unsent('Hello Tom'), true, { text: 'Hello Tom', isOpen: true }],
  [
    'a file was added',
    unsent('Hello', { files: [file('plan'), file('photo')] }),
    false,
    { text: '', files: [file('photo')], isOpen: true },
  ],
])('once a reply is sent the box keeps what is new: %s', (_, reply, isRewritten, left) => {
  expect(withoutSent(reply, { text: 'Hello', files: [file('plan')] }, isRewritten)).toMatchObject(left);
});
