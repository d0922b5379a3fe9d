/*
 * Tests the file routes and the functions behind them against one test server, whose people, data
 * folder and clock all tests here share. Most tests upload over HTTP, then change what carries the
 * file directly in the database and ask again who can read it. Work that goes on after a call has
 * returned is polled for.
 */
import { randomUUID } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { accountOfToken, memberOf } from '#server/core/accounts.ts';
import { write } from '#server/core/database.ts';
import { announceFile } from '#server/core/files.ts';
import { settings } from '#server/core/settings.ts';
import { openTestServer, passTime, type TestPerson } from '#server/core/testing.ts';
import { addMessage } from '#server/domains/chat/public/add-message.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import type { FileInfo } from '#shared/records/files.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { domain } from './index.ts';
import { needFiles } from './public/access.ts';
import { carryFiles, dropCarriers, releaseFiles } from './public/carriers.ts';
import { addRecord, fileInfos } from './public/records.ts';
import { removeUnsentFiles } from './unsent-files.ts';

/**
 * Ann and Ben are members of one organization and Gus is its guest. Sam owns another one, so he
 * stands for everybody outside.
 */
const server = openTestServer();
const organizationId = server.organization();
const ann = server.join(organizationId, 'Ann');
const ben = server.join(organizationId, 'Ben');
const gus = server.join(organizationId, 'Gus', 'guest');
const sam = server.join(server.organization(), 'Sam', 'owner');

type Sent = { method?: string; body?: string | Uint8Array<ArrayBuffer>; name?: string };
/**
 * The name travels encoded in a header, since headers cannot hold every character; the rest of the
 * options goes to fetch as it is.
 */
const request = ({ token }: TestPerson, path: string, { name = '', ...sent }: Sent = {}) => {
  const headers = { authorization: `Bearer ${token}`, 'x-ketto-request': '1' };
  return server.fetch(`/api/v1/files${path}`, {
    ...sent,
    headers: { ...headers, 'x-file-name': encodeURIComponent(name) },
  });
};

async function upload(who: TestPerson, name: string, body: Sent['body'] = 'Hello'): Promise<FileInfo> {
  return (await request(who, '', { method: 'POST', name, body })).json() as Promise<FileInfo>;
}
/**
 * Asks as all four at once and names those who got a 200. Answers are matched by position, so the
 * names come in the order above, whoever is answered first.
 */
const readers = async (id: string) => {
  const people = Object.entries({ ann, ben, gus, sam });
  const answers = await Promise.all(people.map(([, who]) => request(who, `/${id}`)));
  return people.filter((_, number) => answers[number]?.status === 200).map(([name]) => name);
};

test('a file is read by who sent it, then by those who see what carries it', async () => {
  const { id } = await upload(ann, 'plan.docx');
  expect(await readers(id)).toEqual(['ann']);
  const pages = await server.fetch('/api/v1/presentations/prepare', {
    method: 'POST',
    headers: { authorization: `Bearer ${ben.token}`, 'x-ketto-request': '1' },
    body: JSON.stringify({ fileId: id }),
  });
  // Ben cannot read the file yet, so he is told that it is missing, not that it is forbidden.
  expect(pages.status).toBe(404);

  // Only Ben is in this ticket's mailbox. Once something carries the file, having uploaded it no
  // longer counts, so Ann loses sight of it.
  const hidden = makeTicket(organizationId, { mailboxId: makeMailbox(organizationId, [ben]) });
  const message = { id: randomUUID(), area: 'tickets', placeId: hidden };
  write(() => carryFiles([id], message));
  expect(await readers(id)).toEqual(['ben']);

  // A second carrier adds readers and takes none away: Ben still reads it, and Gus now does
  // through the conversation.
  const conversationId = makeConversation([gus, ben], { private: true });
  write(() => addMessage(conversationId, { fileIds: [id] }));
  expect(await readers(id)).toEqual(['ben', 'gus']);
});

