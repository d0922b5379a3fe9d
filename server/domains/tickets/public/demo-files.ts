/** The files that come with the demo company: most are made from nothing but this code, the others were made once. */
import { readFile } from 'node:fs/promises';
import { PDFDocument, type PDFPage, rgb, StandardFonts } from '@cantoo/pdf-lib';
import sharp from 'sharp';
import { all, run, sql, update, write } from '#server/core/database.ts';
import { carryFiles } from '#server/domains/files/public/carriers.ts';
import { addFile } from '#server/domains/files/public/records.ts';
import { winterDeck } from '../demo/deck.ts';
import {
  type Painting,
  paintBoilerDisplay,
  paintRadiators,
  paintUnderTheCounter,
} from '../demo/paintings.ts';

/**
 * The keys have to equal the names in the attachments table, because that is how addDemoFiles
 * finds the maker. The values are functions, so nothing is drawn or read until a file is asked
 * for.
 */
const FILES: Readonly<Record<string, () => Promise<Uint8Array>>> = {
  'boiler-display.jpg': () => picture(1600, 1200, paintBoilerDisplay),
  'radiators.jpg': () => picture(1600, 900, paintRadiators),
  'under-the-counter.jpg': () => picture(1200, 1600, paintUnderTheCounter),
  'Upper floor.pdf': floorPlan,
  'Quote 118 bathroom.pdf': () =>
    sheet('Quote 118: bathroom', [
      ['Taking out the bath, with disposal', 420],
      ['Tiles, 14 m², white', 1190],
      ['Shower, standard tray', 980],
      ['Lower tray instead, with a new drain', 640],
      ['Basin and tap', 450],
      ['Towel radiator', 380],
    ]),
  'Maintenance plan.pdf': () =>
    sheet('A year with Marlow & Finch', [
      ['Spring: water softener and coffee machine', 90],
      ['Autumn: boiler, with the flue test', 110],
    ]),
  'Invoice 2207.pdf': () =>
    sheet('Invoice 2207', [
      ['Boiler service', 110],
      ['Joint behind the plinth', 45],
    ]),
  'Invoice 2198.pdf': () =>
    sheet('Invoice 2198', [
      ['Work, 3 hours', 174],
      ['Mixer tap', 96],
    ]),
  'Service sheet.pdf': () =>
    sheet('Service sheet: Voss & Partner', [['Boiler service, no faults left', 110]]),
  // Its name says nothing: it is found by the words on it.
  'IMG_2041.jpg': () => recorded('guarantee.jpg'),
  'Under the sink.mp4': () => recorded('under-the-sink.mp4'),
  'Voice note, the joint.m4a': () => recorded('joint.m4a'),
  'Voice note, tomorrow.m4a': () => recorded('tomorrow.m4a'),
  'Before we come.docx': () => recorded('before-we-come.docx'),
  'Before the first frost.odp': winterDeck,
  'Price list.pdf': () =>
    sheet('Prices from the first of the month', [
      ['Thermostat', 38],
      ['Copper pipe, 1 m', 9],
    ]),
};

/**
 * Resolved against this module, so the working directory of the process does not matter.
 */
const recorded = (name: string) => readFile(new URL(`../demo/recorded/${name}`, import.meta.url));

/**
 * Holds promises, not finished bytes: a second request that comes while the first is still at work
 * gets the same promise.
 */
const made = new Map<string, Promise<Uint8Array>>();

/** People pass them on: each is made once. */
export function makeDemoFile(name: string): Promise<Uint8Array> {
  const make = FILES[name];
  if (!make) throw new Error(`There is no demo file called ${name}.`);
  const content = made.get(name) ?? make();
  made.set(name, content);
  return content;
}

/** Fills the attachments that the demo tickets only name so far. */
export async function addDemoFiles(): Promise<void> {
  // Only rows without a file are taken, so a repeated run leaves alone what an earlier one has
  // filled.
  const attachments = all<{ messageId: string; ticketId: string; organizationId: string; name: string }>(
    sql`select messageId, ticketId, organizationId, name
        from attachments join ticketMessages on ticketMessages.id = messageId where fileId is null`,
  );
  await Promise.all(
    attachments.map(async ({ messageId, ticketId, organizationId, name }) => {
      // An attachment whose name has no maker stays without a file; makeDemoFile would throw for
      // it and fail the whole batch.
      if (!FILES[name]) return;
      const content = [await makeDemoFile(name)];
      // Stored ahead of the write, whose callback does not await anything and needs the id and
      // size.
      const { id, size } = await addFile(content, { organizationId, name, uploadedById: null });
      write(() => {
        // Where the e-mail shows the picture itself, its HTML names the file.
        const inline = run(
          sql`update ticketMessages set html = replace(html, ${`"${name}"`}, ${`"${id}"`})
              where id = ${messageId} and instr(html, ${`"${name}"`})`,
        );
        // The name is matched with its quotes, so it is replaced only as a whole quoted value.
        // What that update answers is kept as inline.
        update('attachments', { fileId: id, size, inline }, sql`messageId = ${messageId} and name = ${name}`);
        carryFiles([id], { area: 'tickets', placeId: ticketId, id: messageId });
      });
    }),
  );
}

