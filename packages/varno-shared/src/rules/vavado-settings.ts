/*
 * Checks a change to the settings before it is used. Smaller rules for times, hours, the welcome
 * and lists of ids are put together in one object, where each key may be left out and then stays
 * out of the result. For the nullable keys, null is a value of its own and differs from a missing
 * key.
 */
import { z } from 'zod';
import { APPROVAL_BUILTIN_KINDS } from '../vocabulary/approvals.ts';
import {
  INTERNAL_TICKETS_CHOICES,
  ORGANIZATION_ASSIGNMENTS,
  REPLY_HOLD_CHOICES,
  WELCOME_TEXT_MAX,
} from '../vocabulary/vavado-settings.ts';
import { inEnglish } from '../words.ts';
import { id, trimmedText } from './form.ts';

/**
 * The hour needs both digits, from 00:00 to 23:59. That fixed width lets the rule for hours
 * compare times as strings.
 */
export const clockTime = z.string().regex(/^([01]\d|2[0-3]):[0-5]\d$/, inEnglish('A time like 09:00'));

/**
 * Days [5, 1, 1, 3] come out as [1, 3, 5]. Equal times are refused, and so are hours that run past
 * midnight.
 */
export const vavadoHoursRule = z
  .object({
    /** 0 is Sunday. */
    days: z
      .array(z.int().min(0).max(6))
      .min(1)
      .max(7)
      .transform((days) => [...new Set(days)].toSorted((one, other) => one - other)),
    start: clockTime,
    end: clockTime,
  })
  .refine(({ start, end }) => start < end, {
    path: ['end'],
    message: inEnglish('Work has to end after it starts.'),
  });

const welcomeText = trimmedText(1, WELCOME_TEXT_MAX).refine(
  (welcome) => welcome.includes('{name}'),
  inEnglish('Write a welcome of up to 200 characters with {name} in it.'),
);

const people = z.array(id).max(200);

export const vavadoSettingsRule = z
  .object({
    assignment: z.enum(ORGANIZATION_ASSIGNMENTS),
    /** Who takes part when tickets are shared evenly. */
    teamMembershipIds: people,
    numberInSubject: z.boolean(),
    replyHoldSeconds: z.literal(REPLY_HOLD_CHOICES),
    internalTickets: z.enum(INTERNAL_TICKETS_CHOICES),
    ticketCreatorIds: people,
    moneyViewerIds: people,
    hours: vavadoHoursRule.nullable(),
    staffMailboxes: z.boolean(),
    mailboxesPerPerson: z.int().min(1).max(20),
    approvalsBuiltinOff: z.array(z.enum(APPROVAL_BUILTIN_KINDS)).max(5),
    recessGames: z.boolean(),
    recessBreathe: z.boolean(),
    recessDailyMinutes: z.int().min(5).max(480).nullable(),
    lumra: z.boolean(),
    welcomeText,
    /** The channel that hears of new members. */
    announceTeamJoinsIn: id.nullable(),
  })
  .partial();
export type VavadoSettingsChange = z.output<typeof vavadoSettingsRule>;
