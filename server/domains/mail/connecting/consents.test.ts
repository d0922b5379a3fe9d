/*
 * Plays connecting a mailbox from the press to the end, against the test server's own provider
 * pages. `start` asks for the provider's address, `decide` answers there as the person would, and
 * `connect` follows the way back in a browser with a session cookie. The desktop test stops at the
 * redirect and finishes through the API instead. The last test also reads and sends mail, for
 * which a real mail server asks this test server about tokens over HTTP; it is skipped where that
 * server cannot run.
 */
import { serve } from '@hono/node-server';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { sql, update, write } from '#server/core/database.ts';
import { settings } from '#server/core/settings.ts';
import { openTestServer, type TestPerson } from '#server/core/testing.ts';
import { withdraw } from '#server/outside/mail-providers/grants.ts';
import type { Mailbox } from '#shared/records/mailboxes.ts';
import { type MailServer, startMailServer, whyNoMailServer } from '../../../../tests/support/mail-server.ts';
import { sendEmail } from '../public/send-email.ts';
import { openSmtpServer } from '../public/smtp-testing.ts';
import { makeMailbox } from '../public/testing.ts';
import { MailServerError } from './mail-server-error.ts';
import { openImap } from './sign-in.ts';

const server = openTestServer();
settings.secretKey = 'a key for tests';
const smtp = await openSmtpServer();
/**
 * The reason why no mail server can run here, if there is one; `mailServer` then stays unset.
 */
const obstacle = whyNoMailServer();
let mailServer: MailServer;
/** Where the mail server asks whose a token is. */
const site = await new Promise<{ port: number; close: () => void }>((resolve) => {
  const fetch = (request: Request) => server.fetch(request.url.slice(new URL(request.url).origin.length));
  // Port 0 lets the system pick a free one. It is known only once the server listens, so the
  // promise resolves there.
  const listener = serve({ fetch, port: 0, hostname: '127.0.0.1' }, ({ port }) =>
    resolve({ port, close: () => listener.close() }),
  );
});

beforeAll(async () => {
  // The mail server is told the address of `site` as it starts, so `site` has to be listening
  // before.
  if (!obstacle) mailServer = await startMailServer(`http://127.0.0.1:${site.port}/mail-providers/token`);
});
afterAll(async () => {
  site.close();
  await smtp.close();
  await mailServer?.remove();
});

type Person = TestPerson & Pick<ReturnType<typeof server.join>, 'ask'>;

/**
 * Each call makes an organization of its own, so the tests do not find each other's mailboxes. Ben
 * is there to come back with an answer that Ann asked for.
 */
function company() {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann', 'owner');
  const ben = server.join(organizationId, 'Ben', 'admin');
  const mailboxes = async () => (await ann.ask<{ data: Mailbox[] }>('GET', '/mailboxes')).body.data;
  return { organizationId, ann, ben, mailboxes };
}

/** What somebody does on the provider's page; answers where its answer is to go. */
async function decide(url: string, account: string, decision: string): Promise<string> {
  // The provider page's form names the visit by the whole query it was opened with, without the
  // question mark.
  const { pathname, search } = new URL(url);
  const body = new URLSearchParams({ visit: search.slice(1), account, decision });
  const { headers } = await server.fetch(pathname, { method: 'POST', body });
  const back = new URL(headers.get('location') ?? '');
  // Without its origin, as `server.fetch` takes it.
  return back.pathname + back.search;
}

const start = async (who: Person, body: object) =>
  (await who.ask<{ url: string }>('POST', '/mail-connect/start', { access: 'team', ...body })).body.url;

/** In a browser: from the press to the mailboxes page. */
async function connect(who: Person, account: string, { decision = 'allow', as = who, ...body }) {
  // `as` is whoever's session the browser has on the way back; it is the one who began unless a
  // test says otherwise.
  const back = await decide(await start(who, { provider: 'google', ...body }), account, decision);
  const { headers } = await server.fetch(back, { headers: { cookie: `varno_session=${as.token}` } });
  const [path, query] = (headers.get('location') ?? '').split('?');
  // Failures land on the mailboxes page too, so this holds for refused connections as well.
  expect(path).toBe('/app/mailboxes');
  return Object.fromEntries(new URLSearchParams(query));
}

