/*
 * Checks file search from end to end: files go in as mail attachments or chat messages, and
 * queries then run as a given person. Names can be searched at once, but contents only after the
 * queued readings have run, so tests call `readAll` between adding files and looking for their
 * text. Time is a clock that the tests move themselves. The cases cover matching and filters,
 * waiting for the night, who may find what, and a file that was sent more than once.
 */
import { spawnSync } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { setTimeout } from 'node:timers/promises';
import { PDFDocument, StandardFonts } from '@cantoo/pdf-lib';
import { afterEach, expect, test } from 'vitest';
import { memberOf } from '#server/core/accounts.ts';
import { nowInMs } from '#server/core/clock.ts';
import { get, sql, update, write } from '#server/core/database.ts';
import { todayIn } from '#server/core/days.ts';
import { hasProgram } from '#server/core/files/programs.ts';
import { settings } from '#server/core/settings.ts';
import { openTestServer, passTime } from '#server/core/testing.ts';
import { makeConversation, say } from '#server/domains/chat/public/testing.ts';
import { dropCarriers } from '#server/domains/files/public/carriers.ts';
import { makingSettled, startMaking } from '#server/domains/files/public/copies.ts';
import { addFile } from '#server/domains/files/public/records.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { letIntoTicket } from '#server/domains/tickets/public/guests.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import { HOUR_MS } from '#shared/vocabulary/durations.ts';
import { type FileSearch, findFiles } from './searching/find.ts';
import { mailFile, photoWith } from './testing.ts';

const server = openTestServer();
/**
 * `error` is set only when the program could not be started; a bad exit code would still count as
 * present.
 */
const hasReader = spawnSync('tesseract', ['--version']).error === undefined;
// Runs even after a failed test, so an address set by one test does not change when pictures are
// read in the next.
afterEach(() => {
  settings.url = '';
});

type Person = ReturnType<typeof server.join>;

/**
 * `more` is spread last, so it overrides both the empty filters and the limit of 5.
 */
function search(person: Person, words: string, more: Partial<FileSearch> = {}, zone = 'UTC') {
  const member = memberOf({ ...person, sessionId: '', authenticator: false });
  if (!member) throw new Error('They are not on the team.');
  const any = { from: null, to: null, place: null, sort: null, way: null, clientId: null };
  return findFiles(member, { ...any, words, limit: 5, ...more }, zone);
}
const names = (...given: Parameters<typeof search>) => search(...given).hits.map(({ name }) => name);

/** Lets everything be read whose time has come. */
async function readAll(): Promise<void> {
  const stop = startMaking();
  // By then it knows which programs there are.
  await Promise.all([hasProgram('tesseract'), setTimeout(50)]);
  // The longest chain of readings has three links: "words" asks for "document words", which may
  // ask for "picture words". A scanned PDF needs two of them.
  for (let step = 0; step < 3; step += 1) {
    passTime(1);
    // One reading may ask for another.
    await makingSettled();
  }
  // From here on nothing is read in the background, so files added later stay unread until the
  // next call.
  stop();
}

/**
 * PDF heights count from the bottom, so lines go down the page: the first at 700, the second at
 * 670. The gap keeps them separate lines when read, and a hit can show just one.
 */
async function pdfWith(lines: readonly string[]): Promise<Uint8Array> {
  const pdf = await PDFDocument.create();
  const font = await pdf.embedFont(StandardFonts.Helvetica);
  const page = pdf.addPage();
  for (const [place, line] of lines.entries()) page.drawText(line, { x: 50, y: 700 - place * 30, font });
  return pdf.save();
}

/**
 * The words exist only as the value of a form field, not in the page's own text, so they are found
 * only if annotations are read too.
 */
async function formWith(typed: string): Promise<Uint8Array> {
  const pdf = await PDFDocument.create();
  const field = pdf.getForm().createTextField('name');
  field.setText(typed);
  field.addToPage(pdf.addPage());
  return pdf.save();
}

/**
 * The page holds a picture and no letters, which puts it below the limit of 20 and sends it on to
 * picture reading.
 */
async function scanWith(lines: readonly string[]): Promise<Uint8Array> {
  const pdf = await PDFDocument.create();
  const picture = await pdf.embedJpg(photoWith(lines));
  pdf.addPage([800, 600]).drawImage(picture, { x: 0, y: 0, width: 800, height: 600 });
  return pdf.save();
}

