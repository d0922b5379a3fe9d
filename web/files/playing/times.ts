/** Moments and lengths of films and voice notes. */
import { hoursText } from '#web/foundation/countdown.tsx';
import { clamp } from '../numbers.ts';

const whole = (seconds: number) => (Number.isFinite(seconds) ? Math.max(0, Math.floor(seconds)) : 0);
const twoDigits = (value: number) => String(value).padStart(2, '0');

/** "1:05", "1:02:05" */
export const videoTimeText = (seconds: number): string => hoursText(whole(seconds));

export const durationText = (milliseconds: number): string => videoTimeText(milliseconds / 1000);

/** Voice notes are short: there are no hours. */
export function voiceTimeText(seconds: number): string {
  const time = Math.max(0, Math.round(seconds));
  return `${Math.floor(time / 60)}:${twoDigits(time % 60)}`;
}

/** Where a step leads. While the length is not known there is no end. */
export function clampSeek(position: number, step: number, duration: number): number {
  const [from, way] = [position, step].map((value) => (Number.isFinite(value) ? value : 0));
  const end = Number.isFinite(duration) && duration > 0 ? duration : Number.POSITIVE_INFINITY;
  return clamp((from ?? 0) + (way ?? 0), 0, end);
}

/** How far along its line a press lies, from 0 to 1, in the direction in which one reads. */
export function fractionAt(line: Element, clientX: number): number {
  const { left, width } = line.getBoundingClientRect();
  const part = clamp((clientX - left) / (width || 1), 0, 1);
  return getComputedStyle(line).direction === 'rtl' ? 1 - part : part;
}
