/** What becomes of a message elsewhere: it is forwarded, or a ticket is made from it. */
import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { openTestServer } from '#server/core/testing.ts';
import { addFile } from '#server/domains/files/public/records.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import type { ChatMessage, Conversation, MessagePage } from '#shared/records/chat.ts';
import type { CreatedTicket } from '#shared/records/ticket-card.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import { type Asking, makeConversation, say } from '../public/testing.ts';

const server = openTestServer();
const organizationId = server.organization();
const join = (name: string) => server.join(organizationId, name);
const [ann, ben, cleo] = [join('Ann'), join('Ben'), join('Cleo')];

/**
 * Reads a message as the given person, so the same id can be compared through different eyes.
 */
const read = async ({ ask }: Asking, id: string) =>
  (await ask<ChatMessage>('GET', `/chat/messages/${id}`)).body;
/**
 * Each call gets a fresh client key and so makes a new message. `more` is spread last, so a test
 * can put its own key in place of the random one and play the same attempt twice.
 */
const forward = ({ ask }: Asking, id: string, conversationId: string, more: object = {}) =>
  ask<ChatMessage>('POST', `/chat/messages/${id}/forward`, {
    conversationId,
    clientKey: randomUUID(),
    ...more,
  });

test('a forward carries words and files, also when the first message is gone, and says where it was said to those who read there', async () => {
  const secret = makeConversation([ann, ben], { name: 'secret', private: true });
  const tea = makeConversation([ann, ben, cleo], { name: 'tea' });
  // The file is added straight to the records in Ann's name, then sent by its id as an upload
  // would be.
  const file = await addFile([Buffer.from('"Hi"')], {
    organizationId,
    name: 'plan.txt',
    uploadedById: ann.membershipId,
  });
  const { body: first } = await say(ann, secret, 'The plan', { fileIds: [file.id] });
  const clientKey = randomUUID();
  // The spaces around ' Look ' are there to be cut: the answer below has 'Look'.
  const { body: passedOn } = await forward(ben, first.id, tea, { text: ' Look ', clientKey });
  // The answer was lost.
  expect((await forward(ben, first.id, tea, { clientKey })).body.id).toBe(passedOn.id);

  // Ben is in both conversations, so for him the forward also names the place where the words were
  // first said.
  expect(passedOn).toMatchObject({
    text: 'Look',
    files: [{ name: 'plan.txt' }],
    forwarded: {
      author: 'Ann',
      text: 'The plan',
      from: { conversationId: secret, messageId: first.id, title: '#secret' },
    },
  });
  // Cleo is in 'tea' but not in 'secret'. She gets the words that were passed on, while `from` is
  // null, so not even the name of the private channel reaches her.
  expect((await read(cleo, passedOn.id)).forwarded).toMatchObject({ text: 'The plan', from: null });

  // Deleting the first message must not take the file along, since the forward carries it too.
  // Cleo can still open it, and her only way to it is the forward in 'tea'.
  await ann.ask('DELETE', `/chat/messages/${first.id}`);
  expect(await read(cleo, passedOn.id)).toMatchObject({ files: [{ name: 'plan.txt' }] });
  expect((await cleo.ask('GET', `/files/${file.id}`)).status).toBe(200);

  // Without a word of one's own, the first writer stays.
  const { body: wordless } = await forward(ben, passedOn.id, tea);
  // Ben's forward had words of its own, so passing it on shows those ('Look', by Ben) and no
  // longer Ann's 'The plan'.
  expect(wordless.forwarded).toMatchObject({ author: 'Ben', text: 'Look' });
  // The wordless one adds nothing, so a forward of it points past it: author, text and message id
  // are those of `passedOn`.
  const { body: again } = await forward(cleo, wordless.id, tea);
  expect(again.forwarded).toMatchObject({ author: 'Ben', text: 'Look', from: { messageId: passedOn.id } });
});

test('one forwards what one reads, to where one can write', async () => {
  const secret = makeConversation([ann], { name: 'own', private: true });
  const open = makeConversation([ben], { name: 'open' });
  const gone = makeConversation([ann], { name: 'gone', archived: true });
  const { body: first } = await say(ann, secret, 'Hello');
  // Three refusals with different reasons: Ben cannot read 'own', so for him the message does not
  // exist (404). Ann can read it, but is not in 'open', and nobody writes in an archived channel
  // (403 for both).
  expect((await forward(ben, first.id, open)).status).toBe(404);
  expect((await forward(ann, first.id, open)).status).toBe(403);
  expect((await forward(ann, first.id, gone)).status).toBe(403);
  // A direct conversation of Ben with nobody else. Ann cannot see it, so she gets 404 and not 403,
  // which would tell her that it exists.
  const { body: talk } = await ben.ask<Conversation>('POST', '/chat/direct', { membershipIds: [] });
  expect((await forward(ann, first.id, talk.id)).status).toBe(404);
});

