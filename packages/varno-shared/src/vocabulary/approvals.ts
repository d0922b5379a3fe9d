/** What colleagues can be asked to approve in chat, and the check of a filled-in request. */

import { fillPlaceholders, inEnglish, type Word, wordKey } from '../words.ts';

/**
 * A kind added here does not compile until `BUILTIN_APPROVAL_TYPES` has an entry for it.
 */
export const APPROVAL_BUILTIN_KINDS = ['leave', 'expense', 'budget', 'general', 'question'] as const;
export type ApprovalBuiltinKind = (typeof APPROVAL_BUILTIN_KINDS)[number];

/**
 * Each kind needs its own reader in `valueReaders`, which decides what answer it takes and in what
 * form that is kept.
 */
export const APPROVAL_FIELD_KINDS = [
  'text',
  'long_text',
  'amount',
  'date',
  'date_range',
  'number',
  'yes_no',
  'choice',
] as const;
export type ApprovalFieldKind = (typeof APPROVAL_FIELD_KINDS)[number];

export const APPROVAL_STATES = [
  'waiting',
  'changes_asked',
  'dates_suggested',
  'approved',
  'declined',
  'cancelled',
] as const;
export type ApprovalState = (typeof APPROVAL_STATES)[number];

export const approvalStateLabels: Record<ApprovalState, Word> = {
  waiting: wordKey('Waiting for answers'),
  changes_asked: wordKey('Changes asked'),
  dates_suggested: wordKey('New dates suggested'),
  approved: wordKey('Approved'),
  declined: wordKey('Declined'),
  cancelled: wordKey('Cancelled'),
};

/** Those in which it still waits for somebody. */
export const OPEN_APPROVAL_STATES: readonly ApprovalState[] = ['waiting', 'changes_asked', 'dates_suggested'];

/** What happens to a request. */
const APPROVAL_EVENTS = [
  'asked',
  'approved',
  'declined',
  'changes_asked',
  'resent',
  'dates_suggested',
  'suggestion_withdrawn',
  'dates_accepted',
  'dates_kept',
  'cancelled',
] as const;
export type ApprovalEventKind = (typeof APPROVAL_EVENTS)[number];

/**
 * What one approver said, which is not the state of the request: the answer `changes` stands
 * beside the state `changes_asked`, and `dates` beside `dates_suggested`.
 */
export type ApproverAnswer = 'approved' | 'declined' | 'changes' | 'dates';
export const approverAnswerLabels: Record<ApproverAnswer, Word> = {
  approved: wordKey('Approved'),
  declined: wordKey('Declined'),
  changes: wordKey('Asked for changes'),
  dates: wordKey('Suggested other dates'),
};

/** Whether one approver decides or every approver must approve. */
export const APPROVAL_RULES = ['any', 'all'] as const;
export type ApprovalRule = (typeof APPROVAL_RULES)[number];

export const APPROVAL_TABS = ['mine', 'requests', 'all'] as const;
export type ApprovalTab = (typeof APPROVAL_TABS)[number];

export type ApprovalField = {
  /**
   * Answers are looked up by this key, so it has to be unique within a type: two fields with one
   * key would both read the same answer.
   */
  key: string;
  label: string;
  kind: ApprovalFieldKind;
  required: boolean;
  /** Only fields of the kind `choice` have choices. */
  choices?: string[] | undefined;
};

type BuiltinApprovalType = { name: Word; attachments: boolean; fields: readonly ApprovalField[] };

