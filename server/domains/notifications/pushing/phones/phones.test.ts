/*
 * These tests take news the whole way, from a chat message or a call to the request that a push
 * service receives. For three of them a local server plays Apple or Google and notes what it is
 * asked; the call test reads its push from pushesForPhone instead. Each test points
 * settings.phones where it needs to, registers a device through twoWith, and awaits that before
 * anybody writes or calls. Then allSent has to finish before anything is expected of the pushes.
 * Settings and servers are put back after each test.
 */
import { createDecipheriv, generateKeyPairSync, randomBytes, verify } from 'node:crypto';
import { once } from 'node:events';
import { mkdtempSync, writeFileSync } from 'node:fs';
import { createServer as createHttp, type IncomingMessage, type ServerResponse } from 'node:http';
import { createServer as createHttp2, type IncomingHttpHeaders, type ServerHttp2Stream } from 'node:http2';
import type { AddressInfo, Server } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { get, sql } from '#server/core/database.ts';
import { jobs } from '#server/core/jobs.ts';
import { settings } from '#server/core/settings.ts';
import { openTestServer } from '#server/core/testing.ts';
import { makeConversation, say } from '#server/domains/chat/public/testing.ts';
import { pushesForPhone } from '#server/outside/phone-push/index.ts';
import { allPushed } from '../sending.ts';

const server = openTestServer();
const folder = mkdtempSync(join(tmpdir(), 'varno-keys-'));
/**
 * Taken before a test changes anything. It is cloned again at each restore, because tests write
 * into the nested ios and android objects and would otherwise change this copy too.
 */
const asGiven = structuredClone(settings.phones);
let stop: (() => void) | undefined;
const open: Server[] = [];
beforeEach(() => {
  stop = jobs.start?.();
});
afterEach(() => {
  stop?.();
  Object.assign(settings.phones, structuredClone(asGiven));
  // splice(0) empties the list as it hands the servers over, so the next test does not close them
  // again.
  for (const one of open.splice(0)) one.close();
});

type Person = ReturnType<typeof server.join>;
type Asked = { path: string; headers: Record<string, string>; body: string };

/**
 * Waits in two steps: first until no push-news job without a wait is left in the table, then for
 * allPushed. Jobs that have a wait set do not hold it up.
 */
async function allSent(): Promise<void> {
  const isDue = () => get(sql`select 1 from jobs where job = 'push-news' and wait is null`) !== undefined;
  await expect.poll(isDue).toBe(false);
  await allPushed();
}

/**
 * The device is Ann's, so Ben has to be the one who writes or calls. The registration is returned
 * as a promise that is still running: a test must await it before the news, or there may be no
 * device to push to.
 */
function twoWith(device: object): [ann: Person, ben: Person, direct: string, ready: Promise<unknown>] {
  const organizationId = server.organization();
  const [ann, ben] = [server.join(organizationId, 'Ann'), server.join(organizationId, 'Ben')];
  const ready = ann.ask('PUT', '/push/devices', { appVersion: '1.4.0 (41)', ...device });
  return [ann, ben, makeConversation([ann, ben], { kind: 'direct' }), ready];
}

async function listening(service: Server): Promise<string> {
  open.push(service);
  // Port 0 lets the system pick a free one, which can be read from address() only once the server
  // listens.
  service.listen(0, '127.0.0.1');
  await once(service, 'listening');
  return `http://127.0.0.1:${(service.address() as AddressInfo).port}`;
}

/** The signed text of a request, opened with the sender's public key. */
function proofIn(proof: string, publicKey: Parameters<typeof verify>[2]): object | null {
  const [head = '', claims = '', signature = ''] = proof.split('.');
  // A JSON Web Token carries an ES256 signature as two plain numbers side by side, while Node
  // expects DER unless told otherwise. For the RSA key of the Google test the option changes
  // nothing.
  const key = { key: publicKey, dsaEncoding: 'ieee-p1363' } as never;
  const isOurs = verify('sha256', Buffer.from(`${head}.${claims}`), key, Buffer.from(signature, 'base64url'));
  return isOurs ? (JSON.parse(Buffer.from(claims, 'base64url').toString()) as object) : null;
}

