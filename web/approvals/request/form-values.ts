/** What is typed into the fields of a request, as texts, and the values that they stand for. */
import type {
  ApprovalAmount,
  ApprovalDates,
  ApprovalField,
  FilledApprovalField,
} from '#shared/vocabulary/approvals.ts';

/**
 * By the field's key. An amount also has `{key}.cur` for its currency; dates stand under `{key}.from` and `{key}.to`.
 */
export type FormTexts = Readonly<Record<string, string>>;

const USUAL_CURRENCY = 'CAD';

/** `earlier`: what was filled in before, for a request that goes again. */
export const approvalFormValues = (
  fields: readonly ApprovalField[],
  earlier: readonly FilledApprovalField[] = [],
): FormTexts =>
  Object.fromEntries(
    fields.flatMap(({ key, kind }) => {
      const before = earlier.find((field) => field.key === key && field.kind === kind);
      return textsOf(key, kind, before?.value ?? null);
    }),
  );

function textsOf(
  key: string,
  kind: ApprovalField['kind'],
  value: FilledApprovalField['value'],
): [string, string][] {
  if (kind === 'amount') {
    const { amount, currency } = (value ?? { currency: USUAL_CURRENCY }) as Partial<ApprovalAmount>;
    return [
      [key, amount === undefined ? '' : (amount / 100).toFixed(2)],
      [`${key}.cur`, currency ?? USUAL_CURRENCY],
    ];
  }
  if (value === null) return [];
  if (kind === 'date_range') {
    const { from, to } = value as ApprovalDates;
    return [
      [`${key}.from`, from],
      [`${key}.to`, to],
    ];
  }
  if (kind === 'yes_no') return [[key, value ? 'yes' : 'no']];
  return typeof value === 'object' ? [] : [[key, String(value)]];
}

/** Undefined where nothing was filled in. What cannot be read is no number, which the check refuses. */
export function readApprovalValue(
  { key, kind }: Pick<ApprovalField, 'key' | 'kind'>,
  texts: FormTexts,
): unknown {
  const typed = (name = key) => texts[name]?.trim() ?? '';
  if (kind === 'date_range') {
    const [from, to] = [typed(`${key}.from`), typed(`${key}.to`)];
    return from || to ? { from, to } : undefined;
  }
  const text = typed();
  if (text === '') return undefined;
  if (kind === 'amount') return { amount: minorUnitsIn(text), currency: typed(`${key}.cur`) };
  if (kind === 'number') return Number(text);
  return kind === 'yes_no' ? text === 'yes' : text;
}

/** "1,234.5" and "1.234,50": the other mark parts groups of three. */
const WITH_POINT = /^(\d+|\d{1,3}(?:,\d{3})+)(?:\.(\d{1,2}))?$/;
const WITH_COMMA = /^(\d+|\d{1,3}(?:\.\d{3})+),(\d{1,2})$/;

/** People write the decimal mark of their country. "12.345" could be either, and is none. */
function minorUnitsIn(text: string): number {
  const [, whole, cents = ''] = WITH_POINT.exec(text) ?? WITH_COMMA.exec(text) ?? [];
  if (whole === undefined) return Number.NaN;
  return Number(whole.replaceAll(/[.,]/g, '')) * 100 + Number(cents.padEnd(2, '0'));
}

export const readApprovalValues = (
  fields: readonly ApprovalField[],
  texts: FormTexts,
): Record<string, unknown> =>
  Object.fromEntries(
    fields.flatMap((field) => {
      const value = readApprovalValue(field, texts);
      return value === undefined ? [] : [[field.key, value]];
    }),
  );
