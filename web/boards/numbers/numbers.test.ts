/*
 * Takes reports the whole way from bytes or typed cells to cards. The early tests give readReport
 * workbooks and texts built in memory and compare the sheets that come back. The update test
 * carries on from there: detectLayout and readSheetReport turn a sheet into card data, and
 * rereadBySavedLayout meets that card with a second file. The last test needs no file, since
 * tableToType, withCell and typedReport go from typed cells straight to rows and status.
 */
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate';
import { expect, it } from 'vitest';
import { detectLayout, planActualColumns, readSheetReport } from '#shared/boards/reading/report-table.ts';
import { makeItem } from '#shared/boards/testing.ts';
import type { ReportData } from '#shared/records/boards.ts';
import { workbook } from '../../../tests/support/workbook.ts';
import { MOST_ROWS, readReport } from './read-report.ts';
import { asReportCard, newCard, type ReportCard, rereadBySavedLayout } from './report-cards.ts';
import { addColumn, removeLastColumn, tableToType, typedReport, withCell } from './typed-table.ts';

const text = (...lines: string[]) => strToU8(lines.join('\n'));

it('reads workbooks, and texts as their program writes numbers', async () => {
  const rows = [
    ['Konto', 'Plan', 'Ist'],
    ['Miete', 1200, 1250.5],
  ];
  expect(await readReport('Year.xlsx', workbook('2027', rows))).toEqual([
    { name: '2027', grid: rows, more: 0, dotsGroup: false },
  ]);
  const [german] = await readReport('jahr.csv', text('Konto;Plan', 'Miete;1.200'));
  const [english] = await readReport('year.csv', text('Account,Plan', 'Rent,1.200'));
  // The semicolon alone settles the German text, whatever its cells hold. With a comma between
  // columns the grid itself is asked, and a lone 1.200 is not enough to count as grouped.
  expect([german?.dotsGroup, english?.dotsGroup]).toEqual([true, false]);
  // Not all programs say where a cell stands.
  const bare = unzipSync(workbook('2027', rows));
  const sheet = 'xl/worksheets/sheet1.xml';
  // Without these attributes the place has to be counted: each row is one further than the last,
  // and columns start again in it. The third cell of the second row becomes C2.
  bare[sheet] = strToU8(strFromU8(bare[sheet] ?? strToU8('')).replaceAll(/ r="\w+"/g, ''));
  expect((await readReport('Year.xlsx', zipSync(bare)))[0]?.grid).toEqual(rows);
  // A chart may have a sheet of its own.
  const charted = unzipSync(workbook('2027', rows));
  const withText = (path: string, before: string, more: string) => {
    charted[path] = strToU8(strFromU8(charted[path] ?? strToU8('')).replace(before, more + before));
  };
  // The id "c" here has to match the relationship below, which in turn points at the chartsheet
  // part. The reader then lists a sheet without data, and readReport drops it.
  withText('xl/workbook.xml', '</sheets>', '<sheet name="Chart" sheetId="2" r:id="c"/>');
  const type = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships/chartsheet';
  const relation = `<Relationship Id="c" Type="${type}" Target="chartsheets/sheet1.xml"/>`;
  withText('xl/_rels/workbook.xml.rels', '</Relationships>', relation);
  charted['xl/chartsheets/sheet1.xml'] = strToU8('<chartsheet/>');
  expect((await readReport('Year.xlsx', zipSync(charted))).map(({ name }) => name)).toEqual(['2027']);
  // The name's ending picks the workbook path, where unzipping these bytes throws. Being async,
  // readReport hands that on as a rejection.
  await expect(readReport('broken.xlsx', text('no workbook'))).rejects.toThrow();
});

/**
 * What a test passes in wins over the empty fields of newCard. The check for null also narrows the
 * item to a ReportCard.
 */
function cardFrom(data: Partial<ReportData>): ReportCard {
  const fields = { title: 'Costs', asOf: '2027-01-31', visibility: 'members' as const };
  const item = { ...makeItem('report', 1), data: { ...newCard(fields), ...data } };
  const card = asReportCard(item);
  if (!card) throw new Error('No card.');
  return card;
}

