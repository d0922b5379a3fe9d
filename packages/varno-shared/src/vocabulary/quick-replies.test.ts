/*
 * Pins down how reply texts are normalised, which texts count as call notices, and how a sent text
 * is graded against the suggested one. Grading compares normalised texts, so the first table also
 * underlies the last.
 */
import { expect, test } from 'vitest';
import { gradeTextChange, isCallNotice, normaliseReplyText } from './quick-replies.ts';

test.each([
  ['Café, OK!', 'cafe ok'],
  ['Don’t  worry', 'dont worry'],
  ['👍 👍', '👍👍'],
])('%s is compared as %s', (text, normal) => {
  expect(normaliseReplyText(text)).toBe(normal);
});

test.each([
  ['Ann started a call.', true],
  ['started a call', true],
  ['Ann started a call about rent', false],
  ['Ann restarted a call', false],
  ['Rent talk. Open it in Halvo Varno to join.', true],
  ['Ann is hosting a meeting: Rent', true],
  ['Ann was hosting a meeting: Rent', false],
  ['Ann\nis waiting for you in the meeting: Rent', true],
  ['Hello,\nAnn is hosting a meeting: Rent', false],
])('whether "%s" is a call notice: %s', (text, notice) => {
  expect(isCallNotice(text)).toBe(notice);
});

/**
 * With nine words, three replaced give 3 / 9 = 0.33, just within the 0.34 limit for `light`; four
 * give 0.44.
 */
const nine = 'one two three four five six seven eight nine';
test.each([
  ['Thanks, I’ll check!', 'thanks ill check', 'as_is'],
  ['👍 👍', '👍👍', 'as_is'],
  ['👍', '🎉', 'rewritten'],
  ['OK', 'No', 'rewritten'],
  ['We come on Monday', 'We come on Tuesday then', 'rewritten'],
  ['We will come by on Monday', 'We will come by on Tuesday', 'light'],
  [nine, nine.replace('one two three', 'a b c'), 'light'],
  [nine, nine.replace('one two three four', 'a b c d'), 'rewritten'],
  ['x'.repeat(300), `${'x'.repeat(250)}y`, 'as_is'],
])('“%s” sent as “%s” is %s', (suggested, sent, grade) => {
  // The last row is `as_is` because both texts are cut to 200 characters before they are compared.
  expect(gradeTextChange(suggested, sent)).toBe(grade);
});
