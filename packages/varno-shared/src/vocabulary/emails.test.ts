/*
 * Checks which addresses count as reading no replies, and how a subject becomes a PDF's name.
 */
import { expect, test } from 'vitest';
import { isNoReplyAddress, pdfFileName } from './emails.ts';

// Only the part before "@" counts, and a separator must follow the known word: `noreplyteam` has
// none.
test.each([
  [' NoReply@example.com ', true],
  ['do-not-reply+tag@example.com', true],
  ['bounces_x.y@example.com', true],
  ['noreplyteam@example.com', false],
  ['replies@example.com', false],
  ['ann@noreply.example.com', false],
])('%s reads no replies: %s', (address, expected) => {
  expect(isNoReplyAddress(address)).toBe(expected);
});

test.each([
  ['Re: Invoice 12/3?', 'Re Invoice 12 3.pdf'],
  [null, 'Email.pdf'],
  [' \n ', 'Email.pdf'],
])('the PDF of “%s” is called %s', (subject, name) => {
  expect(pdfFileName(subject)).toBe(name);
});