test('nobody sends on what they cannot read', async () => {
  const theirs = await upload(ben, 'theirs.txt');
  const own = await upload(ann, 'own.txt');
  const account = accountOfToken(ann.token);
  const member = account && memberOf(account);
  if (!member) throw new Error('Ann is not signed in.');
  // The same id twice is fine, because needFiles compares the rows it found with the number of
  // different ids.
  expect(() => needFiles(member, [own.id, own.id])).not.toThrow();
  // One unreadable file is enough to refuse the whole list: one row is found for two ids.
  expect(() => needFiles(member, [own.id, theirs.id])).toThrow('Attach it again');
  expect(() => needFiles(member, [randomUUID()])).toThrow('Attach it again');
});

test('a file can be deleted and renamed until something carries it', async () => {
  const { id } = await upload(ann, 'plan.final.pdf');
  const rename = (name: string) =>
    request(ann, `/${id}`, { method: 'PATCH', body: JSON.stringify({ name }) });
  const remove = (who = ann) => request(who, `/${id}`, { method: 'DELETE' });
  // The new name lacks the ending, so the last one of the old name, ".pdf", is put back; ".final"
  // is not part of it.
  expect(await (await rename('Q3')).json()).toMatchObject({ name: 'Q3.pdf', kind: 'pdf' });
  expect((await remove(ben)).status).toBe(404);

  const message = { id: randomUUID(), area: 'tickets', placeId: makeTicket(organizationId) };
  write(() => carryFiles([id], message));
  expect((await rename('Q4')).status).toBe(403);
  // Deleting a carried file answers 204 as well but leaves it in place, as the readers after it
  // show.
  expect((await remove()).status).toBe(204);
  expect(await readers(id)).toEqual(['ann', 'ben']);

  // With its only carrier gone, the file belongs to its uploader again and can really be deleted.
  write(() => releaseFiles(message.id));
  expect(await readers(id)).toEqual(['ann']);
  expect((await remove()).status).toBe(204);
  expect(await readers(id)).toEqual([]);
});

// The days add up: all three arrive on day 0, one is taken back on day 20, and the clock then
// stands at day 31 and day 51.
test('a file that nobody sends goes a month after somebody last had a use for it', async () => {
  const [unsent, sent, takenBack] = await Promise.all(['a', 'b', 'c'].map((name) => upload(ann, name)));
  const conversationId = makeConversation([ann], { private: true });
  const carry = (file: FileInfo | undefined, id: string) =>
    write(() => carryFiles([file?.id ?? ''], { area: 'chat', placeId: conversationId, id }));
  carry(sent, randomUUID());
  carry(takenBack, 'waiting');
  // Runs the removal first, then gives 1 for each file that is still there and 0 for one that is
  // gone.
  const left = () => {
    write(removeUnsentFiles);
    return [unsent, sent, takenBack].map((file) => fileInfos([file?.id ?? '']).size);
  };
  passTime(20 * DAY_MS);
  write(() => releaseFiles('waiting'));
  expect(left()).toEqual([1, 1, 1]);
  passTime(11 * DAY_MS);
  // The unsent file is 31 days old and goes. The one taken back was released only 11 days ago, so
  // its month is not over.
  expect(left()).toEqual([0, 1, 1]);
  passTime(20 * DAY_MS);
  // Now 31 days have passed since the release. The sent file stays however old it gets, because a
  // message still carries it.
  expect(left()).toEqual([0, 1, 0]);
});

