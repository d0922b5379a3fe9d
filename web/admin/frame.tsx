/*
 * Gathers the voice hook and the clock-in components into one object shaped as FrameParts.
 */
import { useVoiceAvailable } from '#web/foundation/dictation/queries.ts';
import type { FrameParts } from '#web/foundation/feature.ts';
import { ClockInButton, ClockInMenuItem } from './time-tracker/clock-in.tsx';

export const parts: FrameParts = { useVoiceAvailable, ClockInButton, ClockInMenuItem };
