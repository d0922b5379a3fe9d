/*
 * Tries the domain through its routes, against one server whose database, files and clock all
 * tests here share. Time that one test lets pass has passed for those after it, so their order
 * matters where something expires. Each test makes organizations of its own, to keep their records
 * apart. Exports and erasing run outside the request that sets them off, which is why their
 * results are polled for.
 */
import { randomUUID } from 'node:crypto';
import { existsSync, readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { strFromU8, unzipSync } from 'fflate';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { fromNow, moveClock } from '#server/core/clock.ts';
import { all, get, run, sql, write } from '#server/core/database.ts';
import { pathOf } from '#server/core/files.ts';
import { jobs } from '#server/core/jobs.ts';
import { settings } from '#server/core/settings.ts';
import { openTestServer, passTime } from '#server/core/testing.ts';
import { makeConversation, say } from '#server/domains/chat/public/testing.ts';
import { addFile } from '#server/domains/files/public/records.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import type { Me } from '#shared/records/me.ts';
import type { DataExports, OrganizationDetails } from '#shared/records/organizations.ts';
import { DAY_MS, HOUR_MS } from '#shared/vocabulary/durations.ts';
import { domain } from './index.ts';

/**
 * Exports and erasing run in processes of their own, which open the database by its file.
 */
const server = openTestServer({ onDisk: true });
let stops: ((() => void) | undefined)[] = [];
/**
 * Jobs are needed too: they let exports expire and erase organizations. Each start replaces the
 * ends of the one before, so that `stop` ends what runs now.
 */
const start = () => {
  stops = [jobs.start?.(), domain.start?.()];
};
const stop = () => stops.forEach((end) => end?.());
beforeAll(start);
afterAll(stop);

type Person = ReturnType<typeof server.join>;
const exportsOf = async ({ ask }: Person) => (await ask<DataExports>('GET', '/exports')).body;

/** Asks for an export and answers the files in its ZIP, once it is there. */
async function exported(person: Person) {
  expect((await person.ask('POST', '/exports')).status).toBe(204);
  // The list begins with the newest, so the first is the one just asked for. One that fails never
  // becomes ready, and the poll runs out.
  await expect
    .poll(async () => (await exportsOf(person)).exports[0]?.status, { timeout: 10_000 })
    .toBe('ready');
  const [made] = (await exportsOf(person)).exports;
  const download = `/api/v1/exports/${made?.id}/download`;
  const answer = await server.fetch(download, { headers: { authorization: `Bearer ${person.token}` } });
  const files = unzipSync(new Uint8Array(await answer.arrayBuffer()));
  // A path that is not in the ZIP reads as an empty text, so the expectation about it fails
  // instead of this helper.
  return { made, download, files, textOf: (path: string) => strFromU8(files[path] ?? new Uint8Array()) };
}

test('a change touches only the fields that it names', async () => {
  const organizationId = server.organization('Marlow');
  const [ann, ada] = [
    server.join(organizationId, 'Ann', 'owner'),
    server.join(organizationId, 'Ada', 'admin'),
  ];
  await ann.ask('PATCH', '/company', { phone: '+44 20 7946 0018 ext. 4', website: 'marlow.example/' });
  // Only after Ann's own change, so that the first thing she hears is Ada's.
  const hears = await ann.listen();
  const { body } = await ada.ask<OrganizationDetails>('PATCH', '/company', {
    name: ' Marlow & Finch ',
    phone: '',
  });
  // The website was not named and stays as Ann's change left it, while the empty phone clears the
  // number. Ada is an admin, who may edit but not delete.
  expect(body).toMatchObject({
    name: 'Marlow & Finch',
    phone: null,
    website: 'https://marlow.example',
    canEdit: true,
    canDelete: false,
  });
  expect(await hears()).toEqual({ type: 'settings' });
  expect((await ann.ask<Me>('GET', '/me')).body.organization?.name).toBe('Marlow & Finch');
});

test('an export holds tables, texts as they were written, and files under harmless names', async () => {
  const organizationId = server.organization('A/B: “Tea”');
  const ann = server.join(organizationId, 'Ann', 'owner');
  const other = server.join(organizationId, 'Olga', 'owner');
  // The subject begins like a formula. The text has 8 × 9000 = 72,000 UTF-16 units, far more than
  // the 32,767 of a cell. `fitting` keeps 32,735 of them before its mark of 31, which ends 7 units
  // into a repeat: in the middle of the emoji, where toWellFormed is needed.
  makeTicket(
    organizationId,
    { subject: '=HYPERLINK("http://evil.example")' },
    { text: 'Grüße 👋'.repeat(9000) },
  );
  const content = [Buffer.from('hello')];
  const fileIds: string[] = [];
  // A name that is only dots, one that Windows reserves, two that differ only in case, and one
  // whose content gets lost.
  for (const name of ['..', 'CON.txt', 'menu.pdf', 'Menu.pdf', 'lost.png']) {
    // The older of two keeps its name.
    const file = await addFile(content, { organizationId, name, uploadedById: ann.membershipId });
    fileIds.push(file.id);
    moveClock(1);
  }
  await say(ann, makeConversation([ann], { name: 'tea' }), 'Here', { fileIds });
  // Its record stays, so the export plans for it and finds nothing to open.
  rmSync(pathOf(fileIds[4] ?? ''));

  const { made, download, files, textOf } = await exported(ann);
  // Five were planned and one could not be opened: 5 - 1 = 4.
  expect(made).toMatchObject({ fileCount: 4, skippedCount: 1 });
  const month = fromNow(0).slice(0, 7);
  const names = Object.keys(files).filter((path) => path.startsWith('files/'));
  // Sorted by character code: capitals come first, then the underscore, then small letters.
  expect(names.toSorted()).toEqual(
    [`Menu (2).pdf`, '_CON.txt', 'file', 'menu.pdf'].map((name) => `files/${month}/${name}`),
  );
  expect(textOf(`files/${month}/menu.pdf`)).toBe('hello');
  expect(textOf('README.txt')).toContain(`files/${month}/lost.png`);
  // The apostrophe keeps a spreadsheet program from running it. The quote before it is there
  // because the subject itself has quotes.
  expect(textOf('spreadsheets/Tickets.csv')).toContain(`"'=HYPERLINK(`);
  const [email = ''] = textOf('data/Emails.jsonl').split('\n');
  expect(JSON.parse(email)).toMatchObject({ text: 'Grüße 👋'.repeat(9000) });
  const cells = textOf('spreadsheets/Emails.csv').split('\r\n')[1] ?? '';
  expect(cells.length).toBeLessThan(33_500);
  // `placed` puts the path in the ZIP where the row had the file's id.
  expect(textOf('data/Chat files.jsonl')).toContain(`"file":"files/${month}/menu.pdf"`);

  // Olga is an Owner of the same organization, but the export belongs to Ann's membership. So it
  // is not found, rather than forbidden.
  const asOther = { headers: { authorization: `Bearer ${other.token}` } };
  expect((await server.fetch(download, asOther)).status).toBe(404);
  expect((await exportsOf(other)).exports).toEqual([]);
});

test('one at a time, three a day, and each for a week', async () => {
  const ann = server.join(server.organization(), 'Ann', 'owner');
  expect((await ann.ask('POST', '/exports')).status).toBe(204);
  // The first is still queued or running, which is an obstacle whatever the day's count.
  expect((await ann.ask('POST', '/exports')).status).toBe(409);
  await expect.poll(async () => (await exportsOf(ann)).canStart, { timeout: 10_000 }).toBe(true);
  const { made } = await exported(ann);
  // removeExport leaves the row in place, so this one still counts: it is the second of three, and
  // the next is the third.
  await ann.ask('DELETE', `/exports/${made?.id}`);
  await exported(ann);
  expect(await exportsOf(ann)).toMatchObject({
    canStart: false,
    reason: expect.stringContaining('3 exports'),
  });
  // All three are now a day old and fall out of the count, though those that were kept are still
  // listed.
  passTime(DAY_MS);
  expect(await exportsOf(ann)).toMatchObject({ canStart: true, reason: null });
  // With the day before, this makes the 7 days after which an export expires.
  passTime(6 * DAY_MS);
  await expect.poll(async () => (await exportsOf(ann)).exports).toEqual([]);
  // The ZIPs are removed only after the write, so they may go a little later than the rows. The
  // folder is shared, so the exports of the test before must have expired too.
  await expect.poll(() => readdirSync(join(settings.data, 'exports'))).toEqual([]);
});

test('an export that a stop of the server cut off begins anew', async () => {
  const ann = server.join(server.organization(), 'Ann', 'owner');
  await ann.ask('POST', '/exports');
  // Ends the jobs and the making of exports, while the routes go on answering.
  stop();
  // An export ended with the reason STOP keeps its status, and is neither failed nor removed. By
  // that status makeExports finds it again after the start. It is then its second try, and three
  // are allowed.
  await expect.poll(async () => (await exportsOf(ann)).exports[0]?.status).toBe('running');
  start();
  await expect.poll(async () => (await exportsOf(ann)).exports[0]?.status, { timeout: 10_000 }).toBe('ready');
});

test('deleting an organization needs its name and a fresh sign-in, and puts everybody out', async () => {
  const organizationId = server.organization('Marlow  & Finch');
  const [ann, ben] = [
    server.join(organizationId, 'Ann', 'owner'),
    server.join(organizationId, 'Ben', 'admin'),
  ];
  const mailboxId = makeMailbox(organizationId);
  const ticketId = makeTicket(organizationId, { mailboxId });
  // A reply for tomorrow is still held when the organization is deleted, which the last
  // expectation needs.
  const reply = { text: 'Tomorrow', clientKey: randomUUID(), sendAt: fromNow(DAY_MS) };
  await ann.ask('POST', `/tickets/${ticketId}/messages`, {
    kind: 'reply',
    to: 'helen@mail.example',
    ...reply,
  });
  const send = (confirmName: string) =>
    ann.ask<{ error?: { code: string } }>('POST', '/company/delete', { confirmName });

  expect((await send('Marlow')).status).toBe(422);
  // The name is right this time, apart from case and spaces, so what is refused is the sign-in, by
  // now an hour old.
  passTime(HOUR_MS);
  expect((await send('marlow & finch ')).body.error?.code).toBe('reauth_required');
  // Takes the place of signing in again.
  write(() => run(sql`update sessions set recentAuthUntil = ${fromNow(DAY_MS)}`));
  const next = await ben.listen();
  // Case, outer spaces and the doubled space within the name do not matter.
  expect((await send(' marlow & FINCH')).status).toBe(204);

  // Reads one event after the other and never resolves: it can only end by the rejection that
  // comes when the stream is closed.
  const listen = (): Promise<never> => next().then(listen);
  await expect(listen()).rejects.toThrow('has ended');
  // Ben is still signed in, but has no organization any more in which he could read tickets.
  expect((await ben.ask('GET', '/tickets')).status).toBe(403);
  expect((await ann.ask<Me>('GET', '/me')).body).toMatchObject({ organization: null, organizations: [] });
  // The mailbox is only marked as removed or already gone; either way it is no longer in use.
  expect(get(sql`select 1 from mailboxes where id = ${mailboxId} and removedAt is null`)).toBeUndefined();
  expect(all(sql`select id from ticketHolds where organizationId = ${organizationId}`)).toEqual([]);
});

test('a month later nothing is left of it, and everybody else’s is', async () => {
  // Two organizations with the same content, so that erasing too much shows as well as erasing too
  // little.
  const made = await Promise.all(
    ['Gone', 'Stays'].map(async (name) => {
      const organizationId = server.organization(name);
      const ann = server.join(organizationId, `Ann of ${name}`, 'owner');
      const mailboxId = makeMailbox(organizationId, [ann]);
      for (let k = 0; k < 120; k += 1) makeTicket(organizationId, { mailboxId }, { text: `${name} ${k}` });
      const { id } = await addFile([Buffer.from(name)], {
        organizationId,
        name: 'a.txt',
        uploadedById: ann.membershipId,
      });
      await say(ann, makeConversation([ann], { name: 'tea' }), `Tea at ${name}`, { fileIds: [id] });
      return { organizationId, ann, file: pathOf(id) };
    }),
  );
  const [gone, stays] = made;
  if (!gone || !stays) throw new Error('Both are there.');
  // Looks through every table for rows that mention the id anywhere, without relying on
  // ownedTables. The table names come from the database itself and are put into the text, since a
  // name cannot be bound as a value.
  const rowsOf = (id: string) =>
    all<{ name: string }>(
      sql`select name from pragma_table_list where schema = 'main' and type = 'table' and name not like 'sqlite_%'`,
    ).flatMap(({ name }) =>
      all<object>({ text: `select * from "${name}"`, values: [] }).filter((row) =>
        JSON.stringify(row).includes(id),
      ),
    );
  const before = rowsOf(stays.organizationId).length;
  await gone.ann.ask('POST', '/company/delete', { confirmName: 'Gone' });
  passTime(29 * DAY_MS);
  // A day before it is due nothing may have gone: the 120 tickets alone are that many rows.
  expect(rowsOf(gone.organizationId).length).toBeGreaterThan(120);
  passTime(DAY_MS);
  // The erasing goes on in another process after the clock has moved, hence the long wait.
  await expect.poll(() => rowsOf(gone.organizationId), { timeout: 20_000 }).toHaveLength(1);
  // What is left of it is the job that looks whether it is done.
  expect(rowsOf(gone.organizationId)).toMatchObject([{ job: 'erase-organization' }]);
  expect(rowsOf(stays.organizationId)).toHaveLength(before);
  // The words are searched for on their own, as rows of an index need not mention the
  // organization's id. Each ticket of the erased one began with this word.
  expect(get(sql`select count(*) as n from messageWords('gone')`)).toEqual({ n: 0 });
  // The contents lie on the disk, outside the database, so they are looked at separately.
  await expect.poll(() => [gone, stays].map(({ file }) => existsSync(file))).toEqual([false, true]);
}, 30_000);
