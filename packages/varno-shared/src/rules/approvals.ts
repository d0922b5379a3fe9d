/*
 * Checks what people send about approvals: a request inside a chat message, the answers of
 * approvers and requesters, the types with their fields, and the query of the list. In both unions
 * `action` picks the shape, so each action is held only to its own fields. Days, reasons, titles
 * and type fields are built once and reused, which keeps limits and messages alike. The rules for
 * a new type and for its changes share these pieces, but only the first fills in settings that are
 * left out.
 */
import { z } from 'zod';
import {
  APPROVAL_BUILTIN_KINDS,
  APPROVAL_FIELD_KINDS,
  APPROVAL_RULES,
  APPROVAL_STATES,
  APPROVAL_TABS,
  isIsoDate,
} from '../vocabulary/approvals.ts';
import { areAllDifferent } from '../vocabulary/polls.ts';
import { inEnglish } from '../words.ts';
import {
  attempt,
  countFromText,
  fileIds,
  id,
  neededText,
  optionalAttempt,
  text,
  trimmedText,
  utcTime,
} from './form.ts';

/**
 * The shape alone is not enough: 2026-11-31 is refused because November has 30 days. Days written
 * this way sort as text in calendar order, on which the comparison of `from` and `to` relies.
 */
const approvalDay = z.string().refine(isIsoDate, inEnglish('Use a date like 2026-11-03.'));
const reason = neededText(1000, inEnglish('Say why.'));
const title = neededText(120, inEnglish('Give the request a title.'));
/**
 * Needed in two places: for a list that is too short and for a choice field that has no list at
 * all.
 */
const atLeastTwoChoices = inEnglish('Give at least two choices.');

/** The answers by the keys of the type's fields; `checkApprovalValues` reads them once the type is known. */
const values = z.record(text(0, 40), z.unknown());

/** The `approval` of a chat message. */
export const newApprovalRule = z.object({
  type: z.union([z.enum(APPROVAL_BUILTIN_KINDS), z.object({ id })]),
  title,
  values,
  approverIds: z.array(id).min(1, inEnglish('Choose who should approve.')).max(10),
  rule: z.enum(APPROVAL_RULES).optional(),
});
export type NewApproval = z.output<typeof newApprovalRule>;

/**
 * An approver's answer. It goes for the request that they saw: since then the requester may have sent another version, or
 * taken over other dates.
 */
const answerTo = {
  version: z.int().min(1),
  dates: z.object({ from: approvalDay, to: approvalDay }).nullish(),
};

/**
 * A reason is optional when declining but required when asking for changes, where a blank one such
 * as a single space is refused as well.
 */
export const approvalDecisionRule = z.discriminatedUnion('action', [
  z.object({ ...answerTo, action: z.literal('approve') }),
  z.object({ ...answerTo, action: z.literal('decline'), reason: reason.optional() }),
  z.object({ ...answerTo, action: z.literal('changes'), reason }),
  z
    .object({
      ...answerTo,
      action: z.literal('suggest_dates'),
      from: approvalDay,
      to: approvalDay,
      note: trimmedText(0, 500).optional(),
    })
    // The requester can take these dates over as they are.
    .refine(({ from, to }) => from <= to, {
      path: ['to'],
      message: inEnglish('The last day cannot be before the first.'),
    }),
  z.object({ ...answerTo, action: z.literal('withdraw') }),
]);
export type ApprovalDecision = z.output<typeof approvalDecisionRule>;

/** What the requester does with an own request. */
export const approvalRequesterRule = z.discriminatedUnion('action', [
  z.object({ action: z.literal('cancel') }),
  /** The days that the requester saw. */
  z.object({ action: z.literal('accept_dates'), from: approvalDay, to: approvalDay }),
  z.object({ action: z.literal('keep_dates') }),
  z.object({ action: z.literal('resend'), title, values, version: z.int().min(1) }),
]);
export type ApprovalRequesterAction = z.output<typeof approvalRequesterRule>;

/**
 * What a field's `kind` demands of its `choices` cannot be told from either alone, so a check over
 * the whole field follows the single ones.
 */
const approvalField = z
  .object({
    key: z
      .string()
      .regex(
        /^[a-z][a-z0-9_]{0,39}$/,
        inEnglish('Use lower case letters, numbers and underscores for a field key.'),
      ),
    label: neededText(60, inEnglish('Give the field a name.')),
    kind: z.enum(APPROVAL_FIELD_KINDS),
    required: z.boolean().default(false),
    choices: z.array(trimmedText(1, 60)).min(2, atLeastTwoChoices).max(20).optional(),
  })
  .check(({ value: { kind, choices }, issues }) => {
    // Reports under `choices`, so the failure points at that input, as in `fields.0.choices`, and
    // not at the field as a whole.
    const report = (message: string) =>
      issues.push({ code: 'custom', path: ['choices'], input: choices, message });
    // `choices` is optional, so a missing list never reaches the minimum of two and has to be
    // caught here.
    if (kind === 'choice' && !choices) report(atLeastTwoChoices);
    if (kind !== 'choice' && choices) report(inEnglish('Only a choice field has choices.'));
    // Case and outer spaces do not make a choice different: `S` and `s ` count as the same.
    if (choices && !areAllDifferent(choices)) report(inEnglish('Each choice only once.'));
  });

const typeName = neededText(60, inEnglish('Give the type a name.'));
/**
 * Two fields with the key `size` leave a set of one against a list of two, and are refused.
 * Answers are stored by key, so a repeated key would leave one answer for two fields.
 */
const typeFields = z
  .array(approvalField)
  .max(20)
  .refine(
    (fields) => new Set(fields.map(({ key }) => key)).size === fields.length,
    inEnglish('Each field key only once.'),
  )
  .refine(
    (fields) => fields.filter(({ kind }) => kind === 'date_range').length <= 1,
    inEnglish('Only one date range per type.'),
  );
/**
 * Has no default of its own: a new type adds an empty list, while a change must leave missing
 * approvers missing.
 */
const usualApprovers = z.array(id).max(10);

export const newApprovalTypeRule = z.object({
  ...optionalAttempt,
  name: typeName,
  fields: typeFields,
  attachments: z.boolean().default(false),
  approverIds: usualApprovers.default([]),
  rule: z.enum(APPROVAL_RULES).default('any'),
});
export type NewApprovalType = z.output<typeof newApprovalTypeRule>;

/**
 * Everything is optional and without a default here, so a setting that is not named stays absent
 * from the result instead of being reset.
 */
export const approvalTypeChangesRule = z.object({
  name: typeName.optional(),
  fields: typeFields.optional(),
  attachments: z.boolean().optional(),
  approverIds: usualApprovers.optional(),
  rule: z.enum(APPROVAL_RULES).optional(),
});

export const approvalListQuery = z.object({
  tab: z.enum(APPROVAL_TABS).default('mine'),
  /** A built-in kind or the id of an own type. */
  type: text(0, 40).optional(),
  state: z.enum([...APPROVAL_STATES, 'open']).optional(),
  from: approvalDay.optional(),
  to: approvalDay.optional(),
  before: utcTime.optional(),
  limit: countFromText({ least: 1, most: 100, byDefault: 50 }),
});
export type ApprovalListQuery = z.output<typeof approvalListQuery>;

/** A chat message that asks for an approval. */
export const approvalMessageRule = z.object({
  approval: newApprovalRule,
  fileIds: fileIds.default([]),
  ...attempt,
});
