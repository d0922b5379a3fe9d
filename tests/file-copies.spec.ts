/** What the server makes of files with programs of others, and what strangers' files do not get out of that. */
import { execFileSync } from 'node:child_process';
import { createServer } from 'node:http';
import { join } from 'node:path';
import { getDocument, VerbosityLevel } from 'pdfjs-dist/legacy/build/pdf.mjs';
import sharp from 'sharp';
import type { FileInfo, PdfCopy, PlayInfo } from '#shared/records/files.ts';
import { listenAnywhere } from './support/ports.ts';
import { needProgram } from './support/programs.ts';
import { type Colleague, expect, test } from './support/test.ts';
import { workbook } from './support/workbook.ts';

// These programs take their time to start, the more so on a busy machine.
const PATIENCE = { timeout: 200_000 };
// One test gets more time than the 200 seconds of one poll, so a conversion that never ends fails
// at its poll, which reports the last state it saw.
test.describe.configure({ timeout: 240_000 });

/**
 * Sends the bytes as the raw body and the name in a header. The status is not checked here, so a
 * refused upload shows up later.
 */
async function upload({ api }: Colleague, name: string, data: string | Uint8Array): Promise<FileInfo> {
  const headers = { 'x-file-name': name };
  return (await api.post('/api/v1/files', { data: Buffer.from(data), headers })).json();
}

/** A short film in any format. */
const film = (how: string) =>
  execFileSync('ffmpeg', `-v error -f lavfi -i testsrc=size=64x48:rate=10 -t 1 ${how} pipe:1`.split(' '));
/**
 * ffmpeg's MP4 writer normally goes back to fill in its index, which a pipe does not allow; a
 * fragmented film with an empty index up front can be written straight through. The flags must
 * stay last, because one film below appends +delay_moov to them.
 */
const STREAMED = '-f mp4 -movflags frag_keyframe+empty_moov';

const playOf = async ({ api }: Colleague, { id }: FileInfo): Promise<PlayInfo> =>
  (await api.get(`/api/v1/files/${id}/play`)).json();

test('films that browsers cannot play get a copy that they can', async ({ team }) => {
  needProgram('ffmpeg');
  const ann = await team.join('Ann');
  // The first three bring WebM, H.265 pictures and AC-3 sound. The test pattern is RGB, so yuv420p
  // is asked for where the pictures themselves are to be playable.
  const [tape, phone, dolby, plain] = [
    await upload(ann, 'tape.webm', film('-f webm')),
    await upload(ann, 'phone.mov', film(`-c:v libx265 -x265-params log-level=none ${STREAMED}`)),
    await upload(
      ann,
      'dolby.mp4',
      film(`-f lavfi -i sine -shortest -pix_fmt yuv420p -c:a ac3 ${STREAMED}+delay_moov`),
    ),
    await upload(ann, 'film.mp4', film(`-pix_fmt yuv420p ${STREAMED}`)),
  ];
  // These values come from the answers to the uploads, so a conversion that ends meanwhile cannot
  // change them. playable can already say video while the copy is still pending.
  expect([tape, phone, dolby, plain].map(({ playable, play }) => [playable, play?.status])).toEqual([
    [undefined, 'pending'],
    ['video', 'pending'],
    ['video', 'pending'],
    ['video', 'ready'],
  ]);
  for (const file of [tape, phone, dolby]) {
    await expect
      .poll(() => playOf(ann, file), PATIENCE)
      .toMatchObject({ play: { status: 'ready', converted: true } });
    const copy = await ann.api.get(`/api/v1/files/${file.id}?view=1&c=1`);
    expect(copy.headers()['content-type']).toBe('video/mp4');
    // avc1 marks H.264 pictures inside an MP4. The content type would be the same for H.265, so
    // the bytes are searched.
    expect((await copy.body()).includes('avc1')).toBe(true);
    expect((await ann.api.get(`/api/v1/files/${file.id}?poster=1`)).status()).toBe(200);
  }
  expect(await playOf(ann, plain)).toMatchObject({ play: { converted: false } });
});

test('the still picture of a phone’s HDR film is as bright as the film', async ({ team }) => {
  needProgram('ffmpeg');
  const ann = await team.join('Ann');
  // A white wall: these films keep the quarter above it for what shines.
  const wall = ['-f', 'lavfi', '-i', 'color=c=0xBFBFBF:s=64x48:r=10,format=yuv420p10le', '-t', '1'];
  const colours = 'colorprim=bt2020:transfer=arib-std-b67:colormatrix=bt2020nc:log-level=none';
  const coding = ['-c:v', 'libx265', '-x265-params', colours, ...STREAMED.split(' ')];
  const file = await upload(
    ann,
    'wall.mov',
    execFileSync('ffmpeg', ['-v', 'error', ...wall, ...coding, 'pipe:1']),
  );
  await expect.poll(() => playOf(ann, file), PATIENCE).toMatchObject({ play: { poster: true } });
  const poster = await (await ann.api.get(`/api/v1/files/${file.id}?poster=1`)).body();
  const [red] = (await sharp(poster).stats()).channels;
  // The wall's 0xBF is 191 of 255. Values taken over without converting the brightness would stay
  // about there, so a mean above 205 needs a real conversion. The wall is grey, which lets red
  // stand for all three channels.
  expect(red?.mean).toBeGreaterThan(205);
});

