/*
 * Runs soundVerdict over pairs of readings and compares the whole answer, so a row that expects
 * null fails if an object with two true values comes back. Each row changes one or a few fields of
 * the same two readings, which keeps visible what the verdict depends on.
 */
import { expect, test } from 'vitest';
import type { SoundStats } from '../media/call-media.ts';
import { soundVerdict } from './sound-check.ts';

/**
 * From well to later both counts rise by 50. In the row with sent 3 the count falls below 10,
 * which says nothing about sending, so it counts as true.
 */
const well: SoundStats = { micOn: true, sent: 10, others: 1, received: 20 };
const later: SoundStats = { micOn: true, sent: 60, others: 1, received: 70 };

test.each<[string, SoundStats | null, SoundStats | null, ReturnType<typeof soundVerdict>]>([
  ['both grow', well, later, { sent: true, heard: true }],
  ['nothing leaves', well, { ...later, sent: 10 }, { sent: false, heard: true }],
  ['nothing comes', well, { ...later, received: 20 }, { sent: true, heard: false }],
  ['a first reading tells nothing', null, later, null],
  ['somebody came meanwhile', well, { ...later, others: 2 }, null],
  ['muted meanwhile', well, { ...later, micOn: false }, null],
  ['a new connection counts anew', well, { ...later, sent: 3 }, { sent: true, heard: true }],
  ['muted and alone', { ...well, micOn: false, others: 0 }, { ...well, micOn: false, others: 0 }, null],
  [
    'alone, nothing can be known',
    { ...well, sent: null, others: 0, received: null },
    { ...well, sent: null, others: 0, received: null },
    null,
  ],
  [
    'the others speak into a dead connection',
    { ...well, received: null },
    { ...later, received: null },
    { sent: true, heard: true },
  ],
])('%s', (_, before, now, verdict) => {
  expect(soundVerdict(before, now)).toEqual(verdict);
});