test('files are found by their names and by what stands in them', async () => {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann');
  const ticketId = makeTicket(organizationId);
  await mailFile(ticketId, 'Price list.pdf', await pdfWith(['Thermostat 38', 'Guarantee: two years']));
  await mailFile(ticketId, 'Heizkesselgarantie.txt', 'Fünf Jahre auf den Kessel');
  await mailFile(ticketId, '保修卡.txt', '这台锅炉保修五年');
  await mailFile(ticketId, 'film.mp4', 'no film');
  await mailFile(ticketId, 'Order.pdf', await formWith('Marmalade, three jars'));
  // Nothing has been read yet: this matches the name, and inside a compound word, where words in a
  // text match only from their beginning.
  expect(names(ann, 'garantie')).toEqual(['Heizkesselgarantie.txt']);
  // The film counts as unread too, until its turn in the queue has shown that there is nothing to
  // read.
  expect(search(ann, 'guarantee')).toEqual({ hits: [], more: false, unread: 5 });
  await readAll();
  // One word stands only in the name and the other only in the text, hence `both`. The line shown
  // is the one with the hit, not the first one.
  expect(search(ann, 'GUARANTEE price')).toMatchObject({
    hits: [
      {
        name: 'Price list.pdf',
        sort: 'pdf',
        place: 'email',
        way: 'received',
        who: 'Helen Ashworth',
        ticketId,
        matched: 'both',
        fromPicture: false,
        line: 'Guarantee: two years',
      },
    ],
    unread: 0,
  });
  expect(names(ann, 'marmalade')).toEqual(['Order.pdf']);
  expect(names(ann, 'funf kessel')).toEqual(['Heizkesselgarantie.txt']);
  // Text without spaces is indexed as neighbouring pairs, here 这台, 台锅, 锅炉 and so on. The same two
  // letters in reverse order form no such pair.
  expect(names(ann, '锅炉')).toEqual(['保修卡.txt']);
  expect(names(ann, '炉锅')).toEqual([]);
  expect(names(ann, 'guarantee', { sort: 'text' })).toEqual([]);
  expect(names(ann, 'guarantee', { way: 'sent' })).toEqual([]);
  expect(names(ann, 'guarantee', { from: '2020-01-01', to: '2020-12-31' })).toEqual([]);
  // In one of them it is never the same day as where the organization is.
  for (const zone of ['Pacific/Kiritimati', 'Pacific/Pago_Pago']) {
    // These zones are 25 hours apart, so `today` differs between them and must be taken in the
    // searcher's zone. A range of one day must include that day.
    const today = todayIn(zone);
    for (const from of [today, '2020-01-01', null]) {
      expect(names(ann, 'guarantee', { from, to: today }, zone)).toEqual(['Price list.pdf']);
    }
  }
  // Many words begin like it.
  expect(names(ann, 'guaranteed')).toEqual([]);
});

test.skipIf(!hasReader)(
  'words in photos and scans are found once a night has passed',
  async () => {
    const organizationId = server.organization();
    const ann = server.join(organizationId, 'Ann');
    const ticketId = makeTicket(organizationId);
    // It is noon there.
    const hour = 12 - new Date(nowInMs()).getUTCHours();
    // Signs in Etc zones are reversed: at 9:00 UTC `hour` is 3, and Etc/GMT-3 is three hours
    // ahead, so noon. At 15:00 it is -3, which gives Etc/GMT+3.
    const timezone = `Etc/GMT${hour > 0 ? '-' : '+'}${Math.abs(hour)}`;
    write(() => update('organizations', { timezone }, sql`true`));
    // On a loopback address it counts as night at any hour, and the pictures would be read at
    // once.
    settings.url = 'https://varno.example';
    await mailFile(ticketId, 'IMG_2041.jpg', photoWith(['Boiler guarantee', 'Mill Lane, five years']));
    await mailFile(ticketId, 'scan.pdf', await scanWith(['Quote for the radiators']));
    await readAll();
    expect(search(ann, 'guarantee')).toEqual({ hits: [], more: false, unread: 2 });
    // From noon this leads to between 23:00 and midnight, inside the night of 21:00 to 06:00. It
    // is less than a day, so the rule for files that waited too long plays no part.
    passTime(11 * HOUR_MS);
    await readAll();
    expect(search(ann, 'boiler guarantee')).toMatchObject({
      hits: [{ name: 'IMG_2041.jpg', fromPicture: true, matched: 'inside', line: 'Boiler guarantee' }],
      unread: 0,
    });
    expect(names(ann, 'radiators')).toEqual(['scan.pdf']);
    // A busy computer does this last of all.
  },
  60_000,
);

