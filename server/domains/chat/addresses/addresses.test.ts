/*
 * Sends real mail over SMTP to a receiver on this machine and checks over HTTP what became of it:
 * a message in a channel, a ticket or a refusal. The receiver and `settings` are shared by all
 * tests here, so a test that changes a setting has to put it back. Mail goes through `send`,
 * except where a test speaks SMTP by hand to stop halfway.
 */
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { connect } from 'node:net';
import { createTransport } from 'nodemailer';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { settings } from '#server/core/settings.ts';
import { openTestServer } from '#server/core/testing.ts';
import type { Conversation, MessagePage } from '#shared/records/chat.ts';
import type { Mailbox } from '#shared/records/mailboxes.ts';
import type { TicketListItem } from '#shared/records/tickets.ts';
import { makeConversation } from '../public/testing.ts';
import { startReceiver } from './receiver.ts';

const server = openTestServer();
let receiver: Awaited<ReturnType<typeof startReceiver>>;
beforeAll(async () => {
  // Port 0 lets the system choose a free one, which `receiver.port` then tells. It must be set
  // before the receiver starts.
  settings.channelMail.port = 0;
  receiver = await startReceiver();
});
afterAll(() => receiver.stop());

/**
 * Message id and date are fixed, so two calls send the same e-mail, as after a lost answer. `more`
 * comes last and replaces any of these; a test that needs a different e-mail passes its own id.
 */
const send = (to: string, more = {}) =>
  createTransport({ host: '127.0.0.1', port: receiver.port, ignoreTLS: true }).sendMail({
    from: '"Website" <form@shop.example>',
    to,
    subject: 'A lead',
    text: 'Helen wants tea.',
    messageId: '<one@shop.example>',
    date: new Date(0),
    attachments: [{ filename: 'list.txt', content: 'Tea' }],
    ...more,
  });

test('an e-mail to a channel’s address appears in it once, with its files', async () => {
  const organizationId = server.organization();
  const [ann, ben] = [server.join(organizationId, 'Ann', 'owner'), server.join(organizationId, 'Ben')];
  const id = makeConversation([ann, ben], { name: 'leads' });
  const change = (address: string, who = ann) =>
    who.ask<Conversation>('PUT', `/chat/conversations/${id}/email`, { address });
  expect((await change('on', ben)).status).toBe(403);
  const address = (await change('on')).body.emailAddress ?? '';
  expect(address).toMatch(/^leads-\w{10}@channels\.localhost$/);

  // Capitals in an address must not matter, although it was made in small letters.
  await send(address.toUpperCase());
  // The sender did not hear that it came.
  await send(address);
  const shown = async () =>
    (await ben.ask<MessagePage>('GET', `/chat/conversations/${id}/messages`)).body.messages;
  // The list must have exactly this one entry, so the second delivery of the same e-mail added
  // nothing.
  expect(await shown()).toMatchObject([
    {
      kind: 'email',
      text: 'Helen wants tea.',
      email: { from: 'form@shop.example', fromName: 'Website', subject: 'A lead' },
      files: [{ name: 'list.txt' }],
    },
  ]);
  // What is too long for a message comes as a file too.
  await send(address, { text: 'Tea. '.repeat(5000), messageId: '<two@shop.example>', attachments: [] });
  // The text has 25,000 characters. The usual attachment is left out, so the one file here is the
  // e-mail itself.
  expect((await shown())[1]?.files).toMatchObject([{ name: 'Email.eml' }]);

  // 'new' replaces the address at once, and mail to the old one is refused. 'on' afterwards keeps
  // the one that is there.
  const next = (await change('new')).body.emailAddress ?? '';
  await expect(send(address)).rejects.toThrow('There is no such address');
  expect((await change('on')).body.emailAddress).toBe(next);
  await change('off');
  await expect(send(next)).rejects.toThrow('There is no such address');
});

test('what a mail provider forwards becomes a ticket, also what came while the mailbox was paused', async () => {
  const ann = server.join(server.organization(), 'Ann', 'owner');
  // Set only while the mailbox is added and listed, and put back before any mail is sent, since
  // the other tests share the settings.
  settings.channelMail.domain = 'in.test.example';
  const { body: added } = await ann.ask<{ id: string }>('POST', '/mailboxes', {
    name: 'Info',
    address: 'info@test.example',
    inbound: 'forwarding',
  });
  const [mailbox] = (await ann.ask<{ data: Mailbox[] }>('GET', '/mailboxes')).body.data;
  settings.channelMail.domain = '';
  // Each e-mail gets an id of its own, so that none is taken for a repeat of the one before.
  const forward = (subject: string) =>
    send(mailbox?.forwardTo ?? '', { subject, messageId: `<${randomUUID()}@mail.example>` });
  const subjects = async () =>
    (await ann.ask<{ data: TicketListItem[] }>('GET', '/tickets')).body.data.map(({ subject }) => subject);
  await forward('First');
  expect(await subjects()).toEqual(['First']);
  const pause = (paused: boolean) => ann.ask('PATCH', `/mailboxes/${added.id}`, { paused });
  await pause(true);
  // The sender gets no error: the e-mail is accepted during the pause and only its ticket waits.
  await forward('Second');
  expect(await subjects()).toEqual(['First']);
  await pause(false);
  // Polls, because the waiting mail may become a ticket only after the request that ends the pause
  // was answered. The newest ticket comes first.
  await expect.poll(subjects).toEqual(['Second', 'First']);
  await ann.ask('DELETE', `/mailboxes/${added.id}`);
  await expect(forward('Third')).rejects.toThrow('There is no such address');
});

test('senders that never end keep no other mail waiting, and one that sends from everywhere is cut off', async () => {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann', 'owner');
  const id = makeConversation([ann, server.join(organizationId, 'Ben')], { name: 'busy' });
  const { body } = await ann.ask<Conversation>('PUT', `/chat/conversations/${id}/email`, { address: 'on' });
  const address = body.emailAddress ?? '';

  /** Begins an e-mail and never ends it. */
  const begin = async () => {
    const socket = connect(receiver.port, '127.0.0.1');
    const lines = ['EHLO shop.example', 'MAIL FROM:<form@shop.example>', `RCPT TO:<${address}>`, 'DATA'];
    // The server speaks first in SMTP, and each line waits for its reply. After the one to DATA
    // the server expects the content, which never comes.
    await once(socket, 'data');
    for (const line of lines) {
      socket.write(`${line}\r\n`);
      await once(socket, 'data');
    }
    return socket;
  };
  const [one, ...others] = await Promise.all(Array.from({ length: 10 }, begin));
  // With ten e-mails begun and none finished, the next one is refused.
  await expect(send(address)).rejects.toThrow();
  one?.destroy();
  // The receiver may notice the closed connection only after a moment, so sending is tried again
  // until it works. A failure becomes text here, so that the poll goes on instead of ending with
  // an error.
  await expect.poll(() => send(address).then(() => 'taken', String)).toBe('taken');
  const { messages } = (await ann.ask<MessagePage>('GET', `/chat/conversations/${id}/messages`)).body;
  // None of the unfinished e-mails left a message. This one has the same message id as that in the
  // first test and still appears, so repeats are recognized within a channel and not across all.
  expect(messages.map(({ text }) => text)).toEqual(['Helen wants tea.']);
  // The other nine are still open and have to be closed before the receiver is stopped.
  for (const socket of others) socket.destroy();
});
