/*
 * Builds a small XLSX file in memory from plain rows. The rows become XML cells, the cells fill
 * the one sheet, and the parts are zipped under the paths by which they refer to each other.
 * Nothing is written to disk: the caller gets the bytes.
 */
import { strToU8, zipSync } from 'fflate';

/**
 * Column 0 is A and column 25 is Z, the last that has a letter here.
 */
const LETTERS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ';

const SHEETS = 'application/vnd.openxmlformats-officedocument.spreadsheetml';

/** The smallest workbook that readers take: one sheet of texts and numbers. */
export function workbook(name: string, rows: readonly (readonly (string | number)[])[]): Uint8Array {
  const main = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main';
  const office = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';
  const relations = 'http://schemas.openxmlformats.org/package/2006/relationships';
  // A text stands in its cell as `inlineStr`, which spares the workbook a separate part for shared
  // strings.
  const cell = (value: string | number, place: string) =>
    typeof value === 'number'
      ? `<c r="${place}"><v>${value}</v></c>`
      : `<c r="${place}" t="inlineStr"><is><t>${value}</t></is></c>`;
  const lines = rows.map((cells, row) => {
    // Rows count from 0 here and from 1 in the sheet: the third value of the second row goes to
    // `C2`.
    const all = cells.map((value, column) => cell(value, `${LETTERS[column]}${row + 1}`));
    return `<row r="${row + 1}">${all.join('')}</row>`;
  });
  const types = [
    `<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>`,
    `<Override PartName="/xl/workbook.xml" ContentType="${SHEETS}.sheet.main+xml"/>`,
    `<Override PartName="/xl/worksheets/sheet1.xml" ContentType="${SHEETS}.worksheet+xml"/>`,
  ].join('');
  // The id `b` in the workbook has to be the one in its relations, which lead on to the sheet.
  const parts = {
    '[Content_Types].xml': `<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types">${types}</Types>`,
    '_rels/.rels': `<Relationships xmlns="${relations}"><Relationship Id="a" Type="${office}/officeDocument" Target="xl/workbook.xml"/></Relationships>`,
    'xl/workbook.xml': `<workbook xmlns="${main}" xmlns:r="${office}"><sheets><sheet name="${name}" sheetId="1" r:id="b"/></sheets></workbook>`,
    'xl/_rels/workbook.xml.rels': `<Relationships xmlns="${relations}"><Relationship Id="b" Type="${office}/worksheet" Target="worksheets/sheet1.xml"/></Relationships>`,
    'xl/worksheets/sheet1.xml': `<worksheet xmlns="${main}"><sheetData>${lines.join('')}</sheetData></worksheet>`,
  };
  return zipSync(Object.fromEntries(Object.entries(parts).map(([path, part]) => [path, strToU8(part)])));
}
