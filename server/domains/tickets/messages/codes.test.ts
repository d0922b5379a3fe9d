/*
 * Follows two sign-in codes from the e-mails that bring them, through the API, to what is left in
 * the database. One test goes through it all in order, as each step builds on the codes and
 * tickets that the steps before it left behind.
 */
import { expect, test } from 'vitest';
import { fromNow } from '#server/core/clock.ts';
import { all, sql } from '#server/core/database.ts';
import { openTestServer } from '#server/core/testing.ts';
import { makeMailbox, rawMail, receive } from '#server/domains/mail/public/testing.ts';
import type { OneTimeCodes } from '#shared/records/codes.ts';
import type { TicketListItem } from '#shared/records/tickets.ts';

const server = openTestServer();

test('a sign-in code is shown to those who see its mailbox, and cleared with its e-mail if they wish', async () => {
  const organizationId = server.organization();
  const [ann, olga] = [server.join(organizationId, 'Ann'), server.join(organizationId, 'Olga', 'owner')];
  const rea = server.join(organizationId, 'Rea', 'read_only');
  // Olga is left out of the mailbox's people, so she gets no codes below although she is an owner.
  const mailbox = {
    id: makeMailbox(organizationId, [ann, rea]),
    organizationId,
    address: 'service@test.example',
  };
  const codes = async ({ ask }: typeof ann) => (await ask<OneTimeCodes>('GET', '/codes')).body.codes;
  const mail = (code: string) =>
    rawMail(
      { From: 'Slate <no-reply@slate.example>', Subject: 'Your sign-in code' },
      `Your code is ${code}.`,
    );
  const first = mail('104422');
  await receive(mailbox, first);
  await receive(mailbox, mail('551902'));

  expect(await codes(ann)).toMatchObject([
    { company: 'Slate', code: '551902', sender: 'no-reply@slate.example', replaced: false },
    { code: '104422', replaced: true },
  ]);
  // -1 means earlier: the code expires before sixteen minutes from now.
  expect((await codes(ann))[0]?.expiresAt.localeCompare(fromNow(16 * 60_000))).toBe(-1);
  expect(await codes(olga)).toEqual([]);

  // Who only reads clears their own bar, and erases nothing.
  const [, older] = await codes(rea);
  const clear = ({ ask }: typeof ann, body = {}) =>
    ask<OneTimeCodes>('POST', `/codes/${older?.id}/clear`, body);
  // Rea asks to erase, but her role only reads: one code is left in her own list, while Ann still
  // has both.
  expect((await clear(rea, { erase: true })).body.codes).toHaveLength(1);
  expect(await codes(ann)).toHaveLength(2);

  expect((await ann.ask<OneTimeCodes>('PUT', '/codes/prefs', { eraseOnClear: true })).body.eraseOnClear).toBe(
    true,
  );
  expect((await clear(ann)).body.codes).toHaveLength(1);
  const tickets = async () =>
    (await ann.ask<{ data: TicketListItem[] }>('GET', '/tickets?view=all')).body.data;
  expect(await tickets()).toHaveLength(1);
  // The ticket that is left is the one of the newer code. The older code is gone from the messages
  // too, not just from the bar.
  expect(all(sql`select * from ticketMessages where text like '%104422%'`)).toEqual([]);
  // The mail server may still have it.
  await receive(mailbox, first);
  // The same bytes came in again, and what was erased did not come back as a ticket.
  expect(await tickets()).toHaveLength(1);
});
