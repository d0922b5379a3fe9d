/*
 * Checks how names and kinds of files determine each other, and which files can go into the CRM.
 */
import { expect, test } from 'vitest';
import { downloadName, type FileKind, kindFromName, splitFileName, splitForCrmFiling } from './files.ts';

test.each([
  ['notes', 'file'],
  ['.pdf', 'pdf'],
  ['tape.TS', 'mpeg'],
  ['photo.heif', 'heic'],
  ['archive.tar.gz', 'file'],
  ['page.sketch', 'file'],
])('takes the kind of "%s" from its ending: %s', (name, kind) => {
  expect(kindFromName(name)).toBe(kind);
});

// Dots at the end go before the usual ending is added; if nothing is left, `file` stands in. Kind
// `file` has no ending to add.
test.each<[string, FileKind, string]>([
  ['report.', 'pdf', 'report.pdf'],
  ['...', 'pdf', 'file.pdf'],
  ['photo.JPG', 'jpeg', 'photo.JPG'],
  ['photo.heic', 'jpeg', 'photo.heic.jpg'],
  ['data.bin', 'file', 'data.bin'],
])('saves "%s" of kind %s as "%s"', (name, kind, saved) => {
  expect(downloadName(name, kind)).toBe(saved);
});

// In `.txt` the ending starts at 0, so the whole name is the stem.
test.each([
  ['.txt', '.txt', ''],
  ['backup.tar.GZ', 'backup.tar', '.GZ'],
  ['notes', 'notes', ''],
])('splits "%s"', (name, stem, ext) => {
  expect(splitFileName(name)).toEqual({ stem, ext });
});

// The last one is an `odt`, which the CRM does not take, yet it counts as there because it has
// `crm`.
test('files in the CRM what it takes and what is all there', () => {
  const files = [
    { id: 'taken', kind: 'pdf', scan: 'clean' },
    { id: 'no place for it', kind: 'odt', scan: 'clean' },
    { id: 'being checked', kind: 'pdf', scan: 'pending' },
    { id: 'on its way', kind: 'pdf', scan: 'clean', arriving: { state: 'arriving', received: 1 } },
    { id: 'there already', kind: 'odt', scan: 'clean', crm: { url: 'https://crm.example/1' } },
  ] as const;
  expect(splitForCrmFiling(files)).toEqual({ toFile: ['taken'], already: ['there already'] });
});
