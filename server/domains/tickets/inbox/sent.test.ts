/*
 * Sends four e-mails on two tickets, one in a mailbox given to Ann alone, and reads them back
 * through the route for sent e-mails. The messages are made in a fixed order, each a minute after
 * the one before, and the expected lists and pages rest on that order.
 */
import { expect, test } from 'vitest';
import { fromNow } from '#server/core/clock.ts';
import { write } from '#server/core/database.ts';
import { openTestServer } from '#server/core/testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import type { SentEmails } from '#shared/records/emails.ts';
import { addMessage, type NewMessage } from '../messages/messages.ts';
import { makeTicket } from '../public/testing.ts';

const server = openTestServer();

test('sent e-mails come newest first, page by page, to those who see their tickets', async () => {
  const organizationId = server.organization();
  const [ann, ben] = [server.join(organizationId, 'Ann'), server.join(organizationId, 'Ben')];
  const office = makeMailbox(organizationId);
  const annsTicket = makeTicket(organizationId, { mailboxId: makeMailbox(organizationId, [ann]) });
  const ticket = makeTicket(organizationId, { mailboxId: office, subject: 'Ox yoke' });
  let minute = 0;
  // `more` is spread last, so a message can override what is set before it.
  const send = (ticketId: string, text: string, more: Partial<NewMessage> = {}) => {
    const at = fromNow(60_000 * ++minute);
    write(() => addMessage(ticketId, { kind: 'out', via: 'email', text, at, delivery: 'sent', ...more }));
  };
  send(ticket, 'From the old days', { historic: true });
  send(ticket, 'A copy of this went too', { authorId: ann.membershipId });
  send(annsTicket, 'Only Ann sees this');
  // An automatic reply, which none of the lists below may show.
  send(ticket, 'We got your email', { autoReply: true });
  const list = async (query = '', who = ben) => (await who.ask<SentEmails>('GET', `/sent?${query}`)).body;
  const texts = async (query = '', who = ben) => (await list(query, who)).data.map(({ preview }) => preview);
  expect(await texts('', ann)).toEqual([
    'Only Ann sees this',
    'A copy of this went too',
    'From the old days',
  ]);
  // Ben sees two e-mails, so a page of one has a cursor, and the page after it ends the list.
  const first = await list('limit=1');
  expect(first.data).toMatchObject([{ preview: 'A copy of this went too', author: { name: 'Ann' } }]);
  expect(await list(`limit=1&cursor=${first.next}`)).toMatchObject({
    data: [{ preview: 'From the old days', author: null, historic: true }],
    next: null,
  });
  // By a word of its own, of its ticket's or of the customer's, however short, and by the number.
  expect(await texts('q=copy')).toEqual(['A copy of this went too']);
  // 'ox' is too short for the index of names and is found by `like`, 'yoke' by the index; both
  // stand in the subject and bring both e-mails. In the last two, one word finds the ticket and
  // the other stands in one message alone; %23 is an encoded #.
  const found = ['ox', 'yoke', 'helen old', '%232 days'].map((q) => texts(`q=${q}`));
  expect((await Promise.all(found)).map(({ length }) => length)).toEqual([2, 2, 1, 1]);
  // The word stands in the message on Ann's ticket, which Ben does not see.
  expect(await texts('q=only')).toEqual([]);
  expect(await texts(`mailbox=${office}`, ann)).toHaveLength(2);
});
