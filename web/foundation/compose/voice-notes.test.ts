/*
 * Checks the file name, the clock text and the error messages of voice notes, without recording
 * anything.
 */
import { expect, test } from 'vitest';
import { minutesText } from '../countdown.tsx';
import { microphoneErrorText, voiceNoteFileName } from './voice-notes.ts';

test('a voice note is named by its time on the clock', () => {
  // Months count from 0, so 2 is March; single digits get a leading zero.
  expect(voiceNoteFileName(new Date(2026, 2, 7, 9, 5), 'm4a')).toBe('Voice note 2026-03-07 09.05.m4a');
  expect([7, 65, 300].map(minutesText)).toEqual(['0:07', '1:05', '5:00']);
});

test.each([
  ['NotAllowedError', 'did not allow'],
  ['OverconstrainedError', 'No microphone'],
  ['AbortError', 'could not start'],
])('%s is told as "%s"', (name, text) => {
  expect(microphoneErrorText(new DOMException('', name))).toContain(text);
});
