import { expect, test } from 'vitest';
import { isNoReplyAddress } from './emails.ts';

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
