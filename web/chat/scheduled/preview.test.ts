/*
 * Checks the one-line preview: white space is joined, long text is cut, and attachments are
 * counted where no words are left.
 */
import { expect, test } from 'vitest';
import type { FileInfo, TempLink } from '#shared/records/files.ts';
import { scheduledPreviewText } from './preview.ts';

/**
 * Empty objects are enough, since only the lengths of the lists count.
 */
const [file, link] = [{} as FileInfo, {} as TempLink];

test.each([
  [' Who\n has  it ', [], [], 'Who has it'],
  ['a'.repeat(60), [], [], 'a'.repeat(60)],
  ['a'.repeat(61), [], [], `${'a'.repeat(60)}…`],
  ['', [file], [], '1 file'],
  [' ', [file], [link], '2 files'],
  ['', [], [], 'GIF'],
])('%j is told as %4$j', (text, files, links, expected) => {
  expect(scheduledPreviewText({ text, files, links })).toBe(expected);
});
