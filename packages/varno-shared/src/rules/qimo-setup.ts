import { z } from 'zod';
import { CATEGORY_COLOURS } from '../vocabulary/categories.ts';
import { INDUSTRIES, SETUP_PARTS } from '../vocabulary/qimo-setup.ts';
import { RULE_CONDITION_OPS, RULE_FIELDS, RULE_RUNS_ON, RULE_STATUSES } from '../vocabulary/sorting-rules.ts';
import { PRIORITIES } from '../vocabulary/tickets.ts';
import { answeredBy } from './engine.ts';
import { id, looseClientKey, text, trimmedText } from './form.ts';
import { vavadoHoursRule } from './vavado-settings.ts';

export const newSetupRule = z.object({
  about: trimmedText(0, 3000).default(''),
  industry: z.enum(INDUSTRIES.map(({ key }) => key)).optional(),
});
export type NewSetup = z.output<typeof newSetupRule>;

/** The same with every attempt, so that a lost answer is there when the page asks again. */
export const newSetupHeaders = z.looseObject({ 'idempotency-key': looseClientKey.optional() });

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

const names = z.array(text(0, 200)).max(200);

/** What the engine reads to write a set-up: the person's own words, and of what the team has already the names alone. */
export const setupEngineInputRule = z.object({
  version: z.literal(1),
  about: text(0, 3000),
  /** The kind of business that they began from. */
  industry: text(0, 60).nullable(),
  /** What they want changed of the one before. */
  instruction: text(0, 1500),
  profile: text(0, 6000),
  has: z.object({ categories: names, rules: names, savedReplies: names, mailboxes: names }),
  /** The one before: names again. */
  earlier: z.object({ categories: names, rules: names, savedReplies: names }),
  /** Of it, what they want nothing of. */
  leftOut: names,
});
export type SetupEngineInput = z.output<typeof setupEngineInputRule>;

/** An engine that writes a little too much is no reason to begin anew. */
const cutText = (most: number) =>
  z
    .string()
    .nullish()
    .transform((written) => (written ?? '').trim().slice(0, most).toWellFormed().trim());
const orNothing = <Rule extends z.ZodType>(rule: Rule) => rule.nullish().catch(null);
const few = <Rule extends z.ZodType>(rule: Rule, most: number) =>
  z
    .array(rule)
    .nullish()
    .transform((items) => (items ?? []).slice(0, most));

/** The first half: categories and rules. */
export const setupEngineReplyRule = z.looseObject({
  version: z.literal(1),
  title: cutText(120),
  summary: cutText(1000),
  questions: few(cutText(300), 5),
  profile: businessProfileRule.nullish().catch(null),
  categories: few(
    z.looseObject({ name: cutText(40), color: z.enum(CATEGORY_COLOURS).catch('grey'), why: cutText(400) }),
    40,
  ),
  rules: few(
    z.looseObject({
      name: cutText(80),
      conditions: few(
        z.looseObject({
          field: z.enum(RULE_FIELDS),
          op: z.enum(RULE_CONDITION_OPS),
          value: cutText(500),
        }),
        5,
      ),
      category: orNothing(cutText(40)),
      priority: orNothing(z.enum(PRIORITIES)),
      askKettoAi: z.boolean().catch(false),
      status: orNothing(z.enum(RULE_STATUSES)),
      runsOn: z.enum(RULE_RUNS_ON).catch('new_ticket'),
      why: cutText(400),
    }),
    40,
  ),
  forYou: few(cutText(400), 20),
  notPossible: few(z.looseObject({ asked: cutText(300), answer: cutText(600) }), 10),
  ...answeredBy,
});
export type SetupEngineReply = z.output<typeof setupEngineReplyRule>;

/** The second half: what customers will read. */
export const setupRepliesEngineReplyRule = z.looseObject({
  version: z.literal(1),
  savedReplies: few(z.looseObject({ name: cutText(80), text: cutText(10_000), why: cutText(400) }), 40),
  varno: z
    .looseObject({
      why: cutText(400),
      shareEvenly: z.boolean().catch(false),
      signature: cutText(2000),
      hours: vavadoHoursRule.nullish().catch(null),
      acknowledgement: cutText(2000),
      acknowledgementOutOfHours: cutText(2000),
    })
    .nullish(),
  ...answeredBy,
});
export type SetupRepliesEngineReply = z.output<typeof setupRepliesEngineReplyRule>;
