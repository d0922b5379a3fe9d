/** Numbers as programs and people write them. */

const CURRENCY_AT_START = /^(?:cad|usd|eur|gbp|aud|chf)/i;
const CURRENCY_AT_END = /(?:cad|usd|eur|gbp|aud|chf)$/i;
const GROUP = 3;

/**
 * `$1,234.50`, `1.234,50 €`, `(250)`, `12 %`: the number, or null. `dotsGroup`: the file writes thousands with dots, so
 * that `12.000` is twelve thousand.
 */
export function parseNumber(value: unknown, dotsGroup = false): number | null {
  if (typeof value === 'number') return Number.isFinite(value) ? value : null;
  if (typeof value !== 'string') return null;
  const [digits, isNegative] = withoutSigns(value);
  if (!/^[\d.,]*\d[\d.,]*$/.test(digits)) return null;
  const plain = withPoint(digits, dotsGroup);
  const number = plain === null ? Number.NaN : Number(plain);
  if (!Number.isFinite(number)) return null;
  return isNegative && number !== 0 ? -number : number;
}

/** Without spaces, currencies and percent signs; and whether what is left is below zero. */
function withoutSigns(value: string): [digits: string, isNegative: boolean] {
  let text = value.replace(/\s/g, '').replaceAll('−', '-');
  let isNegative = false;
  if (text.startsWith('(') && text.endsWith(')')) {
    isNegative = true;
    text = text.slice(1, -1);
  }
  text = text.replace(CURRENCY_AT_START.test(text) ? CURRENCY_AT_START : CURRENCY_AT_END, '');
  text = text.replace(/[$€£¥₹]/g, '').replace(/%$/, '');
  if (text.endsWith('-')) return [text.slice(0, -1), !isNegative];
  if (text.startsWith('-')) return [text.slice(1), !isNegative];
  return [text.replace(/^\+/, ''), isNegative];
}

/** The same digits with nothing but a decimal point between them; null when they are grouped in no usual way. */
function withPoint(digits: string, dotsGroup: boolean): string | null {
  const [comma, dot] = [digits.lastIndexOf(','), digits.lastIndexOf('.')];
  if (comma >= 0 && dot >= 0) {
    const [decimal, grouping] = comma > dot ? [',', '.'] : ['.', ','];
    const [whole = '', fraction, more] = digits.split(decimal);
    const joined = more === undefined ? withoutGroups(whole, grouping) : null;
    return joined === null ? null : `${joined}.${fraction}`;
  }
  if (comma < 0 && dot < 0) return digits;
  const separator = comma >= 0 ? ',' : '.';
  const parts = digits.split(separator);
  if (parts.length > 2) return withoutGroups(digits, separator);
  const mayGroup = separator === ',' || dotsGroup;
  return mayGroup && isThousands(parts) ? parts.join('') : parts.join('.');
}

function withoutGroups(digits: string, separator: string): string | null {
  const [first = '', ...groups] = digits.split(separator);
  return groups.every(({ length }) => length === GROUP) ? first + groups.join('') : null;
}

const isThousands = ([before = '', after = '']: readonly string[]): boolean =>
  after.length === GROUP && before.length >= 1 && before.length <= GROUP && before !== '0';

/** Whether the text is a number whose comma can only be the decimal one: `1.234,56`, `12,5`. */
export function hasDecimalComma(value: unknown): boolean {
  if (typeof value !== 'string' || !value.includes(',') || parseNumber(value) === null) return false;
  const [digits] = withoutSigns(value);
  const parts = digits.split(',');
  return parts.length === 2 && !parts[1]?.includes('.') && (parts[0]?.includes('.') || !isThousands(parts));
}
