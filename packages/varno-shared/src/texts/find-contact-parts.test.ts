/*
 * Checks how text is cut into plain words, web addresses, e-mail addresses and phone numbers. Most
 * cases go through `targets`, which shows what each part opens, so one list tells both where the
 * cuts are and which address was made.
 */
import { expect, test } from 'vitest';
import { findContactParts, findEmailPhoneParts } from './find-contact-parts.ts';

/** The address that each part opens; texts as they are. */
const targets = (text: string) =>
  findContactParts(text).map((part) => {
    if (part.type === 'link') return part.href;
    if (part.type === 'email') return part.mailto;
    return part.type === 'phone' ? part.tel : part.v;
  });

test('a text is cut into parts as they were written', () => {
  expect(findContactParts('Ben (ben@a.example), www.a.example or 415-555-2671, ext. 7.')).toEqual([
    { type: 'text', v: 'Ben (' },
    { type: 'email', v: 'ben@a.example', mailto: 'mailto:ben@a.example' },
    { type: 'text', v: '), ' },
    { type: 'link', v: 'www.a.example', href: 'https://www.a.example' },
    { type: 'text', v: ' or ' },
    { type: 'phone', v: '415-555-2671, ext. 7', tel: 'tel:+14155552671,7' },
    { type: 'text', v: '.' },
  ]);
  // An empty text gives no parts at all, not one empty part.
  expect(findContactParts('')).toEqual([]);
  expect(findEmailPhoneParts('www.a.example')).toEqual([{ type: 'text', v: 'www.a.example' }]);
});

// The separators may be dots, spaces, no-break spaces or long dashes, and the 1 in front may be
// missing. Each way gives the same ten digits after +1, with the extension behind a comma.
test.each([
  ['(415) 555-2671 x 12', 'tel:+14155552671,12'],
  ['( 415 )5552671 Extension12', 'tel:+14155552671,12'],
  ['+1 415.555.2671', 'tel:+14155552671'],
  ['1–415—555\u00a02671', 'tel:+14155552671'],
])('%s is a phone number', (text, tel) => {
  expect(targets(text)).toEqual([tel]);
});

// A refused number is not cut out, so the whole text comes back as one part. Some rows fail by
// their own digits, such as 911 as the area or 495 with its 9 in the middle, others by what
// touches them, such as # before or a letter after.
test.each([
  '911-555-1234',
  '415-911-1234',
  '495-555-1234',
  '115-555-1234',
  '12415-555-2671',
  '12 415-555-2671',
  '#415-555-2671',
  '$4155552671',
  'id=4155552671',
  'я4155552671',
  '+44 415 555 2671',
  '415-555-2671a',
  '415-555-26712',
  '415-555-2671-3',
  '415-555-2671 x1234567',
  '4155 5526 7141 5555',
])('%s is no phone number', (text) => {
  expect(targets(text)).toEqual([text]);
});

// The first match is (911)415-5552, refused for its 911. The search goes on one character later
// and finds 415-5552671; going on behind the refused match would leave only 671.
test('a number that begins within what was none is found', () => {
  expect(targets('(911)415-5552671')).toEqual(['(911)', 'tel:+14155552671']);
});

test.each([
  ['See <https://a.example/b>.', ['See ', 'https://a.example/b', '.']],
  ['<\u00a0\r\nhttps://a.example\n>', ['https://a.example']],
  ['<https://a.example', ['<', 'https://a.example']],
  ['(https://a.example/b)', ['(', 'https://a.example/b', ')']],
  ['https://a.example/b_(c)).', ['https://a.example/b_(c)', ').']],
  ['HTTP://a.example?!', ['HTTP://a.example', '?!']],
  ['请看Www.a.example', ['请看', 'https://Www.a.example']],
  ['www.abc', ['www.abc']],
  ['Type https:// first', ['Type https:// first']],
  ['xhttps://a.example @www.a.example', ['xhttps://a.example @www.a.example']],
])('web addresses in %j', (text, parts) => {
  expect(targets(text)).toEqual(parts);
});

// Chinese or Korean letters may touch an address, but Latin ones such as é may not. A second @ on
// either side refuses it, and the last part needs two letters.
test.each([
  ['Ben.M+a%b@mail.a-b.example.', ['mailto:Ben.M+a%b@mail.a-b.example', '.']],
  ['x@www.a.example', ['mailto:x@www.a.example']],
  ['请写信给ben@a.example谢谢', ['请写信给', 'mailto:ben@a.example', '谢谢']],
  ['ben@a.example으로', ['mailto:ben@a.example', '으로']],
  ['ben@a.e', ['ben@a.e']],
  ['ben.@a.example', ['ben.@a.example']],
  ['.ben@a.example', ['.ben@a.example']],
  ['rené@a.example élan@a.example', ['rené@a.example élan@a.example']],
  ['a@b@c.example', ['a@b@c.example']],
  ['a@b.example@c', ['a@b.example@c']],
  ['a@-b.example', ['a@-b.example']],
])('e-mail addresses in %j', (text, parts) => {
  expect(targets(text)).toEqual(parts);
});