it('reads the beginning of long reports, and says how much more there is', async () => {
  // With 5000 as the limit this makes 5007 rows, so the last one kept is "Account 4999". Workbooks
  // carry the 7 in a marker row that is taken out again; texts simply count their grid.
  const rows = Array.from({ length: MOST_ROWS + 7 }, (_, row) => [`Account ${row}`, row]);
  const [sheet] = await readReport('long.xlsx', workbook('Long', rows));
  expect([sheet?.grid.length, sheet?.grid.at(-1), sheet?.more]).toEqual([MOST_ROWS, rows[MOST_ROWS - 1], 7]);
  const [csv] = await readReport('long.csv', text(...rows.map((row) => row.join(';'))));
  expect([csv?.grid.length, csv?.more]).toEqual([MOST_ROWS, 7]);
});

it('updates a card from the next file by its headings, wherever they stand', async () => {
  const [january] = await readReport('a.csv', text('Account;Plan;Actual', 'Rent;1.000;1.100'));
  const layout = january && detectLayout(january.grid);
  const report = layout && readSheetReport(january.grid, layout, january.dotsGroup);
  expect(report?.status).toMatchObject(planActualColumns(layout ?? { plan: null, actual: null }));
  const card = cardFrom({ ...report, layout: layout ?? null });

  // A line above the headings, a new column and another order: headerRow moves from 0 to 1, while
  // the cells still come back in the card's order.
  const next = await readReport('b.csv', text('February', 'Actual;Note;Account;Plan', '900;late;Rent;1.000'));
  const update = rereadBySavedLayout(card, next, 'ann', '2027-02-28');
  expect(update).toMatchObject({ asOf: '2027-02-28', status: card.data.status, layout: { headerRow: 1 } });
  expect(update?.rows?.[0]?.cells).toEqual(['Rent', 1000, 900]);
  expect(update?.history).toMatchObject([{ asOf: '2027-01-31', by: 'ann', rows: card.data.rows }]);

  // None of the card's headings are here, so there is no table to take and the answer is null
  // instead of a change.
  const other = await readReport('c.csv', text('Person;Hours', 'Ann;12'));
  expect(rereadBySavedLayout(card, other, 'ann', '2027-03-31')).toBeNull();
});

it('makes cards of typed lines, without the empty ones', () => {
  let table = tableToType(null);
  expect(typedReport(table)).toBeNull();
  // Row 1 is left empty between the two, and must not turn up in the report.
  for (const [row, cells] of [
    [0, [' Tea ', '12,50', '13']],
    [2, ['Tea', '', 'none']],
  ] as const) {
    for (const [column, cell] of cells.entries()) table = withCell(table, row, column, cell);
  }
  // Keys come from the trimmed name in small letters, and a repeated one gets a number. "gone"
  // names no line and falls out of income; cells without a number become null.
  expect(typedReport(table, ['tea', 'gone'])).toMatchObject({
    rows: [
      { key: 'tea', cells: ['Tea', 12.5, 13] },
      { key: 'tea #2', cells: ['Tea', null, null] },
    ],
    status: { plan: 1, actual: 2, tolerancePct: 5, income: ['tea'] },
  });
  // A comma elsewhere tells how thousands are written; what the card had before stays as it was.
  expect(typedReport(withCell(table, 0, 2, '12.000'))?.rows[0]?.cells).toEqual(['Tea', 12.5, 12_000]);
  // The comma in "1,5" makes dots group thousands, so 12.345 read again as text would turn into
  // 12345. It has to stay 12.345.
  const rows = [{ key: 'tea', cells: ['Tea', 12.345, 1.5] }];
  const again = tableToType({ ...cardFrom({}).data, columns: table.columns, rows });
  expect(typedReport(withCell(again, 0, 2, '1,5'))?.rows).toEqual(rows);
  // What coloured the lines is gone with its column.
  expect(typedReport(removeLastColumn(table))?.status).toBeNull();
  // Nothing is typed into the fourth column, yet the first row grows along with the headings.
  const more = typedReport(addColumn(table));
  expect([more?.columns.length, more?.rows[0]?.cells.length]).toEqual([4, 4]);
});
