/*
 * Checks how sums are found in running text, worked out anew and compared with the result that
 * people wrote. The table goes through `checkNumbers`, which tells points from decimal commas by
 * itself; the later tests call `checkedNumber` with a working of their own, and `resultIn` reads
 * the told result in the style of the whole sentence.
 */
import { expect, test } from 'vitest';
import { checkedNumber, checkNumbers, resultIn } from './public/numbers.ts';

test.each([
  ['12 x 40 = 470', '480', false],
  ['3 × 1.1 = 3.3', '3.3', true],
  ['0.1 + 0.2 = 0.3', '0.3', true],
  ['10 / 3 = 3.33', '3.33', true],
  ['10 / 3 = 3.3', '3.33', false],
  ['(2 + 3) x 4 = 14', '20', false],
  ['1,200 - 1,500 = -300', '−300', true],
  ['$100 + 5% - 10% = $94.50', '$94.50', true],
  ['3 jobs at $450 plus 5% GST', '$1,417.50', true],
  ['12 x 40,5 = 486', '486', true],
  ['2 x 1.234,50 € = 2.479 €', '€2.469,00', false],
  ['1.200 + 300 = 1.500', '1.500', true],
  ['3 x 40 € = 130 €', '€120.00', false],
  ['٣ × ٤٠ = ١٢٠', '120', true],
  ['90071992547409 x 1000000 = 90071992547409000000', '90,071,992,547,409,000,000', true],
])('%s: %s', (text, answer, ok) => {
  // An array must match in length too, so exactly one calculation may be found in each text.
  expect(checkNumbers(text)).toMatchObject([{ answer, ok }]);
});

test('what cannot be worked out is not checked', () => {
  expect(checkNumbers('4 / 0 = 0, and call me at nine')).toEqual([]);
  expect(checkedNumber({ said: 'Half of it', working: 'half of it' })).toBeUndefined();
  expect(checkedNumber({ said: 'A lot', working: Array(60).fill('9999').join('x') })).toBeUndefined();
});

test('what an engine says that people said is read, and answered, as they write numbers', () => {
  const said = '2 x 1.234,50 = 2.479';
  // "2.479" is read as 2479 because `said` has decimal commas; 2 × 1234.50 is 2469.
  const check = (told: string) => checkedNumber({ said, working: '2 * 1234.50', told: resultIn(told, said) });
  expect(check('2.479')).toMatchObject({ answer: '2.469', ok: false });
  expect(check('2469.00')).toMatchObject({ ok: true });
  expect(check('2.469,00 €')).toMatchObject({ ok: true });
});
