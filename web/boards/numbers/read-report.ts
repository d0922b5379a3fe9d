/** Turns the bytes of a report into its tables. It brings the reader of workbooks along, so it runs in a worker. */
import { unzipSync, zipSync } from 'fflate';
import readXlsxFile from 'read-excel-file/universal';
import {
  normaliseSheetCell,
  type ReportSheet,
  writesThousandsWithDots,
} from '#shared/boards/reading/report-table.ts';
import { decodeText, parseCsv, sniffDelimiter } from '#shared/boards/reading/text-file.ts';
import { kindFromName } from '#shared/vocabulary/files.ts';

export async function readReport(name: string, bytes: Uint8Array): Promise<ReportSheet[]> {
  const isText = ['csv', 'txt'].includes(kindFromName(name)) || /\.tsv$/i.test(name);
  return isText ? [readText(bytes)] : readWorkbook(bytes);
}

function readText(bytes: Uint8Array): ReportSheet {
  const text = decodeText(bytes);
  const delimiter = sniffDelimiter(text);
  const grid = parseCsv(text, delimiter);
  // Programs part columns with semicolons where the comma stands in numbers.
  return { name: '', grid, dotsGroup: delimiter === ';' || writesThousandsWithDots(grid) };
}

async function readWorkbook(bytes: Uint8Array): Promise<ReportSheet[]> {
  // To unpack larger parts the reader would start workers from a text, which pages must not do. So it gets none to unpack.
  const parts = unzipSync(bytes, { filter: ({ name }) => /\.xml(\.rels)?$/.test(name) });
  const sheets = await readXlsxFile(zipSync(parts, { level: 0 }), { trim: false });
  return sheets.map(({ sheet, data }) => {
    const grid = data.map((row) => row.map(normaliseSheetCell));
    return { name: sheet, grid, dotsGroup: writesThousandsWithDots(grid) };
  });
}
