/** The links to Halvo Time, and what the server and Halvo Time send each other over them. */
import { z } from 'zod';
import { APPROVAL_RULES, APPROVAL_STATES } from '../vocabulary/approvals.ts';
import { TIME_KEY_PREFIX, timeStatuses } from '../vocabulary/time-tracker.ts';
import { inEnglish } from '../words.ts';
import { emailAddress, id, lengthWithin, neededText, text, time, trimmedText, webUrl } from './form.ts';

/** Connects the requests for time off: the address to which their answers go. */
export const timeLinkRule = z.object({
  eventsUrl: webUrl(300, inEnglish('Enter a full address, starting with https://')),
});

const version = z.literal(1);
const day = z.string().regex(/^\d{4}-\d{2}-\d{2}$/, inEnglish('Use a date like 2026-12-01.'));
const dates = z.object({ from: day, to: day });
const person = z.object({
  email: z
    .string()
    .trim()
    .toLowerCase()
    .check(lengthWithin(0, 254))
    .refine((value) => emailAddress.safeParse(value).success, inEnglish('Use a full email address.')),
});
const reason = trimmedText(1, 1000).nullish();

export const leaveRequestRule = z.object({
  requestId: id,
  requester: person,
  approvers: z.array(person).min(1, inEnglish('Choose who should approve.')).max(10),
  rule: z.enum(APPROVAL_RULES),
  title: neededText(120, inEnglish('Give the request a title.')),
  dates,
  reason,
});
export type LeaveRequest = z.output<typeof leaveRequestRule>;

/** How the request stands here. */
export const leaveAnswerRule = z.object({
  version,
  approvalId: id,
  conversationId: id,
  state: z.enum(APPROVAL_STATES),
  /** How many of the approvers nobody here is. */
  unmatchedApprovers: z.int().min(0),
});
export type LeaveAnswer = z.output<typeof leaveAnswerRule>;

const decision = z.enum(['approved', 'declined', 'cancelled']);

/** It was decided in Halvo Time. */
export const leaveDecisionRule = z.object({ decision, by: person.nullable(), reason: reason });
export type LeaveDecision = z.output<typeof leaveDecisionRule>;

/** It was decided here. */
export const leaveDecidedRule = z.object({
  version,
  approvalId: id,
  type: z.literal('leave'),
  state: decision,
  dates: dates.nullable(),
  decidedBy: person.nullable(),
  reason: text(0, 1000).nullable(),
  /** Who asked for it, and their number for it. */
  source: z.literal('halvo_time').nullable(),
  sourceRef: id.nullable(),
});
export type LeaveDecided = z.output<typeof leaveDecidedRule>;

export const organizationNameRule = z.object({
  version,
  organization: z.object({ name: text(1, 120) }),
});
export type OrganizationName = z.output<typeof organizationNameRule>;

const vavado = z.object({ id: text(1, 100), name: text(0, 160) });

/** What the consent of Halvo Time's people is worth. */
export const timeConnectResultRule = z.object({
  version,
  key: z.string().regex(new RegExp(`^${TIME_KEY_PREFIX}[0-9a-f]{32}_[A-Za-z0-9_-]{43}$`)),
  vavado,
});

export const timeLinkInfoRule = z.object({
  version,
  product: z.string(),
  vavado: vavado.extend({ timezone: text(0, 80) }),
  features: z.array(z.string()),
  clockUrl: webUrl(500),
});

export const timePresenceRule = z.object({
  email: emailAddress,
  name: text(0, 200),
  status: z.enum(timeStatuses),
  since: time.nullable(),
});

/** One person who is not as they should be hides nobody else. */
export const timePresenceListRule = z.object({
  version,
  at: z.string(),
  people: z.array(z.unknown()).max(20_000),
});
