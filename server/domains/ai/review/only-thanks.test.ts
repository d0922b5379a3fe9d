/*
 * Runs `isOnlyThanks` over two lists of e-mail texts, with the same names for all: those of the
 * first must count as nothing but thanks, those of the second must keep their ticket open.
 */
import { expect, test } from 'vitest';
import { isOnlyThanks } from './only-thanks.ts';

const names = ['Tom Hill', 'Nora Finch', 'Marlow & Finch'];

test.each([
  'Thanks!',
  'Hi Nora,\n\nthank you so much for the quick reply.\n\nBest regards,\nTom Hill\nHead of Operations\nLakeside Ltd\n+44 20 7946 0018',
  'Perfect, thanks again Nora. Have a great weekend!\n\nSent from my iPhone',
  'Thanks a lot\nTom\n-- \nWe grow trees.',
  '🙏👍',
  'Vielen Dank für die schnelle Antwort!\nViele Grüße\nTom\n\nAm Di., 3. März um 09:12 schrieb Nora Finch:',
  'Merci beaucoup, bonne journée !',
  '早速のご返信ありがとうございます。',
  'شكراً جزيلاً',
  'बहुत बहुत धन्यवाद',
  '정말 감사합니다!',
])('is over: %#', (text) => {
  expect(isOnlyThanks(text, names)).toBe(true);
});

// Each has something that must tip it over: a leftover word, a question, a sentence below the
// name, no thanks at all, or too great a length.
test.each([
  'Thanks, but it still leaks',
  'Thanks!\nBut it still leaks',
  'Thanks!\n\nBest regards,\nTom\n\nPS: it still leaks',
  'Thanks,\nTom\nIt leaks again',
  'Thank you. When will you come?',
  'Thank you in advance',
  'Perfect',
  'Danke, aber es tropft noch',
  'ありがとうございます。まだ漏れています。',
  `Thanks ${'very much '.repeat(100)}`,
  '',
  `${'thanks '.repeat(50_000)}x`,
])('still wants something: %#', (text) => {
  expect(isOnlyThanks(text, names)).toBe(false);
});
