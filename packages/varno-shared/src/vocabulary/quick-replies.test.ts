import { expect, test } from 'vitest';
import { isCallNotice, normaliseReplyText } from './quick-replies.ts';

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
