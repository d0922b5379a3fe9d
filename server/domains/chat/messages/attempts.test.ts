/*
 * Ann sends a message, something happens, and then she sends new words that name the first
 * message's client key in `insteadOf`. Each row of the table gives the event in between and
 * whether the first message ends up deleted. The server and both people are shared by all rows,
 * while the conversation and the key are made anew for each.
 */
import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { get, run, sql, update, write } from '#server/core/database.ts';
import { openTestServer } from '#server/core/testing.ts';
import type { ChatMessage } from '#shared/records/chat.ts';
import { makeConversation, say } from '../public/testing.ts';

const server = openTestServer();
const organizationId = server.organization();
const ann = server.join(organizationId, 'Ann');
const ben = server.join(organizationId, 'Ben');

type Meanwhile = (place: string, first: ChatMessage) => unknown;

// Talk that quotes nothing leaves a channel message free to be taken back, but between two people
// any next message counts as an answer.
test.each<[meanwhile: string, kind: 'channel' | 'direct', happens: Meanwhile, isTakenBack: boolean]>([
  ['nothing happened', 'direct', () => {}, true],
  ['others talked on', 'channel', (place) => say(ben, place, 'Morning'), true],
  ['somebody quoted it', 'channel', (place, { id }) => say(ben, place, 'Yes', { quoteId: id }), false],
  ['the other one of two answered', 'direct', (place) => say(ben, place, 'Yes'), false],
  [
    'a ticket was made of it',
    'channel',
    (_, { id }) => ben.ask('POST', `/chat/messages/${id}/ticket`, { subject: 'Lunch', priority: 'normal' }),
    false,
  ],
  [
    'the channel was archived',
    'channel',
    (place) => write(() => update('conversations', { archived: true }, sql`id = ${place}`)),
    false,
  ],
  [
    'its writer has left',
    'channel',
    (place) =>
      write(() =>
        run(
          sql`delete from conversationMembers where conversationId = ${place} and membershipId = ${ann.membershipId}`,
        ),
      ),
    false,
  ],
])('other words take the place of a lost message: %s', async (_, kind, happens, isTakenBack) => {
  const place = makeConversation([ann, ben], { kind, private: true });
  const clientKey = randomUUID();
  const { body: first } = await say(ann, place, 'Lunch at noon?', { clientKey });
  await happens(place, first);
  // The new words go to another conversation, where Ann is alone: the first message is found by
  // its author and key, not by its place.
  await say(ann, makeConversation([ann]), 'Lunch at one?', { insteadOf: [clientKey] });
  const { deletedAt } =
    get<{ deletedAt: string | null }>(sql`select deletedAt from messages where id = ${first.id}`) ?? {};
  expect(typeof deletedAt === 'string').toBe(isTakenBack);
});
