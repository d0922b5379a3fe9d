/** What becomes of an e-mail when the server stops while the mail server is taking it. */
import { mkdtempSync, rmSync } from 'node:fs';
import { request } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { closeDatabase, openDatabase } from '#server/core/database.ts';
import { settings } from '#server/core/settings.ts';
import { makeOrganization, makePerson } from '#server/core/testing.ts';
import { domains } from '#server/domains/index.ts';
import { openSmtpServer } from '#server/domains/mail/public/smtp-testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import { startServer, type TestServer } from '../../../../tests/support/server.ts';
import { makeTicket } from '../public/testing.ts';

/**
 * Runs one e-mail through a kill and another through an orderly stop. The directory and the mail
 * server outlive the servers that are started one after the other, so each server finds what the
 * last one left, and `smtp.mails` counts across all of them. `beginSending` brings a server to the
 * point where the mail server is taking the reply and hands back the function that lets it finish.
 * Whether that function is called after the kill or during the stop makes the difference between
 * the two cases.
 */
const data = mkdtempSync(join(tmpdir(), 'varno-stopped-'));
const smtp = await openSmtpServer();
afterAll(async () => {
  await smtp.close();
  rmSync(data, { recursive: true });
});

// Starting a server takes its time while the other tests run, and this one starts three.
vi.setConfig({ testTimeout: 300_000 });

test('an email is not sent again by itself, and arrives once when the server could finish', async () => {
  openDatabase(join(data, 'varno.db'), domains);
  const organizationId = makeOrganization();
  const { token } = makePerson(organizationId, 'Ann');
  const mailboxId = makeMailbox(organizationId);
  smtp.connect(mailboxId);
  const [first, second] = [
    makeTicket(organizationId, { mailboxId }),
    makeTicket(organizationId, { mailboxId }),
  ];
  // The rows above are written by this process. It lets go of the database before a server opens
  // it.
  closeDatabase();

  const start = () => startServer(data, { VARNO_SECRET_KEY: settings.secretKey });
  // Does not look at the status of the answer: a refusal shows only in what is expected
  // afterwards.
  const ask = async ({ address }: TestServer, method: string, path: string, body?: object) => {
    const headers = { authorization: `Bearer ${token}`, 'x-ketto-request': '1' };
    const answer = await fetch(`${address}/api/v1/tickets/${path}`, {
      method,
      headers,
      body: body && JSON.stringify(body),
    });
    return (await answer.json()) as Ticket;
  };
  const reply = { kind: 'reply', text: 'At ten.', then: 'done' };
  /** Resolves once the mail server is taking the reply, which it finishes when told. */
  const beginSending = async (server: TestServer, ticketId: string) => {
    const finish = Promise.withResolvers<void>();
    const taking = new Promise<void>((resolve) => {
      // Set before the reply is posted, or the mail could be through before anybody holds it.
      smtp.beforeTaking(() => {
        resolve();
        return finish.promise;
      });
    });
    await ask(server, 'POST', `${ticketId}/messages`, reply);
    // The reply is held at first. Moving the clock makes it due without ten seconds of waiting.
    server.moveClock(10_000);
    await taking;
    return finish.resolve;
  };

  let server = await start();
  const finishFirst = await beginSending(server, first);
  // Killed before the mail server finishes, so the server cannot write down how it went, although
  // the mail arrives.
  await server.kill();
  finishFirst();
  server = await start();
  // A minute more for anything that would send it again: there is still one mail below.
  server.moveClock(60_000);
  const ticket = await ask(server, 'GET', first);
  expect(ticket).toMatchObject({
    status: 'needs_reply',
    holds: [],
    messages: [{}, { delivery: 'failed', deliveryError: 'interrupted' }],
  });
  expect(smtp.mails).toHaveLength(1);
  // Mail apps that have it already know it again.
  await ask(server, 'POST', `${first}/messages/${ticket.messages[1]?.id}/resend`);
  expect(smtp.mails[1]?.messageId).toBe(smtp.mails[0]?.messageId);

  const finishSecond = await beginSending(server, second);
  // Not awaited yet: the stop may wait for the mail, which finishes only on the next line.
  const stopped = server.stop();
  finishSecond();
  await stopped;
  server = await start();
  expect(await ask(server, 'GET', second)).toMatchObject({
    status: 'done',
    messages: [{}, { delivery: 'sent' }],
  });
  // The first, its resend and the second.
  expect(smtp.mails).toHaveLength(3);

  // An upload that hangs keeps no server from stopping.
  const upload = request(`${server.address}/api/v1/files`, {
    method: 'POST',
    headers: {
      authorization: `Bearer ${token}`,
      'x-ketto-request': '1',
      'x-file-name': 'plan.txt',
      'content-length': 9,
    },
  });
  // The stop may break this connection, and an `error` event without a listener would be thrown.
  upload.on('error', () => {});
  // Four of the nine bytes announced: the server goes on waiting for the other five.
  await new Promise((resolve) => {
    upload.write('Half', resolve);
  });
  await server.stop();
});
