/** Turns the bytes of a report into its tables. It brings the reader of workbooks along, so it runs in a worker. */
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate';
import readXlsxFile, { type SheetData } from 'read-excel-file/universal';
import {
  normaliseSheetCell,
  type ReportSheet,
  writesThousandsWithDots,
} from '#shared/boards/reading/report-table.ts';
import { decodeText, parseCsv, sniffDelimiter } from '#shared/texts/text-table.ts';
import { kindFromName } from '#shared/vocabulary/files.ts';

/** Of each sheet. Cards show the first lines only, and the reader of workbooks takes its time. */
export const MOST_ROWS = 5000;

export async function readReport(name: string, bytes: Uint8Array): Promise<ReportSheet[]> {
  const isText = ['csv', 'txt'].includes(kindFromName(name)) || /\.tsv$/i.test(name);
  return isText ? [readText(bytes)] : readWorkbook(bytes);
}

function readText(bytes: Uint8Array): ReportSheet {
  const text = decodeText(bytes);
  const delimiter = sniffDelimiter(text);
  const grid = parseCsv(text, delimiter);
  // Programs part columns with semicolons where the comma stands in numbers.
  const dotsGroup = delimiter === ';' || writesThousandsWithDots(grid);
  return { name: '', grid: grid.slice(0, MOST_ROWS), more: Math.max(0, grid.length - MOST_ROWS), dotsGroup };
}

async function readWorkbook(bytes: Uint8Array): Promise<ReportSheet[]> {
  // To unpack larger parts the reader would start workers from a text, which pages must not do. So it gets none to unpack.
  const parts = unzipSync(bytes, { filter: ({ name }) => /\.xml(\.rels)?$/.test(name) });
  for (const [path, part] of Object.entries(parts)) {
    if (path.startsWith('xl/worksheets/')) parts[path] = withoutTail(part);
  }
  const sheets = await readXlsxFile(zipSync(parts, { level: 0 }), { trim: false });
  return sheets.flatMap(({ sheet, data }: { sheet: string; data?: SheetData }) => {
    // A chart that has a sheet of its own.
    if (!data) return [];
    const tail = String(data.at(-1)?.[0] ?? '');
    const isCut = tail.startsWith(TAIL);
    const grid = (isCut ? data.slice(0, -1) : data).map((row) => row.map(normaliseSheetCell));
    const more = isCut ? Number(tail.slice(TAIL.length)) : 0;
    return { name: sheet, grid, more, dotsGroup: writesThousandsWithDots(grid) };
  });
}

const ROW_END = '</row>';
/** Begins the one cell that stands for all rows which were cut off. No program writes it. */
const TAIL = '\u{e000}rows:';

function withoutTail(part: Uint8Array<ArrayBuffer>): Uint8Array<ArrayBuffer> {
  const sheet = strFromU8(part);
  let end = 0;
  for (let row = 0; row < MOST_ROWS; row += 1) {
    const at = sheet.indexOf(ROW_END, end);
    if (at < 0) return strToU8(withPlaces(sheet).text);
    end = at + ROW_END.length;
  }
  const more = sheet.slice(end).split(ROW_END).length - 1;
  if (more === 0) return strToU8(withPlaces(sheet).text);
  const { text, lastRow } = withPlaces(sheet.slice(0, end));
  const next = lastRow + 1;
  const tail = `<row r="${next}"><c r="A${next}" t="inlineStr"><is><t>${TAIL}${more}</t></is></c></row>`;
  return strToU8(`${text}${tail}</sheetData></worksheet>`);
}

/** Some programs do not say where a row or a cell stands: after the one before it. The reader of workbooks has to know. */
function withPlaces(sheet: string): { text: string; lastRow: number } {
  let [row, column] = [0, 0];
  const text = sheet.replace(/<((?:\w+:)?(row|c))(?=[\s/>])[^>]*>/g, (tag, whole: string, name: string) => {
    const [, letters = '', number] = /\sr=["']([A-Z]*)(\d+)["']/.exec(tag) ?? [];
    if (name === 'row') {
      row = number ? Number(number) : row + 1;
      column = 0;
      return tag;
    }
    if (number) {
      [row, column] = [Number(number), numberOf(letters)];
      return tag;
    }
    column += 1;
    return `<${whole} r="${lettersOf(column)}${row}"${tag.slice(whole.length + 1)}`;
  });
  return { text, lastRow: row };
}

/** Columns are counted A to Z, then AA. */
const numberOf = (letters: string): number =>
  Array.from(letters).reduce((sum, letter) => sum * 26 + parseInt(letter, 36) - 9, 0);
const lettersOf = (column: number): string =>
  column === 0
    ? ''
    : lettersOf(Math.floor((column - 1) / 26)) + (((column - 1) % 26) + 10).toString(36).toUpperCase();