/** The labels of the fields are stored with each request, so they stay as they are in every language. */
export const BUILTIN_APPROVAL_TYPES: Record<ApprovalBuiltinKind, BuiltinApprovalType> = {
  leave: {
    name: wordKey('Leave / time off'),
    attachments: false,
    fields: [
      { key: 'dates', label: inEnglish('Dates'), kind: 'date_range', required: true },
      { key: 'reason', label: inEnglish('Reason'), kind: 'long_text', required: false },
    ],
  },
  expense: {
    name: wordKey('Expense reimbursement'),
    attachments: true,
    fields: [
      { key: 'amount', label: inEnglish('Amount'), kind: 'amount', required: true },
      { key: 'date', label: inEnglish('Date'), kind: 'date', required: false },
      { key: 'what', label: inEnglish('What it was for'), kind: 'text', required: true },
    ],
  },
  budget: {
    name: wordKey('Budget or purchase'),
    attachments: false,
    fields: [
      { key: 'amount', label: inEnglish('Amount'), kind: 'amount', required: true },
      { key: 'what', label: inEnglish('What and why'), kind: 'long_text', required: true },
      { key: 'needed_by', label: inEnglish('Needed by'), kind: 'date', required: false },
    ],
  },
  general: {
    name: wordKey('General'),
    attachments: false,
    fields: [{ key: 'details', label: inEnglish('Details'), kind: 'long_text', required: true }],
  },
  question: {
    name: wordKey('Yes or no question'),
    attachments: false,
    fields: [{ key: 'details', label: inEnglish('More details'), kind: 'long_text', required: false }],
  },
};

/** Whether the value is a day of the calendar such as 2026-11-03. */
export function isIsoDate(value: unknown): value is string {
  // The pattern comes first because `Date` alone does not insist on this form. Its fixed width is
  // also what lets `readDates` compare days as strings.
  if (typeof value !== 'string' || !/^\d{4}-\d{2}-\d{2}$/.test(value)) return false;
  // Midnight in UTC makes `toISOString` give back the same day in whatever time zone the code
  // runs. The test for NaN must come before that call, which throws on an invalid date.
  const midnight = new Date(`${value}T00:00:00Z`);
  // 2026-02-30 is read as a day of March.
  return !Number.isNaN(midnight.getTime()) && midnight.toISOString().startsWith(value);
}

/** Whether nothing was filled in: 0 and false are answers. */
export function isBlank(value: unknown): boolean {
  // An empty object or list does not count as blank: it goes on to the reader of its kind, which
  // refuses it.
  return value === null || value === undefined || (typeof value === 'string' && value.trim() === '');
}

/**
 * `amount` is a whole number from 0 up and `currency` three capital letters, once `readAmount` has
 * passed them.
 */
export type ApprovalAmount = { amount: number; currency: string };
export type ApprovalDates = { from: string; to: string };
/**
 * `null` stands for an optional field that was left blank.
 */
export type ApprovalValue = string | number | boolean | ApprovalAmount | ApprovalDates | null;

/**
 * Carries its own label and kind, so a filled-in request can be shown without looking up its type.
 */
export type FilledApprovalField = Pick<ApprovalField, 'key' | 'label' | 'kind'> & { value: ApprovalValue };

type CheckedApprovalValues =
  | { ok: true; fields: FilledApprovalField[]; dates: ApprovalDates | null }
  | { ok: false; path: string; message: string };

/**
 * Checks the answers of a request against the fields of its type and cleans them. Ends at the first failure,
 * whose message is shown as it is.
 */
export function checkApprovalValues(
  fields: readonly ApprovalField[],
  values: Readonly<Record<string, unknown>>,
): CheckedApprovalValues {
  // Runs before any field is read, so an unknown key is reported even when a required answer is
  // missing too.
  const stranger = Object.keys(values).find((key) => !fields.some((field) => field.key === key));
  if (stranger !== undefined) {
    const message = inEnglish('That field is not part of this request.');
    return { ok: false, path: `values.${stranger}`, message };
  }

  const filled: FilledApprovalField[] = [];
  // Repeats the value of the date range, so that callers need not search the fields for it.
  let dates: ApprovalDates | null = null;
  for (const field of fields) {
    const { key, label, kind } = field;
    // `Object.hasOwn` keeps inherited properties out: for a field with the key `constructor` and
    // no answer, `values[key]` alone would find a function.
    const read = readField(field, Object.hasOwn(values, key) ? values[key] : null);
    if ('problem' in read) {
      // The readers leave `{label}` in their messages, and it is filled in here for all of them.
      return { ok: false, path: `values.${key}`, message: fillPlaceholders(read.problem, { label }) };
    }
    filled.push({ key, label, kind, value: read.value });
    // The cast holds because this kind yields either the result of `readDates` or null for a
    // blank. With several date ranges the last one counts, even if it is blank.
    if (kind === 'date_range') dates = read.value as ApprovalDates | null;
  }
  return { ok: true, fields: filled, dates };
}

