/*
 * Checks what a full storage stops and what it lets through. One organization gets a limit of ten
 * bytes and fills it with an upload; after that a second upload is refused, while an attachment
 * that comes by mail is still kept and shown on its ticket.
 */
import { afterAll, expect, test } from 'vitest';
import { settings } from '#server/core/settings.ts';
import { openTestServer } from '#server/core/testing.ts';
import { makeMailbox, rawMail, receive } from '#server/domains/mail/public/testing.ts';
import type { StorageUsage } from '#shared/records/files.ts';
import type { Ticket, TicketListItem } from '#shared/records/tickets.ts';

const server = openTestServer();
// The settings are one object for the whole module, so the limit is taken back; 0 means that there
// is none.
afterAll(() => {
  settings.storageGb = 0;
});

test('once the storage is full nothing is uploaded any more, and what customers send still comes in', async () => {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann', 'owner');
  // `storageOf` multiplies by 1024 ** 3 again, which leaves a limit of exactly 10 bytes.
  settings.storageGb = 10 / 1024 ** 3;
  const upload = async (content: string) => {
    const headers = {
      authorization: `Bearer ${ann.token}`,
      'x-ketto-request': '1',
      'x-file-name': 'plan.txt',
    };
    return (await server.fetch('/api/v1/files', { method: 'POST', headers, body: content })).status;
  };
  const storage = async () => (await ann.ask<StorageUsage>('GET', '/storage')).body;
  // Ten bytes with the space. They get in because `isStorageFull` compares what is stored already,
  // and 0 is less than 10.
  expect(await upload('nine chars')).toBe(200);
  expect(await storage()).toEqual({ limitBytes: 10, usedBytes: 10, percent: 100 });
  // Now 10 of 10 bytes are used, and `isStorageFull` is true from the limit itself on. The size of
  // the new file plays no part in that.
  expect(await upload('more')).toBe(507);

  const address = 'service@test.example';
  const mailbox = { id: makeMailbox(organizationId, undefined, { address }), organizationId, address };
  // The four bytes of this attachment come in although the limit is reached.
  await receive(mailbox, rawMail({ 'Content-Type': 'application/pdf; name=plan.pdf' }, '%PDF'));
  const [{ id }] = (await ann.ask<{ data: [TicketListItem] }>('GET', '/tickets')).body.data;
  const ticket = (await ann.ask<Ticket>('GET', `/tickets/${id}`)).body;
  expect(ticket.messages[0]?.attachments).toMatchObject([{ name: 'plan.pdf', file: { size: 4 } }]);
});
