/*
 * Follows an exported report from its bytes to the lines of a card: decoding, parting into cells,
 * reading numbers, finding the headings and taking out the rows. Most cases are small grids
 * written in place, whose odd cells each stand for one rule of the parsers. `BUDGET` goes through
 * the whole chain, where the layout that is detected and the way thousands are written feed the
 * last step. The cases share no state that changes, so their order does not matter.
 */
import { expect, it, test } from 'vitest';
import { decodeText, parseCsv, sniffDelimiter } from '#shared/texts/text-table.ts';
import type { ReportLayout } from '../../records/boards.ts';
import { hasDecimalComma, parseNumber } from './parse-number.ts';
import {
  detectLayout,
  extractTable,
  headingChoices,
  isTotalLine,
  normaliseSheetCell,
  type ReportGrid,
  readSheetReport,
  rememberedLayout,
  writesThousandsWithDots,
} from './report-table.ts';

it('reads numbers however they are written', () => {
  // Without a hint, one comma before three digits groups, while one dot is a decimal point.
  // `0,123` and `1234,567` stay fractions, because no group begins with a lone zero or has four
  // digits before it. `1,23,456` fails for its group of two.
  const written = {
    '1,234': 1234,
    '1,23': 1.23,
    '0,123': 0.123,
    '1234,567': 1234.567,
    '1.234': 1.234,
    '1.234.567': 1_234_567,
    '1.234,56': 1234.56,
    '1,234.56': 1234.56,
    '(1,234)': -1234,
    '1,234-': -1234,
    '−5': -5,
    'USD 1,234.50': 1234.5,
    '12 %': 12,
    '€ 1 250': 1250,
    '1,23,456': null,
    '1e5': null,
    '': null,
    'n/a': null,
  };
  expect(Object.fromEntries(Object.keys(written).map((text) => [text, parseNumber(text)]))).toEqual(written);
  // In a file that writes thousands with dots.
  expect(['12.000', '0.125', '1.5', '12.000,50'].map((text) => parseNumber(text, true))).toEqual([
    12_000, 0.125, 1.5, 12_000.5,
  ]);
  // `1,234` may be grouped and so proves nothing; in `1,234.5` the dot is the decimal sign, and
  // `a,5` is no number.
  expect(['1.234,56', '12,5', '1,234', '1,234.5', 'a,5'].map(hasDecimalComma)).toEqual([
    true,
    true,
    false,
    false,
    false,
  ]);
});

it('parts text into cells', () => {
  // The comma in the title must not win over the semicolons, and separators or line breaks inside
  // quotes must not part cells. The blank lines at the end are to vanish.
  const text = 'Costs, all of them\nRent;"a;b";1\n"two\nlines";"say ""so""";2\n;" ";\n\n\n';
  expect(sniffDelimiter(text)).toBe(';');
  expect(parseCsv(`\uFEFF${text}`)).toEqual([
    ['Costs, all of them'],
    ['Rent', 'a;b', '1'],
    ['two\nlines', 'say "so"', '2'],
  ]);
});

/** One byte for each letter. */
const bytesOf = (letters: string) => Uint8Array.from(letters, (letter) => letter.charCodeAt(0));
/**
 * A NUL between every two letters; each UTF-16 case adds the one missing at its end or its
 * beginning, which makes the byte order little-endian or big-endian.
 */
const wide = 'Löhne;1'.split('').join('\0');

test.each([
  ['UTF-8', new TextEncoder().encode('Löhne;1')],
  ['Windows-1252', bytesOf('Löhne;1')],
  ['UTF-16', bytesOf(`ÿþ${wide}\0`)],
  ['UTF-16 without its mark', bytesOf(`\0${wide}`)],
])('reads %s', (_, bytes) => {
  expect(decodeText(bytes)).toBe('Löhne;1');
});

/**
 * `12.000,50` and `-0,5` settle that commas are decimal here, so that `1.000` is read as a
 * thousand.
 */
const BUDGET = `Budget report;;;\nMay 2027;;;\nAccount;Budget;Actual;Variance
Rent;12.000,50;12.000;-0,5\nSales income;1.000;2.500;\nTotal;13.000;14.500;\nNote;;;\nRent;1;2;3`;

