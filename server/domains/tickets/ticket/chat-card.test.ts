/*
 * Checks how a ticket travels through team chat as a card on a message: who may share it, what a
 * reader gets of it, and who hears that it changed. Both tests use one organization with Ann and
 * Ben, and make their own conversation and ticket. Messages go through the test server, while the
 * second test also calls the functions of the chat cards directly.
 */
import { expect, test } from 'vitest';
import { accountOfToken, memberOf } from '#server/core/accounts.ts';
import { write } from '#server/core/database.ts';
import { openTestServer } from '#server/core/testing.ts';
import { readsCard, tellOfCard } from '#server/domains/chat/public/cards.ts';
import { type Asking, makeConversation, say } from '#server/domains/chat/public/testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import type { ChatMessage } from '#shared/records/chat.ts';
import { makeTicket } from '../public/testing.ts';

const server = openTestServer();
const organizationId = server.organization();
const ann = server.join(organizationId, 'Ann');
const ben = server.join(organizationId, 'Ben');
const cardFor = async (who: Asking, id: string) =>
  (await who.ask<ChatMessage>('GET', `/chat/messages/${id}`)).body.ticket;

test('only who sees a ticket shares it, and each reader gets what they may see of it', async () => {
  const id = makeConversation([ann, ben], { name: 'all' });
  const ticketId = makeTicket(organizationId, { mailboxId: makeMailbox(organizationId, [ann]) });
  // Ben is in the conversation, so the 404 comes from the ticket, whose mailbox was made for Ann
  // alone.
  expect((await say(ben, id, 'Look', { ticketId })).status).toBe(404);
  const { body: shared } = await say(ann, id, 'Look', { ticketId });
  // `seq: 1` also shows that Ben's refused message used up no number.
  expect(shared).toMatchObject({ seq: 1, text: 'Look', ticket: { visible: true, id: ticketId } });
  expect(await cardFor(ben, shared.id)).toEqual({ visible: false });
  await ann.ask('DELETE', `/chat/messages/${shared.id}`);
  expect(await cardFor(ann, shared.id)).toBeUndefined();
});

test('an area knows who reads a message with its record, and tells them that it changed', async () => {
  const id = makeConversation([ann], { private: true });
  const card = { name: 'ticket', recordId: makeTicket(organizationId) } as const;
  const { body: shared } = await say(ann, id, '', { ticketId: card.recordId });
  const reads = ({ token }: typeof ann) => {
    const account = accountOfToken(token);
    const member = account && memberOf(account);
    return member && readsCard(member, card);
  };
  // The ticket names no mailbox, so what shuts Ben out is the private conversation.
  expect([reads(ann), reads(ben)]).toEqual([true, false]);
  // Listening starts before the write, or the event could pass unheard.
  const next = await ann.listen();
  write(() => tellOfCard(card));
  expect(await next()).toMatchObject({ type: 'message', messageId: shared.id });
});
