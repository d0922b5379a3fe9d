/** Calculations that people write, worked out anew: "12 x 40 = 480", "3 jobs at $450 plus 5% GST". */

/** `told`: they said what comes out. */
export type CheckedNumber = { said: string; working: string; answer: string; ok: boolean; told: boolean };

const NUMBER = String.raw`[$€£]?\d[\d,]*(?:\.\d+)?`;
const SIGN = String.raw`[-+*/x×÷]`;
const SUM = new RegExp(String.raw`(${NUMBER}%?(?:\s*${SIGN}\s*${NUMBER}%?)+)(?:\s*=\s*(${NUMBER}))?`, 'g');
const SALE = new RegExp(
  String.raw`(\d+)\s+[\p{L} ]{1,40}?\s(?:at|@|for)\s+(${NUMBER})(?:\s+each)?(?:\s+(plus|less|minus)\s+(\d+(?:\.\d+)?)%(?:\s+[A-Z]{2,5}\b)?)?(?:[\p{L} ]{0,20}?=\s*(${NUMBER}))?`,
  'gu',
);
const MOST = 6;
const LONGEST = 200;

const valueOf = (text: string): number => Number(text.replaceAll(/[^\d.]/g, ''));
const rounded = (value: number): number => Math.round(value * 100 + Number.EPSILON) / 100;
const shown = (value: number): string => rounded(value).toLocaleString('en', { maximumFractionDigits: 2 });

export function checkNumbers(text: string): CheckedNumber[] {
  const sales = [...text.matchAll(SALE)].map(([said, count = '', price = '', sign, rate = '0', told]) => {
    const sum = valueOf(count) * valueOf(price);
    const share = (sum * valueOf(rate)) / 100;
    const total = sign === undefined ? sum : sign === 'plus' ? sum + share : sum - share;
    const change = sign === undefined ? '' : ` ${sign === 'plus' ? '+' : '−'} ${shown(share)}`;
    return checked(said, `${count} × ${shown(valueOf(price))}${change}`, total, told);
  });
  const sums = [...text.replaceAll(SALE, ' ').matchAll(SUM)].flatMap(([said, sum = '', told]) => {
    const total = worked(sum);
    return Number.isFinite(total) ? [checked(said, sum.trim(), total, told)] : [];
  });
  return [...sales, ...sums].slice(0, MOST);
}

function checked(said: string, working: string, total: number, told: string | undefined): CheckedNumber {
  const ok = told === undefined || rounded(valueOf(told)) === rounded(total);
  const [currency = ''] = /[$€£]/.exec(said) ?? [];
  const answer = currency
    ? `${currency}${rounded(total).toLocaleString('en', { minimumFractionDigits: 2 })}`
    : shown(total);
  return {
    said: said.trim().slice(0, LONGEST),
    working: working.slice(0, LONGEST),
    answer,
    ok,
    told: told !== undefined,
  };
}

/** Times and divided by come first; a percentage is one of what stands before it. */
function worked(sum: string): number {
  const parts = [...sum.matchAll(new RegExp(String.raw`(${SIGN})?\s*(${NUMBER})(%?)`, 'g'))];
  const terms: number[] = [];
  for (const [, sign = '+', number = '', percent] of parts) {
    const value = valueOf(number);
    const last = terms.at(-1) ?? 0;
    if (/[*x×]/.test(sign)) terms[terms.length - 1] = last * (percent ? value / 100 : value);
    else if (/[/÷]/.test(sign)) terms[terms.length - 1] = last / value;
    else {
      const amount = percent ? (terms.reduce((total, term) => total + term, 0) * value) / 100 : value;
      terms.push(sign === '-' ? -amount : amount);
    }
  }
  return terms.reduce((total, term) => total + term, 0);
}
