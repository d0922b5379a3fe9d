/*
 * Drives recalling and reacting through the HTTP routes and checks both the ticket that comes back
 * and the mail that goes out. Each test builds its own organization, ticket and message with
 * `answered`, so tickets never mix. The SMTP server is shared by the whole file: its list of mails
 * and its `beforeTaking` hook carry over from one test to the next, so a test that depends on them
 * has to set them itself.
 */
import { afterAll, expect, test, vi } from 'vitest';
import { write } from '#server/core/database.ts';
import { openTestServer } from '#server/core/testing.ts';
import { openSmtpServer } from '#server/domains/mail/public/smtp-testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import { makeTicket } from '../public/testing.ts';
import { changeTicket } from '../ticket/changes.ts';
import { addMessage, type NewMessage } from './messages.ts';

const server = openTestServer();
const smtp = await openSmtpServer();
afterAll(smtp.close);

/** A ticket with an e-mail of its customer and an answer to it. */
function answered(answer: Partial<NewMessage> = {}, columns: object = {}) {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann');
  const mailboxId = makeMailbox(organizationId);
  const id = makeTicket(organizationId, { mailboxId, ...columns });
  const sent: NewMessage = { kind: 'out', via: 'email', text: 'At ten.', delivery: 'sent' };
  // The capital H is there to show that the address comes back in lower case in what is sent
  // later.
  const to = ['Helen@mail.example', 'mia@mail.example'];
  // `answer` is spread last so that a test can override any default, and `addMessage` has to run
  // inside a write.
  const messageId = write(() => addMessage(id, { ...sent, to, cc: ['leo@mail.example'], ...answer }));
  const { ask } = ann;
  const recall = (text: string | null) =>
    ask<Ticket>('POST', `/tickets/${id}/messages/${messageId}/recall`, { text });
  return { organizationId, mailboxId, ann, id, recall };
}

test('a recalled e-mail is marked, and its follow-up waits for Undo on the way to all who got it', async () => {
  const { ann, id, recall } = answered({}, { status: 'done' });
  const { body } = await recall('  Please disregard it. ');
  expect(body.messages.at(-1)?.recalled).toMatchObject({ by: { name: 'Ann' }, followedUp: false });
  expect(body.events.at(-1)).toMatchObject({ kind: 'recalled', actor: { name: 'Ann' } });
  // Only the first address of `to` remains the addressee; mia moves to cc, ahead of leo. The text
  // is trimmed, and `then` matches the status the ticket was made with.
  expect(body.holds).toMatchObject([
    {
      to: 'helen@mail.example',
      cc: ['mia@mail.example', 'leo@mail.example'],
      text: 'Please disregard it.',
      then: 'done',
    },
  ]);
  // A message is recalled once; the second try is refused even while the first follow-up is still
  // on hold.
  expect((await recall('Once more')).status).toBe(409);
  // Moves the status between hold and sending, so that a send which put 'done' back would show
  // below.
  write(() => changeTicket(id, { status: 'needs_reply' }));
  const sent = await ann.ask<Ticket>('POST', `/tickets/${id}/holds/${body.holds[0]?.id}/send`);
  // `followedUp` turns true once a message with the follow-up's client key is on the ticket and
  // has not failed; the hold alone did not count.
  expect(sent.body.messages.find(({ recalled }) => recalled)?.recalled?.followedUp).toBe(true);
  // Where the ticket stands has nothing to do with it.
  expect(sent.body.status).toBe('needs_reply');

  // Text of nothing but spaces still recalls, but leaves no follow-up to hold.
  const quiet = await answered().recall('  ');
  expect(quiet.body.holds).toEqual([]);
});

// Each row changes the sent email of `answered` just enough to rule out a recall.
test.each<[what: string, message: Partial<NewMessage>]>([
  ['an automatic reply', { autoReply: true }],
  ['one that has not left', { delivery: null }],
  ['one that never left', { delivery: 'failed' }],
  ['a customer’s', { kind: 'in', delivery: null }],
  ['a chat', { via: 'chat' }],
])('%s cannot be recalled', async (_, message) => {
  expect((await answered(message).recall(null)).status).toBe(422);
});

test('a customer hears of a reaction, by email; everyone takes back their own only', async () => {
  const { organizationId, mailboxId, ann, id } = answered();
  smtp.connect(mailboxId);
  const ben = server.join(organizationId, 'Ben');
  const [email] = (await ann.ask<Ticket>('GET', `/tickets/${id}`)).body.messages;
  const path = `/tickets/${id}/messages/${email?.id}/reactions`;
  const react = (who: typeof ann) => who.ask<Ticket>('POST', path, { emoji: '❤️' });
  // Two requests at once and a third afterwards: Ann's same emoji must count once and send one
  // mail, even when the requests overlap.
  await Promise.all([react(ann), react(ann)]);
  await react(ann);
  const { body } = await react(ben);
  const people = [{ name: 'Ann' }, { name: 'Ben' }];
  // `mine` is true because Ben is the one asking; the names stand in the order in which they
  // reacted.
  expect(body.messages[0]?.reactions).toEqual([{ emoji: '❤️', count: 2, mine: true, people }]);
  // One mail for each person who reacted, and only to helen, although mia and leo got the email
  // too.
  expect(smtp.mails.map(({ recipients, text }) => [recipients, text?.trim()])).toEqual([
    [['helen@mail.example'], 'Ann reacted ❤️ to your email.'],
    [['helen@mail.example'], 'Ben reacted ❤️ to your email.'],
  ]);
  // The emoji is part of the path here, so it has to be encoded. Ann's reaction remains, which is
  // why `mine` is false for Ben.
  const removed = await ben.ask<Ticket>('DELETE', `${path}/${encodeURIComponent('❤️')}`);
  expect(removed.body.messages[0]?.reactions).toMatchObject([{ count: 1, mine: false }]);
});

test('a customer whose mail server hung up on a reaction does not hear of it again', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { mailboxId, ann, id } = answered();
  smtp.connect(mailboxId);
  // Drops what the test before this one left in the shared list, or the count at the end would be
  // off.
  smtp.mails.length = 0;
  smtp.beforeTaking(async () => smtp.hangUp());
  const [email] = (await ann.ask<Ticket>('GET', `/tickets/${id}`)).body.messages;
  const react = () =>
    ann.ask<Ticket>('POST', `/tickets/${id}/messages/${email?.id}/reactions`, { emoji: '🎉' });
  // A connection lost during sending does not take the reaction back, unlike the refused sending
  // in the next test.
  expect((await react()).body.messages[0]?.reactions).toMatchObject([{ emoji: '🎉' }]);
  // The hook would otherwise stay and hang up on the second try as well.
  smtp.beforeTaking(async () => {});
  expect((await react()).status).toBe(200);
  // Polls until the count is one, so the mail need not be listed at the moment the request
  // answers.
  await expect.poll(() => smtp.mails.length).toBe(1);
});

test('a reaction that its customer cannot hear of is not there', async () => {
  const { mailboxId, ann, id } = answered();
  // With this argument the sending fails, so the request ends in 502.
  smtp.connect(mailboxId, 'wrong');
  const [email] = (await ann.ask<Ticket>('GET', `/tickets/${id}`)).body.messages;
  const path = `/tickets/${id}/messages/${email?.id}/reactions`;
  expect((await ann.ask('POST', path, { emoji: '👍' })).status).toBe(502);
  // Reads the ticket anew, since the failed request does not show what was stored.
  expect((await ann.ask<Ticket>('GET', `/tickets/${id}`)).body.messages[0]?.reactions).toEqual([]);
});
