/*
 * Rules for marking notifications as read and for changing their settings. `satisfies` ties the
 * settings' fields to `NotificationSettings`, so a setting added there without a rule here fails
 * the type check. `partial` then lets a request carry just what changes.
 */
import { z } from 'zod';
import type { NotificationSettings } from '../records/notifications.ts';
import {
  DIGEST_DELAY_MINUTES,
  NOTIFICATION_KINDS,
  POPUP_STAY_SECONDS,
  TONE_IDS,
} from '../vocabulary/notifications.ts';
import { id, text, time } from './form.ts';

/**
 * The first shape that fits wins: with valid `ids` and `all` together, `all` is stripped and the
 * listed ones remain.
 */
export const markReadRule = z.union([
  z.object({ ids: z.array(id).min(1).max(200) }),
  z.object({ all: z.literal(true) }),
]);
export type MarkRead = z.output<typeof markReadRule>;

/**
 * Minutes since midnight: 22:30 is 22 × 60 + 30 = 1350, and 1440 is refused. The start and end of
 * the quiet time are not compared with each other.
 */
const minuteOfDay = z.int().min(0).max(1439);
const tone = z.enum(TONE_IDS);

/** PUT /notifications/settings: what changes, all else stays. */
export const notificationSettingsRule = z
  .object({
    pausedUntil: time.nullable(),
    pushOff: z.array(z.enum(NOTIFICATION_KINDS)).max(50),
    preview: z.enum(['full', 'name', 'none']),
    whileActive: z.enum(['wait', 'now', 'never']),
    popups: z.boolean(),
    popupStyle: z.enum(['own', 'system']),
    popupStaySec: z.literal(POPUP_STAY_SECONDS),
    popupFullScreen: z.boolean(),
    newTicketMailboxes: z.array(id).max(1000).nullable(),
    sound: z.boolean(),
    tone,
    toneTickets: tone.nullable(),
    toneChannels: tone.nullable(),
    toneDirect: tone.nullable(),
    quiet: z.boolean(),
    quietFrom: minuteOfDay,
    quietTo: minuteOfDay,
    quietDays: z.int().min(0).max(127),
    timeZone: text(1, 64).nullable(),
    urgentThrough: z.boolean().nullable(),
    email: z.boolean(),
    emailDelayMin: z.literal(DIGEST_DELAY_MINUTES),
  } satisfies Record<keyof NotificationSettings, z.ZodType>)
  .partial();
export type NotificationSettingsChange = z.output<typeof notificationSettingsRule>;