test('a picture is shown as it was written anew, and goes with its file', async () => {
  // Other tests leave files in the same folder, so only names that were not there before count as
  // added.
  const before = readdirSync(join(settings.data, 'files'));
  const added = () => readdirSync(join(settings.data, 'files')).filter((name) => !before.includes(name));
  const plain = sharp({ create: { width: 3000, height: 1500, channels: 3, background: 'red' } });
  const photo = await plain
    .withExif({ IFD0: { Artist: 'Somebody' } })
    .jpeg()
    .toBuffer();
  const { id, viewable } = await upload(ann, 'photo.jpg', new Uint8Array(photo));
  expect(viewable).toBe(true);
  // The etag without its quotes is the name of the stored copy, so the picture's width and
  // metadata are read from the very file that was answered.
  const seen = async (query: string) => {
    const answer = await request(ann, `/${id}?${query}`);
    const { width, exif } = await sharp(
      join(settings.data, 'files', answer.headers.get('etag')?.slice(1, -1) ?? ''),
    ).metadata();
    return [answer.headers.get('content-type'), width, exif];
  };
  // The original is 3000 wide and names an artist. Every copy must have lost that, and the smaller
  // ones are scaled to their own width.
  expect(await seen('thumb=1')).toEqual(['image/jpeg', 480, undefined]);
  expect(await seen('view=1')).toEqual(['image/jpeg', 2560, undefined]);
  const whole = ['image/jpeg', 3000, undefined];
  // The full copy is made when somebody asks for it, so two requests at once must both get a
  // finished one.
  expect(await Promise.all([seen('view=1&full=1'), seen('view=1&full=1')])).toEqual([whole, whole]);
  expect((await request(ann, `/${id}`)).headers.get('content-disposition')).toMatch(/^attachment/);
  const others = await Promise.all(['thumb=1', 'view=1'].map((query) => request(ben, `/${id}?${query}`)));
  expect(others.map(({ status }) => status)).toEqual([404, 404]);

  // Dropping the carriers must take the original and all its copies off the disk, which is why
  // nothing added may be left.
  write(() => carryFiles([id], { area: 'tickets', placeId: makeTicket(organizationId), id }));
  write(() => dropCarriers([id]));
  await expect.poll(added).toEqual([]);
});

// Sets up two leftovers by hand: a folder of pieces that no arrival knows, and a stored picture of
// which no copies were made.
test('a start makes up for what the server’s end cut off', async () => {
  const photo = await sharp({ create: { width: 99, height: 99, channels: 3, background: 'red' } })
    .png()
    .toBuffer();
  const id = randomUUID();
  const pieces = join(settings.data, 'file-pieces', id);
  mkdirSync(pieces, { recursive: true });
  write(() => addRecord(announceFile(id, { organizationId, name: 'photo.png', size: 1 }), ann.membershipId));
  writeFileSync(join(settings.data, 'files', id), photo);
  const stop = domain.start?.();
  // The start does not wait for this work, so the test polls for its result.
  await expect.poll(() => fileInfos([id]).get(id)?.viewable).toBe(true);
  expect(existsSync(pieces)).toBe(false);
  stop?.();
});

test('half a picture is kept like any other file', async () => {
  const whole = await sharp({ create: { width: 99, height: 99, channels: 3, background: 'red' } })
    .png()
    .toBuffer();
  // The name still says picture, but the content cannot be read to its end. The upload has to
  // succeed all the same, only without a view.
  const file = await upload(ann, 'photo.png', new Uint8Array(whole.subarray(0, whole.length / 2)));
  expect(file).toMatchObject({ name: 'photo.png', viewable: false });
});

// The content is the same script each time, so the name alone decides. No copy can be made of the
// false picture, and its kind is not among those that open as they were sent, so it is downloaded.
test.each([
  ['a script that calls itself a picture', 'x.png', false],
  ['a page', 'x.html', false],
  ['a drawing that can hold scripts', 'x.svg', false],
  ['a document that browsers show', 'x.pdf', true],
])('%s opens in the page: %s %s', async (_, name, opens) => {
  const { id, viewable } = await upload(ann, name, '<script>alert(1)</script>');
  const { headers } = await request(ann, `/${id}?view=1`);
  expect(viewable).toBe(false);
  expect(headers.get('content-disposition')).toMatch(opens ? /^inline/ : /^attachment/);
  expect(headers.get('x-content-type-options')).toBe('nosniff');
});