test('nobody finds a file that they may not open', async () => {
  const organizationId = server.organization();
  const [ann, ben] = [server.join(organizationId, 'Ann'), server.join(organizationId, 'Ben')];
  const gus = server.join(organizationId, 'Gus', 'guest');
  const stranger = server.join(server.organization(), 'Zoe');
  const hidden = makeMailbox(organizationId, [ann], { access: 'chosen' });
  const [open, closed] = [makeTicket(organizationId), makeTicket(organizationId, { mailboxId: hidden })];
  await mailFile(open, 'plan of everybody.txt', 'x');
  const letInTo = await mailFile(closed, 'plan of some.txt', 'x');
  const chats = {
    private: makeConversation([ann], { name: 'private', private: true }),
    team: makeConversation([ann], { name: 'team' }),
    visited: makeConversation([ann, gus], { name: 'visited', private: true }),
    discussion: makeConversation([ann], { kind: 'ticket', ticketId: closed }),
  };
  for (const [name, id] of Object.entries(chats)) {
    const file = { organizationId, name: `plan of ${name}.txt`, uploadedById: ann.membershipId };
    const { id: fileId } = await addFile([Buffer.from(name)], file);
    await say(ann, id, '', { fileIds: [fileId] });
  }
  // Six files match, more than the usual limit of 5. Sorting makes the order of hits irrelevant.
  const found = (who: Person) =>
    names(who, 'plan', { limit: 10 })
      .map((name) => name.replace(/^plan of (.*)\.txt$/, '$1'))
      .toSorted();
  expect(found(ann)).toEqual(['discussion', 'everybody', 'private', 'some', 'team', 'visited']);
  expect(found(ben)).toEqual(['everybody', 'team']);
  // A guest finds only what went to a conversation they are in, not even files of the open ticket
  // or the team's chat.
  expect(found(gus)).toEqual(['visited']);
  expect(found(stranger)).toEqual([]);

  const host = memberOf({ ...ann, sessionId: '', authenticator: false });
  if (host) write(() => letIntoTicket(host, closed, ben.membershipId));
  // Being let into the ticket opens both its mail and its discussion, but not the private chats.
  expect(found(ben)).toEqual(['discussion', 'everybody', 'some', 'team']);
  const carrier = get<{ carrierId: string }>(
    sql`select carrierId from fileCarriers where fileId = ${letInTo}`,
  );
  // Without the message that carried it, the file leaves the results and its row leaves the index,
  // while the discussion's file stays.
  write(() => dropCarriers([carrier?.carrierId ?? '']));
  expect(found(ben)).toEqual(['discussion', 'everybody', 'team']);
  expect(get(sql`select 1 from foundFiles where fileId = ${letInTo}`)).toBeUndefined();
});

test('a file that was sent several times is found once, and where its reader may open it', async () => {
  const organizationId = server.organization();
  const [ann, ben] = [server.join(organizationId, 'Ann'), server.join(organizationId, 'Ben')];
  const ticketId = makeTicket(organizationId, {
    mailboxId: makeMailbox(organizationId, [ann], { access: 'chosen' }),
  });
  const fileId = await mailFile(ticketId, 'roof plan.txt', 'x');
  await say(ann, makeConversation([ann], { name: 'roofs' }), '', {
    fileIds: [fileId],
    clientKey: randomUUID(),
  });
  expect(search(ann, 'roof').hits).toMatchObject([{ fileId }]);
  // Ben cannot open the ticket, so his hit must describe the chat message, with its sender and
  // place, and reveal nothing of the mail.
  expect(search(ben, 'roof').hits).toMatchObject([{ fileId, place: 'chat', where: '#roofs', who: 'Ann' }]);
});