test('a shared ticket goes along, and each reader sees what they may', async () => {
  const tea = makeConversation([ann, ben], { name: 'tickets' });
  const ticketId = makeTicket(organizationId);
  // The text is empty: a ticket alone is enough to make a message.
  const { body: shared } = await say(ann, tea, '', { ticketId });
  const { body: passedOn } = await forward(ben, shared.id, tea);
  // Ben added no words, so Ann stays the author of what was forwarded, and the ticket hangs on the
  // new message itself.
  expect(passedOn).toMatchObject({ ticket: { visible: true, id: ticketId }, forwarded: { author: 'Ann' } });
});

test('a message becomes one ticket, whose discussion begins with it', async () => {
  // Cleo is left out of this direct conversation, so that the end of the test can show what an
  // outsider sees in the ticket's discussion.
  const talk = makeConversation([ann, ben], { kind: 'direct' });
  const { body: message } = await say(ben, talk, 'The van needs tyres');
  expect(message.can.makeTicket).toBe(true);
  const make = (assigneeMembershipId: string | null) =>
    ann.ask<{ ticket: CreatedTicket }>('POST', `/chat/messages/${message.id}/ticket`, {
      subject: ' Tyres ',
      assigneeMembershipId,
      priority: 'high',
    });
  // A guest cannot be given the ticket. The refusal must leave nothing behind, or the next call
  // would answer with a ticket that belongs to Gus.
  const guest = server.join(organizationId, 'Gus', 'guest');
  expect((await make(guest.membershipId)).status).toBe(422);
  const { ticket } = (await make(ben.membershipId)).body;
  // The second call asks for no assignee, yet gets the first ticket unchanged: one message makes
  // one ticket, whatever is asked later.
  expect((await make(null)).body.ticket).toEqual(ticket);

  expect((await cleo.ask<Ticket>('GET', `/tickets/${ticket.id}`)).body).toMatchObject({
    subject: 'Tyres',
    priority: 'high',
    internal: true,
    assignee: { name: 'Ben' },
  });
  // The message now shows its ticket, and no longer offers to make one.
  expect(await read(ben, message.id)).toMatchObject({ createdTicket: ticket, can: { makeTicket: false } });
  const discussion = (await cleo.ask<Conversation>('GET', `/tickets/${ticket.id}/discussion`)).body;
  const firstIn = async ({ ask }: Asking) =>
    (await ask<MessagePage>('GET', `/chat/conversations/${discussion.id}/messages`)).body.messages[0];
  // A direct conversation is titled by the other person: the source is 'Ben' to Ann and 'Ann' to
  // Ben. Cleo reads the words in the discussion, but gets no source, as she cannot read the
  // conversation that it points to.
  expect(await firstIn(ann)).toMatchObject({
    kind: 'system',
    text: 'The van needs tyres',
    source: { author: 'Ben', messageId: message.id, title: 'Ben' },
  });
  expect((await firstIn(ben))?.source).toMatchObject({ title: 'Ann' });
  expect((await firstIn(cleo))?.source).toBeUndefined();
});

test('GIFs come from the GIF service alone', async () => {
  const tea = makeConversation([ann], { name: 'gifs' });
  const gif = { id: 'done', title: 'Done', width: 320, height: 240 };
  const send = (url: string) => say(ann, tea, '', { gif: { ...gif, url } });
  expect((await send('https://static3.klipy.com/a.gif')).status).toBe(200);
  expect((await send('/api/gif-service/files/done.svg')).body.gif).toMatchObject(gif);
  // Each of these resembles an accepted address: a host that only begins like the right one, the
  // right folder with a quotation mark in the name, and a path outside that folder.
  for (const url of [
    'https://static.klipy.com.example.org/a.gif',
    '/api/gif-service/files/"onload=',
    '/x.svg',
  ]) {
    expect((await send(url)).body).toMatchObject({ error: { message: 'A GIF must come from KLIPY.' } });
  }
});
