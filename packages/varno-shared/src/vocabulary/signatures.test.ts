/*
 * Checks how a signature joins a reply, how phone numbers and websites become links, and how a
 * member's name in a shared signature is found and replaced by the name field.
 */
import { expect, test } from 'vitest';
import * as signatures from './signatures.ts';

test('a signature follows the reply in both forms', () => {
  const signature = { text: 'Ann', html: '<b>Ann</b>' };
  // Three breaks in a row end a paragraph in the HTML while a single one stays inside it; the
  // plain text keeps its "\r\n" untouched.
  const { text, html } = signatures.appendSignature('Hi <you>\r\nthere\r\n\r\n\r\nBye', signature);
  expect(text).toBe('Hi <you>\r\nthere\r\n\r\n\r\nBye\n\n--\nAnn');
  expect(html).toContain(
    '<p style="margin:0 0 1em 0">Hi &lt;you&gt;<br>there</p><p style="margin:0 0 1em 0">Bye</p>' +
      '<div style="margin-top:20px"><b>Ann</b></div>',
  );
  // Ready-made HTML goes in unescaped; the plain reply then only decides the direction.
  expect(signatures.appendSignature('Hi', signature, '<i>Hi</i>').html).toContain('"><i>Hi</i><div');
  expect(signatures.appendSignature('مرحبا Ann', signature, '<i>…</i>').html).toContain(
    '"><div dir="rtl"><i>…</i></div><div style="margin-top:20px"><b>Ann</b></div>',
  );
});

test.each([
  ['+1 (604) 555-0100 ext. 22', 'tel:+16045550100'],
  ['604.555.0100 X3', 'tel:6045550100'],
])('%s dials %s', (phone, link) => {
  expect(signatures.phoneLink(phone)).toBe(link);
});

test('a website gets its scheme for the link and loses it for the eye', () => {
  expect(signatures.websiteLink('example.com')).toBe('https://example.com');
  expect(signatures.websiteLink('HTTP://example.com')).toBe('HTTP://example.com');
  expect(signatures.shownWebsite('https://example.com/')).toBe('example.com');
});

// Matches ignore case, yet the result is the trimmed name from the list, not the signature's
// spelling. Unescaped, the brackets in "J. (Jo)" would form a group and miss the text.
test.each([
  ['the longest name', 'Regards,\nann lee', ['Ann', ' Ann Lee '], 'Ann Lee'],
  ['no short name', 'Bo', ['Bo'], null],
  ['no part of a word', 'Annex, Joann', ['Ann'], null],
  ['no part of a word of another script', 'रामा', ['राम'], null],
  ['signs as they are', 'J. (Jo) Doe', ['J. (Jo)', 'J+ .Jo.'], 'J. (Jo)'],
])('finds %s in a signature', (_, signature, names, found) => {
  expect(signatures.findNameInSignature(signature, names)).toBe(found);
});

test('every mention of a name becomes the field', () => {
  const text = 'Ann | ANN@example.com | Joann';
  expect(signatures.putNameFieldInSignature(text, ' Ann ')).toBe('{name} | {name}@example.com | Joann');
  // A blank name must change nothing: an empty pattern would match between signs and spaces.
  expect(signatures.putNameFieldInSignature(text, ' ')).toBe(text);
});
