/*
 * Runs tagging under tickets through the server's routes, from the posted message to what the
 * tagged person can open afterwards. Each test builds its own company with discussion, in which
 * Ann writes and Ben is the one outside. Access is judged by Ben's own requests for tickets, not
 * by what the answer to Ann claims.
 */
import { expect, test } from 'vitest';
import { openTestServer } from '#server/core/testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import type { Conversation, MentionAccess, MentionRule } from '#shared/records/chat.ts';
import type { MentionChoice } from '#shared/vocabulary/chat.ts';
import { type Asking, say } from '../public/testing.ts';

const server = openTestServer();

/** Ann and the reader Rob see the mailbox; Ben does not. */
async function discussion(role: 'owner' | 'staff' = 'staff') {
  const organizationId = server.organization();
  const [ann, ben] = [server.join(organizationId, 'Ann', role), server.join(organizationId, 'Ben')];
  // Gus is there to be left out: the later check of outside expects Ben alone, and would fail if
  // guests were listed.
  server.join(organizationId, 'Gus', 'guest');
  const mailboxId = makeMailbox(organizationId, [ann]);
  // Two tickets in one mailbox tell the choices apart: let into the ticket, Ben opens the first
  // only; let into the mailbox, he opens both.
  const [ticketId, otherId] = [1, 2].map(() => makeTicket(organizationId, { mailboxId })) as [string, string];
  const { id } = (await ann.ask<Conversation>('GET', `/tickets/${ticketId}/discussion`)).body;
  return { ann, ben, mailboxId, ticketId, otherId, id };
}
type Discussion = Awaited<ReturnType<typeof discussion>>;

const sees = async ({ ask }: Asking, ticketId: string) =>
  (await ask('GET', `/tickets/${ticketId}`)).status === 200;
/**
 * Without a choice the access list is empty, so a remembered choice decides, if there is one. What
 * is in more comes last and replaces the fields above it.
 */
const tagBen = ({ ann, ben, id }: Discussion, choice?: MentionChoice, more = {}) =>
  say(ann, id, '@Ben look', {
    mentions: [ben.membershipId],
    access: choice ? [{ membershipId: ben.membershipId, choice }] : [],
    ...more,
  });

// The last two columns say whether Ben then sees the tagged ticket and the other one. An owner who
// chooses nothing lets nobody in, and staff who choose the mailbox lack the right to give it, so
// Ben stays outside.
test.each<[MentionChoice | undefined, 'owner' | 'staff', boolean, boolean]>([
  [undefined, 'owner', false, false],
  ['ticket', 'staff', true, false],
  ['mailbox', 'owner', true, true],
  ['mailbox', 'staff', false, false],
])('tagged with the choice %s by %s', async (choice, role, seesThis, seesOther) => {
  const place = await discussion(role);
  const { ben, ticketId, otherId } = place;
  // The same key goes with both posts. By the second one Ben may be inside already, so handling it
  // afresh would report nobody let in.
  const clientKey = 'a-key-of-its-own';
  const { body } = await tagBen(place, choice, { clientKey });
  expect([await sees(ben, ticketId), await sees(ben, otherId)]).toEqual([seesThis, seesOther]);
  expect(body.accessGiven).toEqual(seesThis ? ['Ben'] : []);
  expect(body.notInConversation).toEqual(seesThis ? [] : ['Ben']);
  // The answer may have been lost on its way.
  expect((await tagBen(place, choice, { clientKey })).body.accessGiven).toEqual(body.accessGiven);
});

test('nobody is let in whom the message does not tag', async () => {
  const place = await discussion();
  // The access list still names Ben, but tagUnderTicket walks through the mentions and only looks
  // up choices for those.
  await tagBen(place, 'ticket', { mentions: [] });
  expect(await sees(place.ben, place.ticketId)).toBe(false);
});

test('a remembered choice holds for the next tags, until it is forgotten', async () => {
  const place = await discussion();
  const { ann, ben, mailboxId, id, ticketId } = place;
  const { membershipId } = ben;
  const access = async () =>
    (await ann.ask<MentionAccess>('GET', `/chat/conversations/${id}/mention-access`)).body;
  const remember = (choice: MentionChoice) =>
    ann.ask('PUT', '/me/mention-rules', { mailboxId, membershipId, choice });
  // Remembered is null because the left join finds no rule yet.
  expect(await access()).toMatchObject({
    outside: [{ membershipId, remembered: null }],
    canGiveTicket: true,
    canGiveMailbox: false,
  });
  await remember('untag');
  expect((await tagBen(place)).body.mentions).toEqual([]);
  // Replaces the choice made before for the same mailbox and person, so the list below has one
  // entry.
  await remember('ticket');
  expect((await ann.ask<{ data: MentionRule[] }>('GET', '/me/mention-rules')).body.data).toMatchObject([
    { mailbox: { id: mailboxId }, person: { name: 'Ben' }, choice: 'ticket' },
  ]);
  await tagBen(place);
  expect(await sees(ben, ticketId)).toBe(true);
  // Ben's rule still exists here, but people who are inside are filtered out whatever is
  // remembered about them.
  expect((await access()).outside).toEqual([]);
  await ann.ask('DELETE', `/me/mention-rules/${mailboxId}/${membershipId}`);
  expect((await ann.ask<{ data: MentionRule[] }>('GET', '/me/mention-rules')).body.data).toEqual([]);
  // Of another company's mailbox nobody learns the name.
  const elsewhere = await discussion();
  // Ben's membershipId comes after the spread and belongs to Ann's company, so the mailbox alone
  // is the reason for the refusal.
  expect(
    (await ann.ask('PUT', '/me/mention-rules', { ...elsewhere, membershipId, choice: 'untag' })).status,
  ).toBe(404);
});
