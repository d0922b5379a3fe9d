/*
 * Runs tables of texts and messages through `taggedIn` and `makeQuote`. Tagging cases share one
 * list of people; quoting cases each lay their changes over one plain text message by Ann.
 */
import { expect, test } from 'vitest';
import type { FileInfo } from '../records/files.ts';
import { makeQuote, taggedIn } from './chat-messages.ts';

/**
 * Ann and Anna begin alike, so the longer has to be tried first. The empty name must not be tagged
 * by a bare "@".
 */
const people = ['Ann', 'Anna', 'Ben', 'Ben Marlow', '田中', ''].map((name) => ({ name }));

// A capital, small letter or digit right after a name prevents the tag, but さ does not, as it has
// no case. Names are matched with their capitals.
test.each([
  ['@Anna has it', 'Anna'],
  ['@Ann, @Ben Marlow?', 'Ann, Ben Marlow'],
  ['@Ben’s van, @Ben', 'Ben'],
  ['@Annabel ann@Ann.example', 'Ann'],
  ['@田中さん', '田中'],
  ['@Ben2 @ben @', ''],
])('%j tags %s', (text, tagged) => {
  expect(
    taggedIn(text, people)
      .map(({ name }) => name)
      .join(', '),
  ).toBe(tagged);
});

const author = { membershipId: 'm', name: 'Ann', guest: false, developer: false };
const message = {
  id: 'a',
  seq: 4,
  kind: 'text',
  author,
  deleted: false,
  text: '',
  files: [] as FileInfo[],
} as const;
const file = (more: Partial<FileInfo>): FileInfo => ({
  id: 'f',
  name: 'van.jpg',
  size: 1,
  kind: 'jpeg',
  scan: 'not_scanned',
  viewable: true,
  ...more,
});

// `Who has ` takes 8 of the 140 characters, which leaves 132 for 66 times `it`. Only the fields
// named in an expected quote are compared.
test.each([
  [
    { text: ` Who\n\n has  ${'it'.repeat(90)}` },
    { kind: 'text', snippet: `Who has ${'it'.repeat(66)}`, author: 'Ann' },
  ],
  [{ files: [file({})] }, { kind: 'file', snippet: 'van.jpg', thumb: { fileId: 'f', video: false } }],
  [{ files: [file({}), file({ playable: 'audio' })] }, { kind: 'voice', snippet: '' }],
  [{ gif: {} }, { kind: 'text', snippet: 'GIF' }],
  [
    { text: 'Secret', deleted: true },
    { kind: 'deleted', snippet: '', author: null },
  ],
  [
    { author: null, app: { id: 'x', name: 'Alarm' }, text: 'Fire' },
    { author: 'Alarm', membershipId: null },
  ],
  [{ author: null, kind: 'email', email: { from: 'a@b.example', fromName: '' } }, { author: 'a@b.example' }],
])('%j is quoted as %j', (more, quote) => {
  expect(makeQuote({ ...message, ...more } as Parameters<typeof makeQuote>[0])).toMatchObject(quote);
});

test('a picture that is on its way is not shown yet', () => {
  const files = [file({ arriving: { state: 'arriving', received: 1 } })];
  expect(makeQuote({ ...message, files })).not.toHaveProperty('thumb');
});