test('what is allowed at the provider becomes a mailbox, once', async () => {
  const { organizationId, ann, ben, mailboxes } = company();
  const nobody = { ...ann, token: 'no-such-session' };
  // Each key is the code expected for the way beside it. None of these leaves a mailbox behind, so
  // the same address can still be added as new below.
  const problems = {
    denied: { decision: 'refuse' },
    admin_approval: { provider: 'microsoft', decision: 'administrator' },
    wrong_person: { as: ben },
    signed_out: { as: nobody },
  };
  for (const [connect_error, how] of Object.entries(problems)) {
    expect(await connect(ann, 'ann@work.example', how)).toEqual({ connect_error });
  }
  // This one was not connected through Google, so even an owner cannot take it over by consent.
  makeMailbox(organizationId, undefined, { address: 'old@work.example' });
  expect(await connect(ann, 'old@work.example', {})).toEqual({ connect_error: 'already_mailbox' });

  // The capitals are on purpose: the mailbox is expected under the address in small letters.
  const first = await connect(ann, 'Ann@Work.example', {});
  expect(first).toEqual({ connected: expect.any(String) });
  const added = (await mailboxes()).find(({ id }) => id === first.connected);
  expect(added).toMatchObject({
    address: 'ann@work.example',
    connection: 'google',
    imap: null,
    access: 'team',
  });
  const again = { mailboxId: first.connected };
  expect(await connect(ann, 'else@work.example', again)).toEqual({ connect_error: 'wrong_account' });
  // The same id comes back, so the mailbox was renewed and not added a second time.
  expect(await connect(ann, 'ann@work.example', again)).toEqual({ ...first, again: '1' });
});

test('the desktop app takes the answer itself, and only once', async () => {
  const { ann } = company();
  const back = await decide(
    await start(ann, { provider: 'microsoft', client: 'desktop' }),
    'ann@work.example',
    'allow',
  );
  // No cookie is sent: the way to the desktop app depends on the visit alone.
  const { headers } = await server.fetch(back);
  const [path, query] = (headers.get('location') ?? '').split('?');
  expect(path).toBe('/app/desktop-mail-connect');
  const answer = Object.fromEntries(new URLSearchParams(query));
  // Sends the very same answer each time. The first call uses up its `state`, so the second finds
  // it expired.
  const finish = async () => (await ann.ask('POST', '/mail-connect/finish', answer)).body;
  expect(await finish()).toEqual({ connected: expect.any(String), again: false });
  expect(await finish()).toEqual({ connectError: 'expired' });
});

test('mail is read and sent for as long as the consent lasts', { timeout: 20_000 }, async ({ skip }) => {
  skip(Boolean(obstacle), obstacle);
  const { ann, mailboxes } = company();
  // Leads the provider's servers to the local ones. The setting is shared, so the end of this test
  // empties it again.
  settings.standInMail = { imap: `127.0.0.1:${mailServer.port}`, smtp: `127.0.0.1:${smtp.port}` };
  const { connected: id = '' } = await connect(ann, 'ann@work.example', { provider: 'microsoft' });
  expect(await mailboxes()).toMatchObject([{ id, replies: 'smtp', microsoftSend: 'graph' }]);
  const client = await openImap(id);
  expect(client.authenticated).toBeTruthy();
  client.close();

  const email = {
    messageId: 'm1@work.example',
    references: [],
    from: { name: 'Ann', address: 'ann@work.example' },
    to: ['helen@mail.example'],
    cc: [],
    bcc: ['boss@work.example'],
    subject: 'Häuser',
    text: 'Hello',
    html: '<p>Hello</p>',
    files: [],
  };
  expect(await sendEmail(id, email)).toEqual({ delivery: 'sent' });
  expect(smtp.mails).toMatchObject([
    { subject: 'Häuser', recipients: ['helen@mail.example', 'boss@work.example'] },
  ]);
  // The hidden recipient above did get the email, but the email itself must not name them.
  expect(smtp.mails[0]?.bcc).toBeUndefined();

  // From here the provider no longer honours the consent, so both sending and reading have to ask
  // for a new one.
  withdraw('ann@work.example');
  expect(await sendEmail(id, email)).toEqual({ delivery: 'failed', deliveryError: 'reconnect_to_send' });
  await expect(openImap(id)).rejects.toThrow(new MailServerError('reconnect_needed'));
  // Set by hand, because renewing puts only a `failing` mailbox back to `working`.
  write(() => update('mailboxes', { status: 'failing', lastError: 'reconnect_needed' }, sql`id = ${id}`));
  await connect(ann, 'ann@work.example', { provider: 'microsoft', mailboxId: id });
  expect(await mailboxes()).toMatchObject([{ id, status: 'working', lastError: null }]);
  expect(await sendEmail(id, email)).toEqual({ delivery: 'sent' });
  settings.standInMail = { imap: '', smtp: '' };
});