test('a list that calls itself a film does not get at other files', async ({ team, server }) => {
  needProgram('ffmpeg');
  const ann = await team.join('Ann');
  const secret = await upload(ann, 'secret.mp4', film(STREAMED));
  // The list points to a real film where the server stores it, under its id. ffmpeg would have
  // something to play if it followed the list, so the refusal cannot come from a missing target.
  const list = `ffconcat version 1.0\nfile '${join(server.data, 'files', secret.id)}'\n`;
  const fake = await upload(ann, 'film.wmv', list);
  expect(await playOf(ann, fake)).toEqual({ available: false });
  expect((await ann.api.get(`/api/v1/files/${fake.id}?view=1&c=1`)).status()).toBe(404);
});

/** The PDF that the server makes of a document. */
async function pagesOf({ api }: Colleague, { id: fileId }: FileInfo): Promise<Buffer> {
  // The same request starts the work and reports on it, so it is repeated until it says ready. The
  // PDF is fetched after that; before, its address answers 404.
  const prepare = async () => {
    const answer = await api.post('/api/v1/presentations/prepare', { data: { fileId } });
    return ((await answer.json()) as PdfCopy).status;
  };
  await expect.poll(prepare, PATIENCE).toBe('ready');
  return (await api.get(`/api/v1/presentations/file/${fileId}`)).body();
}

async function textOfPages(pdf: Buffer): Promise<string[][]> {
  // pdf.js wants a plain Uint8Array and refuses a Node Buffer, hence the copy.
  const document = await getDocument({ data: new Uint8Array(pdf), verbosity: VerbosityLevel.ERRORS }).promise;
  const pages: string[][] = [];
  for (let number = 1; number <= document.numPages; number += 1) {
    const { items } = await (await document.getPage(number)).getTextContent();
    pages.push(items.flatMap((item) => ('str' in item && item.str.trim() ? item.str : [])));
  }
  return pages;
}

test('tables are shown as they were written, with all columns beside each other', async ({ team }) => {
  needProgram('soffice');
  const ann = await team.join('Ann');
  // As older programs of Windows write it.
  const customers = 'Name;PLZ;Telefon;Betrag\r\nMüller;01067;+49 351 12;1.234,50\r\n';
  // In Latin-1 the ü is the single byte FC, which is not valid UTF-8 here, so the server has to
  // find out the encoding.
  const text = await upload(ann, 'customers.csv', Buffer.from(customers, 'latin1'));
  const cells = ['Name', 'PLZ', 'Telefon', 'Betrag', 'Müller', '01067', '+49 351 12', '1.234,50'];
  // One inner list means one page. The leading zero of 01067 and the comma in 1.234,50 show that
  // cells keep their spelling and are not turned into numbers.
  expect(await textOfPages(await pagesOf(ann, text))).toEqual([cells]);

  const row = (n: number) => [`Order ${n}`, ...Array.from({ length: 20 }, () => 'tea'), `Status ${n}`];
  const orders = await upload(
    ann,
    'orders.xlsx',
    workbook(
      'Orders',
      Array.from({ length: 300 }, (_, n) => row(n)),
    ),
  );
  const pages = await textOfPages(await pagesOf(ann, orders));
  expect(pages.length).toBeGreaterThan(1);
  for (const page of pages) {
    // If the 22 columns were spread over several pages, some page would begin or end with tea. An
    // empty page gives two empty strings and fails as well.
    const [first = '', last = ''] = [page[0], page.at(-1)];
    expect([first, last]).toEqual([expect.stringMatching(/^Order/), expect.stringMatching(/^Status/)]);
  }
});

test('a document becomes pages, without what it names on the computer and in its network', async ({
  team,
}, testInfo) => {
  needProgram('soffice');
  const ann = await team.join('Ann');
  const asked: string[] = [];
  const network = createServer((request, answer) => {
    asked.push(request.url ?? '');
    answer.end();
  });
  const port = await listenAnywhere(network);
  const secret = testInfo.outputPath('secret.png');
  await sharp({ create: { width: 50, height: 50, channels: 3, background: 'red' } }).toFile(secret);
  const pictures = `<img src="file://${secret}"><img src="http://127.0.0.1:${port}/here">`;
  const letter = await upload(ann, 'letter.doc', `<html><body><p>Dear Ann</p>${pictures}</body></html>`);
  expect((await ann.api.get(`/api/v1/presentations/file/${letter.id}`)).status()).toBe(404);
  const pdf = (await pagesOf(ann, letter)).toString('latin1');
  expect(pdf).toMatch(/^%PDF/);
  // By now the conversion is over, so an empty list means that the picture's address was not
  // requested.
  expect([pdf.includes('/Subtype/Image'), asked]).toEqual([false, []]);
  network.close();
});