type ReadValue = { value: ApprovalValue } | { problem: string };

/**
 * Blank answers end here, so the readers never meet null or undefined. Spaces in an optional date
 * field become null, while in a required one they are reported as missing.
 */
function readField(field: ApprovalField, value: unknown): ReadValue {
  if (!isBlank(value)) return valueReaders[field.kind](value, field);
  return field.required ? { problem: inEnglish('{label} is needed.') } : { value: null };
}

/**
 * The table can name `readText`, `readAmount` and `readDates` above their definitions because
 * function declarations are hoisted.
 */
const valueReaders: Record<ApprovalFieldKind, (value: unknown, field: ApprovalField) => ReadValue> = {
  text: readText,
  long_text: readText,
  amount: readAmount,
  date: (value) => (isIsoDate(value) ? { value } : { problem: inEnglish('{label} must be a date.') }),
  date_range: readDates,
  // NaN and the infinities are refused, and so are digits in a string: 5 passes, "5" does not.
  number: (value) =>
    typeof value === 'number' && Number.isFinite(value)
      ? { value }
      : { problem: inEnglish('{label} must be a number.') },
  yes_no: (value) =>
    typeof value === 'boolean' ? { value } : { problem: inEnglish('{label} must be yes or no.') },
  // The match is exact, so "red" is refused where the choice is "Red". A field without choices
  // refuses every answer.
  choice: (value, { choices }) =>
    typeof value === 'string' && choices?.includes(value)
      ? { value }
      : { problem: inEnglish('Choose one of the options for {label}.') },
};

function readText(value: unknown): ReadValue {
  if (typeof value !== 'string') return { problem: inEnglish('{label} must be text.') };
  const text = value.trim();
  // The length is measured after trimming: 2000 characters with spaces around them still pass,
  // 2001 do not.
  return text.length <= 2000 ? { value: text } : { problem: inEnglish('{label} is too long.') };
}

function readAmount(value: unknown): ReadValue {
  // Taking properties from a string or a number gives undefined, which the checks below refuse.
  // Only null and undefined would throw here, and `readField` has kept those out.
  const { amount, currency } = value as Partial<Record<string, unknown>>;
  // `isSafeInteger` refuses 12.5, NaN and numbers too large to be held exactly, while 0 passes.
  if (typeof amount !== 'number' || !Number.isSafeInteger(amount) || amount < 0) {
    return { problem: inEnglish('{label} must be an amount.') };
  }
  // Three letters in either case will do and are kept as capitals: "cad" becomes "CAD", while "$"
  // is refused.
  return typeof currency === 'string' && /^[a-z]{3}$/i.test(currency)
    ? { value: { amount, currency: currency.toUpperCase() } }
    : { problem: inEnglish('{label} needs a currency.') };
}

function readDates(value: unknown): ReadValue {
  const { from, to } = value as Partial<Record<string, unknown>>;
  if (!isIsoDate(from) || !isIsoDate(to)) {
    return { problem: inEnglish('{label} needs a first and last day.') };
  }
  // Year, month and day have fixed widths and stand in that order, so comparing the strings
  // compares the days. Equal days pass, as a range of one day. The new object drops whatever else
  // the answer carried.
  return from <= to
    ? { value: { from, to } }
    : { problem: inEnglish('{label}: the last day cannot be before the first.') };
}
