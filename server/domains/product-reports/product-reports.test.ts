/*
 * Posts signed reports and messages to a test server as another app would, then looks at tickets
 * and notifications through members of the support organization. That organization has to be in
 * the settings before the first report, because without it reports are refused with 503. The tests
 * share one server and one clock, so whoever moves the clock for a request moves it back.
 */
import { expect, test } from 'vitest';
import { moveClock } from '#server/core/clock.ts';
import { settings } from '#server/core/settings.ts';
import { signedHeaders } from '#server/core/signed.ts';
import { openTestServer } from '#server/core/testing.ts';
import { standInSecret } from '#server/outside/halvo-apps/reports.ts';
import type { NotificationLine } from '#shared/records/notifications.ts';
import type { Ticket } from '#shared/records/tickets.ts';

const server = openTestServer();
const organizationId = server.organization('Halvo Support');
settings.supportOrganization = organizationId;
const ines = server.join(organizationId, 'Ines Okafor', 'owner');
const victor = server.join(organizationId, 'Victor Lang');

const robin = 'a'.repeat(64);
const report = {
  kind: 'bug',
  area: 'trips',
  message: 'The map stays empty since this morning.',
  customer_ref: robin,
  customer_display: 'Robin Vale',
  contact_email: 'robin@mail.example',
  app: { platform: 'ios', version: '4.2', build: '420', os_version: '18.1', locale: 'en-GB' },
};

/**
 * What a test may change about a delivery; without any of it, the delivery is new, rightly signed
 * and fresh.
 */
type Sent = { id?: string; secret?: string; product?: string; age?: number };

async function send(path: string, told: object, { id = crypto.randomUUID(), ...how }: Sent = {}) {
  const body = JSON.stringify(told);
  // With ?? an empty secret stays empty, so that case really signs with nothing. Signing comes
  // before the clock moves, which is how a signature gets old.
  const headers = signedHeaders(how.secret ?? standInSecret, id, body);
  moveClock(how.age ?? 0);
  const address = `/api/products/v1/${how.product ?? 'quillmoor'}/reports${path}`;
  const answer = await server.fetch(address, { method: 'POST', headers, body });
  moveClock(-(how.age ?? 0));
  return { status: answer.status, body: (await answer.json()) as { id: string } };
}
const ticketOf = async (id: string) => (await ines.ask<Ticket>('GET', `/tickets/${id}`)).body;
const newsOf = async (who: typeof ines) =>
  (await who.ask<{ data: NotificationLine[] }>('GET', '/notifications')).body.data.map(({ kind }) => kind);

test('a report is one ticket, however often it comes, and its customer can write on', async () => {
  // One delivery id serves the report and the message. That works because repeats of reports are
  // sought in productReports and those of messages in ticketMessages.
  const once = { id: crypto.randomUUID() };
  const { body: first } = await send('', report, once);
  expect((await send('', report, once)).body).toEqual(first);
  const path = `/${first.id}/messages`;
  const next = { customer_ref: robin, body: 'It is there again.' };
  // Closed first, so that needs_reply below can only come from the customer's new message.
  await ines.ask('PATCH', `/tickets/${first.id}`, { status: 'done' });
  const [said, again] = [await send(path, next, once), await send(path, next, once)];
  expect([said.status, again.status]).toEqual([200, 200]);
  const ticket = await ticketOf(first.id);
  expect(ticket).toMatchObject({
    subject: 'The map stays empty since this morning.',
    product: 'quillmoor',
    status: 'needs_reply',
    // An address that the app's customer only claims is nobody's here.
    customer: { name: 'Robin Vale', email: null },
    productTicket: { contactEmail: 'robin@mail.example', contactEmailVerified: false },
  });
  expect(ticket.messages.map(({ text }) => text)).toEqual([report.message, next.body]);
  // Two notifications for four deliveries, the latest first: the repeats told nobody anything.
  expect(await newsOf(victor)).toEqual(['product_message', 'product_report']);
  // Signature and ticket are right here; only the customer is another.
  expect((await send(path, { ...next, customer_ref: 'b'.repeat(64) })).status).toBe(404);
});

test.each([
  ['another secret', { secret: 'guessed' }],
  ['no secret', { secret: '' }],
  ['the name of another app', { product: 'halvotime' }],
  ['an old signature', { age: 400_000 }],
])('%s opens no ticket', async (_, how) => {
  expect((await send('', report, how)).status).toBe(401);
});
