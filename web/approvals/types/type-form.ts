/** An approval type while somebody edits it. */
import type { ApprovalType } from '#shared/records/approvals.ts';
import type { NewApprovalType } from '#shared/rules/approvals.ts';
import type { ApprovalFieldKind, ApprovalRule } from '#shared/vocabulary/approvals.ts';
import { areAllDifferent } from '#shared/vocabulary/polls.ts';
import { newClientKey } from '#web/foundation/client-key.ts';
import { linesOf } from '#web/foundation/lines-of.ts';
import { UserError } from '#web/foundation/ui/errors.ts';
import { translate } from '#web/foundation/words.ts';

/**
 * The fields editor disables its button for adding once the list is this long.
 */
export const MOST_FIELDS = 20;

export type EditedField = {
  /** Tells the fields apart on the page. */
  localId: string;
  /** Kept for good once it was saved: earlier requests are known by it. */
  key?: string;
  label: string;
  kind: ApprovalFieldKind;
  required: boolean;
  /** One a line. */
  choices: string;
};

/**
 * Differs from the stored type in shape: approvers are bare ids, and the choices of a field are
 * one text with a line for each.
 */
export type EditedType = {
  name: string;
  attachments: boolean;
  rule: ApprovalRule;
  approverIds: readonly string[];
  fields: readonly EditedField[];
};

/**
 * Has no `key`: readField makes one from the label when the form is read, so the label can change
 * freely until then.
 */
export const newApprovalField = (): EditedField => ({
  localId: newClientKey(),
  label: '',
  kind: 'text',
  required: false,
  choices: '',
});

/**
 * A new type starts with one empty field, so that there is a row to fill in. For a stored type the
 * spread carries each field's `key` along, and readType relies on it to keep the key after a new
 * label.
 */
export function approvalTypeForm(type?: ApprovalType): EditedType {
  if (!type) {
    return { name: '', attachments: false, rule: 'any', approverIds: [], fields: [newApprovalField()] };
  }
  const { name, attachments, rule, approvers, fields } = type;
  return {
    name,
    attachments,
    rule,
    approverIds: approvers.map(({ membershipId }) => membershipId),
    fields: fields.map(({ choices = [], ...field }) => ({
      ...field,
      localId: newClientKey(),
      choices: choices.join('\n'),
    })),
  };
}

/** A key for a field that has none yet. It is in use from then on. */
export function fieldKeyFromLabel(label: string, inUse: Set<string>): string {
  // NFKD comes before the replacement because it splits 'é' into 'e' and a mark: the letter stays
  // and only the mark turns into an underscore. Without it the whole letter would be lost.
  const words = label
    .toLowerCase()
    .normalize('NFKD')
    .replaceAll(/[^a-z0-9]+/g, '_')
    .replaceAll(/^_+|_+$/g, '')
    .slice(0, 36);
  // A key starts with a letter: '2nd approver' becomes f_2nd_approver, and '???', of which nothing
  // is left, becomes 'field'.
  const plain = words === '' ? 'field' : /^[a-z]/.test(words) ? words : `f_${words}`;
  let key = plain;
  // Counting starts at 2, since the plain key stands for the first. The number comes on top of the
  // 36 characters.
  for (let n = 2; inUse.has(key); n += 1) key = `${plain}_${n}`;
  inUse.add(key);
  return key;
}

/** What goes to the server. Throws what is missing, to be told to the person. */
export function readType({ name, fields, attachments, approverIds, rule }: EditedType): NewApprovalType {
  if (name.trim() === '') throw new UserError(translate('Give the type a name.'));
  // The saved keys are all gathered before any field is read; otherwise a new field could take the
  // key of a saved one further down. Fields without a key add nothing, as flatMap flattens the
  // empty array away.
  const inUse = new Set(fields.flatMap(({ key }) => key ?? []));
  const read = fields.map((field) => readField(field, inUse));
  if (read.filter(({ kind }) => kind === 'date_range').length > 1) {
    throw new UserError(translate('Only one date range per type.'));
  }
  return { name: name.trim(), fields: read, attachments, approverIds: [...approverIds], rule };
}

/**
 * Throws at the first problem, so the person is told of one at a time, in the order of the fields.
 * A newly made key is added to `inUse`, where the fields after this one find it.
 */
function readField(field: EditedField, inUse: Set<string>): NewApprovalType['fields'][number] {
  const { kind, required } = field;
  const label = field.label.trim();
  if (label === '') throw new UserError(translate('Every field needs a name.'));
  const choices = linesOf(field.choices);
  if (kind === 'choice' && choices.length < 2) {
    throw new UserError(translate('{label}: give at least two choices, one per line.', { label }));
  }
  if (kind === 'choice' && !areAllDifferent(choices)) {
    throw new UserError(translate('{label}: each choice only once.', { label }));
  }
  // A saved key wins whatever the label says now.
  const key = field.key ?? fieldKeyFromLabel(label, inUse);
  return { key, label, kind, required, ...(kind === 'choice' && { choices }) };
}