it('finds the table below a title and what its columns are', () => {
  const grid = parseCsv(BUDGET);
  const layout = detectLayout(grid);
  // The first two rows have one text each, and headings need at least two.
  expect(layout).toEqual({
    headerRow: 2,
    sheet: null,
    label: 'Account',
    plan: 'Budget',
    actual: 'Actual',
    extra: ['Variance'],
  });
  expect(headingChoices(grid, 2)).toEqual(['Account', 'Budget', 'Actual', 'Variance']);
  const report = readSheetReport(grid, layout as ReportLayout, writesThousandsWithDots(grid));
  expect(report?.columns.map(({ format }) => format)).toEqual(['text', 'money', 'money', 'money']);
  // "Note" has no numbers and is left out. The second "Rent" gets a number in its key, since keys
  // must differ.
  expect(report?.rows).toEqual([
    { key: 'rent', cells: ['Rent', 12_000.5, 12_000, -0.5] },
    { key: 'sales income', cells: ['Sales income', 1000, 2500, null] },
    { key: 'total', cells: ['Total', 13_000, 14_500, null], total: true },
    { key: 'rent #2', cells: ['Rent', 1, 2, 3] },
  ]);
  expect(report?.status).toEqual({ plan: 1, actual: 2, tolerancePct: 5, income: ['sales income'] });
});

// One letter may follow "total", but not more, and the word must begin the label.
it.each([
  ['Total', true],
  [' totals of May', true],
  ['Totale', true],
  ['Net profit', true],
  ['Totally Fresh Ltd', false],
  ['Subtotal', false],
])('%s: a line with a sum of others is %s', (label, isTotal) => {
  expect(isTotalLine(label)).toBe(isTotal);
});

it('finds the table again when it has moved, also by the beginning of a long heading', () => {
  const long = 'What was really spent in this month, with all corrections of the last one';
  // The remembered row 0 is wrong on purpose: the headings are then looked for in all rows and
  // found in row 2, in another order.
  const layout = rememberedLayout({
    headerRow: 0,
    sheet: null,
    label: 'Line',
    plan: null,
    actual: long,
    extra: [],
  });
  expect(layout.actual).toHaveLength(40);
  const grid = [
    ['Title'],
    [],
    [long, 'More', 'Line'],
    [5, 'x', 'Tea'],
    [null, null, 'Empty'],
    ['6', null, 'Tea'],
  ];
  expect(extractTable(grid, layout)).toMatchObject({
    headerRow: 2,
    rows: [
      { key: 'tea', cells: ['Tea', 5] },
      { key: 'tea #2', cells: ['Tea', 6] },
    ],
  });
  expect(extractTable([['Line', 'Other']], layout)).toBeNull();
});

it('shows shares of a workbook as percent, and no other numbers', () => {
  const table = (values: (string | number)[]) => {
    const grid: ReportGrid = [['Product', 'Margin'], ...values.map((value, index) => [`P${index}`, value])];
    const layout = detectLayout(grid);
    return layout && extractTable(grid, layout)?.rows.map(({ cells }) => cells[1]);
  };
  // Shares are multiplied only if every number in the column is a real number between -1 and 1.
  // The 12 in the next case rules that out, and so do texts with their own percent sign.
  expect(table([0.125, 0.07, -0.5])).toEqual([12.5, 7, -50]);
  expect(table([0.5, 12])).toEqual([0.5, 12]);
  expect(table(['0.5%', '1%'])).toEqual([0.5, 1]);
});

it('counts what a card has no room for, and does not hang on a large table without headings', () => {
  const lines = Array.from({ length: 75 }, (_, number) => [`Line ${number}`, number]);
  const grid = [['Item', 'Amount'], ...lines];
  const table = extractTable(grid, detectLayout(grid) as ReportLayout);
  expect([table?.rows.length, table?.truncated]).toEqual([60, 15]);
  // Each row but the last has two texts and numbers below it, so nearly all 30,000 are tried as
  // headings. Counting the cells below afresh for each would take far too long.
  const bare = Array.from({ length: 30_000 }, (_, number) => ['Rent', 'January', number]);
  expect(detectLayout(bare)).toBeNull();
});

it('takes what workbooks hold', () => {
  const cells = [new Date('2027-02-01T00:00:00Z'), new Date(Number.NaN), true, ' x ', '  ', Infinity, 0.5];
  expect(cells.map(normaliseSheetCell)).toEqual(['2027-02-01', null, 'true', ' x ', null, null, 0.5]);
});