function picture(width: number, height: number, paint: Painting): Promise<Uint8Array> {
  // Three bytes for each point, row by row: at a width of 1600, the point x = 2, y = 1 begins at
  // (1600 + 2) * 3 = 4806.
  const points = new Uint8Array(width * height * 3);
  for (let y = 0; y < height; y += 1) {
    // Both coordinates are divided by the height, so shapes keep their proportions: at 1600 by
    // 1200, y stays below 1 while x runs to about 1.33. A Uint8Array wraps larger numbers instead
    // of capping them, so colours have to stay within 0 to 255.
    for (let x = 0; x < width; x += 1) points.set(paint(x / height, y / height), (y * width + x) * 3);
  }
  return sharp(points, { raw: { width, height, channels: 3 } })
    .jpeg({ quality: 88 })
    .toBuffer();
}

const INK = rgb(0.13, 0.15, 0.2);
const LINE = rgb(0.75, 0.76, 0.8);
/**
 * Width and height in PDF points, counted from the lower left corner, so a larger y is higher up.
 */
const A4 = [595, 842] as const;

/** A page with a heading and what costs how much. */
async function sheet(title: string, lines: readonly (readonly [string, number])[]): Promise<Uint8Array> {
  // Renamed because write is already the database function here.
  const { pdf, page, write: text } = await newPage(title);
  let y = 650;
  // The sum goes through the same loop as a last row. The bathroom quote has six rows from 650
  // down in steps of 32, then "Together" at 458 with £4060.00. No second page is ever begun, so
  // the rows have to end above the footer at 60.
  for (const [words, amount] of [
    ...lines,
    ['Together', lines.reduce((sum, [, price]) => sum + price, 0)] as const,
  ]) {
    text(words, 60, y, 12);
    text(`£${amount.toFixed(2)}`, 460, y, 12);
    page.drawLine({ start: { x: 60, y: y - 10 }, end: { x: 535, y: y - 10 }, color: LINE });
    y -= 32;
  }
  text('Marlow & Finch, heating and plumbing', 60, 60, 9);
  return pdf.save();
}

async function floorPlan(): Promise<Uint8Array> {
  const { pdf, page, write: text } = await newPage('Upper floor, 1:50');
  // Name, left, bottom, width, height. Neighbours share their walls: the bedroom ends at 60 + 220
  // = 280, where bathroom and hall begin.
  const rooms = [
    ['Bedroom', 60, 420, 220, 240],
    ['Bathroom', 280, 520, 130, 140],
    ['Hall', 280, 420, 255, 100],
    ['Study', 410, 520, 125, 140],
  ] as const;
  for (const [name, x, y, width, height] of rooms) {
    page.drawRectangle({ x, y, width, height, borderColor: INK, borderWidth: 3 });
    text(name, x + 14, y + height - 26, 12);
    // Fifty points count as a metre, so the bedroom's 220 by 240 reads 4.4 × 4.8 m.
    text(`${(width / 50).toFixed(1)} × ${(height / 50).toFixed(1)} m`, x + 14, y + height - 42, 9);
  }
  return pdf.save();
}

type Write = (words: string, x: number, y: number, size: number) => void;

/**
 * Hands back the document unsaved: callers draw on the page first and then save. The heading sits
 * at 730, so their content starts below it.
 */
async function newPage(title: string): Promise<{ pdf: PDFDocument; page: PDFPage; write: Write }> {
  const pdf = await PDFDocument.create();
  const font = await pdf.embedFont(StandardFonts.Helvetica);
  const page = pdf.addPage([...A4]);
  const write: Write = (words, x, y, size) => page.drawText(words, { x, y, size, font, color: INK });
  write(title, 60, 730, 22);
  return { pdf, page, write };
}
