/** Lays a stranger's table out for printing, in a process of its own: it may be as large as the sender likes. */
import { closeSync, fstatSync, openSync, readFileSync, readSync, writeFileSync } from 'node:fs';
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate';
import { answerTask } from '#server/core/files/own-process.ts';
import { decodeText, parseCsv } from '#shared/texts/text-table.ts';
import type { SheetTask } from './sheet-task.ts';

/** Nobody reads further in pages. */
const MOST_ROWS = 5000;
/**
 * This limits text tables only, as a workbook is read whole. A file of exactly this size still
 * counts as complete.
 */
const MOST_BYTES = 8 * 1024 * 1024;

/** All columns beside each other on one page, and as many pages as the rows need. */
const FITTED = 'style:scale-to-X="1"';

/**
 * Unpacks the whole workbook in memory, changes the page layouts in styles.xml and packs every
 * other part again as it was.
 */
function fitWorkbook({ path, to }: SheetTask): void {
  const parts = unzipSync(readFileSync(path));
  const styles = strFromU8(parts['styles.xml'] ?? new Uint8Array());
  // The lookahead stops the match before the closing "/>" or ">", so the new attribute lands
  // inside the tag. Older scale-to attributes go first: one that stood twice on an element would
  // make the XML malformed.
  const fitted = styles.replace(
    /<style:page-layout-properties\b[^>]*?(?=\/?>)/g,
    (layout) => `${layout.replaceAll(/ style:scale-to[\w-]*="[^"]*"/g, '')} ${FITTED}`,
  );
  // Level 0 stores the parts uncompressed, which OpenDocument asks for its mimetype entry.
  writeFileSync(to, zipSync({ ...parts, 'styles.xml': strToU8(fitted) }, { level: 0 }));
}

type Row = readonly (string | null)[];

function layOutText({ path, to, more }: SheetTask): void {
  const { bytes, isCut } = beginningOf(path);
  const rows: Row[] = parseCsv(decodeText(bytes, isCut));
  // The last one may be half.
  if (isCut) rows.pop();
  const shown = rows.slice(0, MOST_ROWS);
  // The note follows an empty row when either limit cut something: 5000 rows of a whole file stand
  // alone, while 5001 become 5000, a gap and the note.
  writeFileSync(to, sheetOf(isCut || rows.length > MOST_ROWS ? [...shown, [], [more]] : shown));
}

/**
 * Reads at most MOST_BYTES, whatever the file's size; subarray trims the buffer to what was really
 * read.
 */
function beginningOf(path: string): { bytes: Uint8Array; isCut: boolean } {
  const file = openSync(path, 'r');
  try {
    const bytes = new Uint8Array(MOST_BYTES);
    return { bytes: bytes.subarray(0, readSync(file, bytes)), isCut: fstatSync(file).size > MOST_BYTES };
  } finally {
    closeSync(file);
  }
}

const MARGIN_CM = 1;
const A4_CM = 21;
const LETTER_CM = 0.2;
/** Longer texts take several lines. */
const WIDEST_CM = 9;

/** Each value is a text: a postcode keeps its zero, and a telephone number its plus. */
function sheetOf(rows: readonly Row[]): string {
  // Rows may differ in length; a column is as wide as its widest cell asks. Ten characters give
  // (10 + 2) * 0.2 = 2.4 cm, an empty column stays at 1 cm, and from 43 characters on it is 9 cm.
  const widths: number[] = [];
  for (const row of rows) {
    row.forEach((cell, column) => {
      const width = Math.min(WIDEST_CM, ((cell?.length ?? 0) + 2) * LETTER_CM);
      widths[column] = Math.max(widths[column] ?? 1, width);
    });
  }
  // The page grows with its columns: three of 9 cm need 27 + 2 + 0.1 = 29.1 cm, and the height
  // becomes 41.15 cm. Narrow tables get 21 by 29.70 cm, which is A4.
  const width = Math.max(A4_CM, widths.reduce((sum, one) => sum + one, 0) + 2 * MARGIN_CM + 0.1);
  const columns = widths.map((width, column) => ({
    style: `<style:style style:name="c${column}" style:family="table-column"><style:table-column-properties style:column-width="${width.toFixed(2)}cm"/></style:style>`,
    use: `<table:table-column table:style-name="c${column}" table:default-cell-style-name="cell"/>`,
  }));
  const lines = rows.map(
    (row) => `<table:table-row table:style-name="row">${row.map(cellOf).join('')}</table:table-row>`,
  );
  return `<?xml version="1.0" encoding="UTF-8"?>
<office:document ${NAMES} office:version="1.3" office:mimetype="application/vnd.oasis.opendocument.spreadsheet">
<office:automatic-styles>
<style:style style:name="row" style:family="table-row"><style:table-row-properties style:use-optimal-row-height="true"/></style:style>
<style:style style:name="cell" style:family="table-cell"><style:table-cell-properties fo:wrap-option="wrap" style:vertical-align="top"/></style:style>
${columns.map(({ style }) => style).join('')}
<style:page-layout style:name="page"><style:page-layout-properties fo:page-width="${width.toFixed(2)}cm" fo:page-height="${(width * Math.SQRT2).toFixed(2)}cm" fo:margin="${MARGIN_CM}cm" ${FITTED}/></style:page-layout>
</office:automatic-styles>
<office:master-styles><style:master-page style:name="Default" style:page-layout-name="page"/></office:master-styles>
<office:body><office:spreadsheet><table:table table:name="1">${columns.map(({ use }) => use).join('')}
${lines.join('\n')}
</table:table></office:spreadsheet></office:body></office:document>`;
}

const NAMES = Object.entries({
  office: 'office',
  style: 'style',
  table: 'table',
  text: 'text',
  fo: 'xsl-fo-compatible',
})
  .map(([name, space]) => `xmlns:${name}="urn:oasis:names:tc:opendocument:xmlns:${space}:1.0"`)
  .join(' ');

/**
 * Lines are split before escaping, because escaped turns line breaks, like other control
 * characters, into spaces.
 */
const cellOf = (cell: string | null): string =>
  cell === null
    ? '<table:table-cell/>'
    : `<table:table-cell office:value-type="string">${cell
        .split(/\r?\n|\r/)
        .map((line) => `<text:p>${escaped(line)}</text:p>`)
        .join('')}</table:table-cell>`;

/**
 * Replaced in a single pass, so the ampersand of a new entity is not escaped again.
 */
const ENTITIES: Readonly<Record<string, string>> = { '&': '&amp;', '<': '&lt;', '>': '&gt;' };

/** Without what no such document may hold. */
const escaped = (text: string): string =>
  text
    .toWellFormed()
    .replaceAll(/[\p{Cc}\uFFFE\uFFFF]/gu, ' ')
    .replaceAll(/[&<>]/g, (character) => ENTITIES[character] ?? '');

// This has to stay last: the constants above, such as NAMES and cellOf, cannot be used before
// their lines have run.
await answerTask((task: SheetTask) => (task.kind === 'text' ? layOutText(task) : fitWorkbook(task)));