test('iPhones hear of news through Apple, which learns no words of theirs; one that is gone is forgotten', async () => {
  const { privateKey, publicKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' });
  const asked: Asked[] = [];
  // The first push is taken, the second is told that the phone is gone.
  const answers = [200, 410];
  const apple = createHttp2();
  const answer = async (stream: ServerHttp2Stream, headers: IncomingHttpHeaders) => {
    asked.push({ path: String(headers[':path']), headers: headers as never, body: await text(stream) });
    stream.respond({ ':status': answers.shift() ?? 200 });
    // The same body goes out with both answers. It does no harm to the first, because the sender
    // reads the body only when the status is not 200.
    stream.end('{"reason":"Unregistered"}');
  };
  apple.on('stream', (stream, headers) => void answer(stream, headers));
  const key = join(folder, 'apple.p8');
  writeFileSync(key, privateKey.export({ type: 'pkcs8', format: 'pem' }));
  // The app's identifier is cut at its first dot: TEAM becomes the issuer of the proof, and
  // example.varno the topic.
  Object.assign(settings.phones.ios, {
    key,
    keyId: 'ABC',
    app: 'TEAM.example.varno',
    push: await listening(apple),
  });
  const [ann, ben, direct, ready] = twoWith({ platform: 'ios', token: 'a1b2c3' });
  await ready;

  await say(ben, direct, 'The boiler has come');
  await allSent();
  const [first] = asked;
  expect(first).toMatchObject({
    path: '/3/device/a1b2c3',
    headers: { 'apns-topic': 'example.varno', 'apns-push-type': 'alert' },
  });
  expect(proofIn(first?.headers.authorization?.replace('bearer ', '') ?? '', publicKey)).toMatchObject({
    iss: 'TEAM',
  });
  // Neither the words nor the writer may pass through Apple. The alert has the general line
  // instead, and mutable-content lets the app put the words in.
  expect(first?.body).not.toMatch(/boiler|Ben/);
  expect(JSON.parse(first?.body ?? '')).toMatchObject({
    aps: {
      alert: { title: 'New direct message', body: 'Open Halvo Varno to read it.' },
      'mutable-content': 1,
    },
    varno: { kind: 'direct', conversationId: direct, orgId: ann.organizationId },
  });
  await say(ben, direct, 'And the pipes');
  await allSent();
  // The second message met the 410, and that alone removes the device: the first push had left it
  // in place, or there would have been no second.
  expect(get(sql`select 1 from pushDevices where token = 'a1b2c3'`)).toBeUndefined();
});

test('a line to Apple that breaks before the answer keeps nobody waiting, and the phone stays known', async () => {
  const { privateKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' });
  const key = join(folder, 'broken.p8');
  writeFileSync(key, privateKey.export({ type: 'pkcs8', format: 'pem' }));
  const apple = createHttp2();
  const heard = vi.fn<() => void>();
  // The session is destroyed with no answer given. The request then closes without an error of its
  // own, which the sender has to notice by the close event.
  apple.on('stream', ({ session }) => {
    heard();
    session?.destroy();
  });
  Object.assign(settings.phones.ios, { key, app: 'TEAM.example.varno', push: await listening(apple) });
  const [, ben, direct, ready] = twoWith({ platform: 'ios', token: 'broken' });
  await ready;
  await say(ben, direct, 'The boiler has come');
  await allSent();
  expect(heard).toHaveBeenCalledOnce();
  // A broken line says nothing about the phone, so its row has to outlast the failure, unlike
  // after a 410.
  expect(get(sql`select 1 from pushDevices where token = 'broken'`)).toBeDefined();
});

test('Android phones get data through Google, with a word that lets us in', async () => {
  const { privateKey, publicKey } = generateKeyPairSync('rsa', { modulusLength: 2048 });
  const asked: Asked[] = [];
  // One server plays both parts, the giver of tokens and the taker of messages. It gives the same
  // answer to both, as the sender looks only at the status of the second.
  const hear = async (request: IncomingMessage, answer: ServerResponse) => {
    const { url: path = '', headers } = request;
    asked.push({ path, headers: headers as never, body: await text(request) });
    answer.setHeader('content-type', 'application/json').end(JSON.stringify({ access_token: 'come in' }));
  };
  const google = createHttp((request, answer) => void hear(request, answer));
  const push = await listening(google);
  const key = join(folder, 'google.json');
  const account = {
    project_id: 'varno',
    client_email: 'pushes@varno.example',
    private_key: privateKey.export({ type: 'pkcs8', format: 'pem' }),
    token_uri: `${push}/token`,
  };
  writeFileSync(key, JSON.stringify(account));
  Object.assign(settings.phones.android, { key, push });
  const [, ben, direct, ready] = twoWith({ platform: 'android', token: 'phone:1' });
  await ready;
  await say(ben, direct, 'The boiler has come');
  await allSent();
  // The order holds because no token is kept yet when this test begins: the sender has to ask for
  // one before it can post the message.
  const [letIn, sent] = asked;
  const assertion = new URLSearchParams(letIn?.body).get('assertion') ?? '';
  // The assertion is checked with the public half of the account's key, and its audience has to be
  // the very address to which it was posted.
  expect(proofIn(assertion, publicKey)).toMatchObject({ iss: 'pushes@varno.example', aud: `${push}/token` });
  expect(sent).toMatchObject({
    path: '/v1/projects/varno/messages:send',
    headers: { authorization: 'Bearer come in' },
  });
  expect(JSON.parse(sent?.body ?? '')).toMatchObject({
    message: { token: 'phone:1', data: { kind: 'direct', conversationId: direct } },
  });
  expect(sent?.body).not.toContain('boiler');
});

test('an iPhone rings with the name of who calls, which nobody on the way can read', async () => {
  // AES-256 needs a key of exactly 32 bytes. The phone makes it and hands it over when it
  // registers, so the test can open what the server sealed.
  const callKey = randomBytes(32).toString('base64url');
  const [ann, ben, direct, ready] = twoWith({ platform: 'ios_voip', token: 'ring', callKey });
  await ready;
  const { body } = await ben.ask<{ id: string }>('POST', '/calls', {
    conversationId: direct,
    ring: [ann.membershipId],
  });
  await allSent();
  const [ring] = pushesForPhone('ring');
  expect(ring).toMatchObject({ type: 'voip', push: { varno: { kind: 'call', callId: body.id } } });
  const { caller } = (ring?.push.varno ?? {}) as { caller: string };
  const bytes = Buffer.from(caller, 'base64url');
  // The sealed name is laid out as 12 bytes of nonce, 16 of tag, then the hidden text, hence the
  // cuts at 12 and 28. Both sides must keep to this layout.
  const cipher = createDecipheriv('aes-256-gcm', Buffer.from(callKey, 'base64url'), bytes.subarray(0, 12));
  // The tag has to be set before final(), which throws if the text or the key does not match it.
  cipher.setAuthTag(bytes.subarray(12, 28));
  const opened = Buffer.concat([cipher.update(bytes.subarray(28)), cipher.final()]).toString();
  expect(JSON.parse(opened)).toEqual({ name: 'Ben' });
});
