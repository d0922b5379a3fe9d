/** Files that went with messages, for tests. */
import { fileURLToPath } from 'node:url';
import { createCanvas, GlobalFonts } from '@napi-rs/canvas';
import { get, sql, update, write } from '#server/core/database.ts';
import { carryFiles } from '#server/domains/files/public/carriers.ts';
import { addFile } from '#server/domains/files/public/records.ts';
import { addTestMessage } from '#server/domains/tickets/public/testing.ts';
import { keptText } from './reading/kept-text.ts';

/** The ticket's customer has sent it. Answers its id. */
export async function mailFile(
  ticketId: string,
  name: string,
  content: Uint8Array | string = 'x',
): Promise<string> {
  // The organization and the sender are taken from the ticket, so file, message and ticket agree
  // with each other.
  const ticket = get<{ organizationId: string; customerName: string; customerEmail: string }>(
    sql`select organizationId, customerName, customerEmail from tickets where id = ${ticketId}`,
  );
  if (!ticket) throw new Error('There is no such ticket.');
  // No member uploaded it: it came from outside.
  const file = { organizationId: ticket.organizationId, name, uploadedById: null };
  const { id } = await addFile([Buffer.from(content)], file);
  const message = addTestMessage(ticketId, {
    from: { name: ticket.customerName, email: ticket.customerEmail },
  });
  // The message has to exist first, as the file is tied to its id. The area 'tickets' is one of
  // the two that make a carried file searchable.
  write(() => carryFiles([id], { area: 'tickets', placeId: ticketId, id: message }));
  return id;
}

/** As if somebody had read it already. */
export function readAs(fileId: string, read: { text?: string; pictureText?: string }): void {
  // A part that is not given is stored as empty text and replaces what was there.
  const { text, words } = keptText(read.text ?? '');
  const seen = keptText(read.pictureText ?? '');
  write(() => {
    const kept = { text, words, pictureText: seen.text, pictureWords: seen.words };
    update('foundFiles', kept, sql`fileId = ${fileId}`);
    // Goes by the file alone, so each copy asked for this file becomes ready, whatever its kind.
    update('fileCopies', { state: 'ready' }, sql`fileId = ${fileId}`);
  });
}

/** A JPEG of a sheet of paper, with one line under the other. */
export function photoWith(lines: readonly string[]): Uint8Array {
  // The font has to be registered under this name before the canvas draws with it.
  GlobalFonts.registerFromPath(
    fileURLToPath(import.meta.resolve('pdfjs-dist/standard_fonts/LiberationSans-Regular.ttf')),
    'Printed',
  );
  const canvas = createCanvas(1600, 1200);
  const paper = canvas.getContext('2d');
  paper.fillStyle = '#f4efe4';
  paper.fillRect(0, 0, 1600, 1200);
  paper.fillStyle = '#222';
  paper.font = '56px Printed';
  // Baselines are 110 apart from 200 on: the third line stands at 420, the tenth at 1190, and an
  // eleventh at 1300 would fall off the sheet of 1200.
  for (const [place, line] of lines.entries()) paper.fillText(line, 140, 200 + place * 110);
  return canvas.toBuffer('image/jpeg');
}
