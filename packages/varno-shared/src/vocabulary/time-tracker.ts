/** The team's time tracker, Halvo Time: who is at work, and why connecting it came to nothing. English in every language. */
import { inEnglish } from '../words.ts';

export const timeStatuses = ['on_clock', 'on_break', 'on_leave', 'off'] as const;
export type TimeStatus = (typeof timeStatuses)[number];

export const timeStatusLabels: Record<TimeStatus, string> = {
  on_clock: inEnglish('On the clock'),
  on_break: inEnglish('On break'),
  on_leave: inEnglish('On leave'),
  off: inEnglish('Off'),
};

/** What a browser comes back with when connecting did not work. */
export const timeConnectErrorCodes = [
  'denied',
  'expired',
  'invalid_code',
  'unreachable',
  'not_allowed',
  'signed_out',
] as const;
export type TimeConnectError = (typeof timeConnectErrorCodes)[number];

export const TIME_KEY_PREFIX = 'time_';
