import { z } from 'zod';
import { CATEGORY_COLOURS } from '../vocabulary/categories.ts';
import { INDUSTRIES, SETUP_PARTS } from '../vocabulary/qimo-setup.ts';
import { RULE_CONDITION_OPS, RULE_FIELDS, RULE_RUNS_ON, RULE_STATUSES } from '../vocabulary/sorting-rules.ts';
import { PRIORITIES } from '../vocabulary/tickets.ts';
import { id, text, trimmedText } from './form.ts';

export const newSetupRule = z.object({
  about: trimmedText(0, 3000).default(''),
  industry: z.enum(INDUSTRIES.map(({ key }) => key)).optional(),
});
export type NewSetup = z.output<typeof newSetupRule>;

/** Without an instruction, a set-up that failed is tried again as it was asked for. */
export const improveSetupRule = z.object({ instruction: trimmedText(3, 1500).optional() }).default({});

export const setupItemRule = z.object({
  part: z.enum(SETUP_PARTS),
  id: z.string().regex(/^[a-z0-9]{1,12}$/),
  include: z.boolean(),
});
export type SetupItemChange = z.output<typeof setupItemRule>;

export const applySetupRule = z.object({ id });

export const businessProfileRule = z.object({
  businessName: trimmedText(0, 120),
  whatWeDo: trimmedText(0, 1500),
  customers: trimmedText(0, 1000),
  goals: trimmedText(0, 1000),
  strengths: trimmedText(0, 1000).default(''),
  challenges: trimmedText(0, 1000).default(''),
  teamSize: z.int().min(1).max(100_000).nullable().default(null),
  region: trimmedText(0, 120).default(''),
});
export type BusinessProfile = z.output<typeof businessProfileRule>;

const clockTime = z.string().regex(/^([01]\d|2[0-3]):[0-5]\d$/);
const categoryName = trimmedText(1, 60);

const setupSortingRule = z.looseObject({
  name: trimmedText(1, 120),
  conditions: z
    .array(
      z.looseObject({
        field: z.enum(RULE_FIELDS),
        op: z.enum(RULE_CONDITION_OPS),
        value: trimmedText(1, 500),
      }),
    )
    .min(1)
    .max(5),
  category: categoryName.nullable(),
  status: z.enum(RULE_STATUSES).nullable(),
  keepChecking: z.boolean(),
  runsOn: z.enum(RULE_RUNS_ON),
  priority: z.enum(PRIORITIES).nullable(),
  askKettoAi: z.boolean(),
});

/** A set-up as it is kept once it is approved, and applied from. */
export const setupDocumentRule = z.looseObject({
  version: z.literal(2),
  id,
  title: trimmedText(1, 120),
  approvedAt: z.string(),
  approvedBy: text(0, 200),
  appliedAt: z.string().nullable(),
  categories: z.array(z.looseObject({ name: categoryName, color: z.enum(CATEGORY_COLOURS) })).max(40),
  rules: z.array(setupSortingRule).max(40),
  savedReplies: z.array(z.looseObject({ name: trimmedText(1, 120), text: trimmedText(1, 10_000) })).max(40),
  shareEvenly: z.boolean().nullable(),
  signature: trimmedText(0, 2000).nullable(),
  acknowledgement: z
    .looseObject({ text: trimmedText(1, 2000), outOfHoursText: trimmedText(1, 2000).nullable() })
    .nullable(),
  hours: z
    .looseObject({ days: z.array(z.int().min(0).max(6)).min(1).max(7), start: clockTime, end: clockTime })
    .nullable(),
  forYou: z.array(trimmedText(0, 400)).max(20),
});
export type SetupDocument = z.output<typeof setupDocumentRule>;
