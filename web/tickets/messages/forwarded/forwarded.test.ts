/*
 * Checks the two readers of plain text, the one that takes a forwarded e-mail apart and the one
 * that finds the fields of a form. The cases pin what each must refuse as well as what it accepts,
 * and the last test bounds the time both need for very long, repetitive texts.
 */
import { expect, test } from 'vitest';
import { splitFieldBlocks } from './field-blocks.ts';
import { parseForwardedEmail } from './parse-forwarded.ts';

const MARK = '---------- Forwarded message ---------';

test('a forwarded email is read, whatever its program made of the header', () => {
  // Several troubles in one text: a sender broken over two lines, Sent in place of Date, and runs
  // of blank lines that must shrink to one.
  const text = `See below\r\n\r\n${MARK}\r\nFrom: "Helen Ashworth"\r\n<helen@mail.example>\r\nSent: Monday\r\nTo: us\r\nSubject: A leak\r\n\r\n\r\nThere is  \r\n\r\n\r\n\r\na leak.`;
  expect(parseForwardedEmail(text)).toEqual({
    note: 'See below',
    from: { name: 'Helen Ashworth', email: 'helen@mail.example' },
    date: 'Monday',
    subject: 'A leak',
    body: 'There is\n\na leak.',
  });
  // Here the whole header is on one line, so each value has to end where the next label begins.
  const oneLine = parseForwardedEmail(`Begin forwarded message:\n\nFrom: Helen Date: 3 June To: us\n\nHi`);
  expect(oneLine).toMatchObject({ from: { name: 'Helen' }, date: '3 June' });
});

// Each breaks one condition of a forward. The long text has 649 characters once trimmed, over the
// 600 that a note may have.
test.each([
  ['prose after the mark', `${MARK}\nHello\nFrom: Helen`],
  ['a long text above it', `${'word '.repeat(130)}\n${MARK}\nFrom: Helen\n\nHi`],
  ['no sender', `${MARK}\nTo: us\n\nHi`],
  ['no mark', 'From: Helen\n\nHi'],
])('%s: not a forward', (_, text) => {
  expect(parseForwardedEmail(text)).toBeNull();
});

// A number stands for a list with so many fields, a string for a text. Two fields are too few for
// a list, and a value of 502 characters is one too long, which leaves only two in the last case.
test.each([
  ['Name: Ann\nPhone: 1\n\nTown: York\nhttps: //x', [3, 'https: //x']],
  ['Name: Ann\nPhone: 1', ['Name: Ann\nPhone: 1']],
  ['Hello\n\nName： Ann\nPhone: 1\nTown: York\n\n\nWhen: now', ['Hello', 3, 'When: now']],
  [`Name: Ann\nPhone: 1\nTown: ${'x'.repeat(502)}`, [expect.stringContaining('Name: Ann')]],
])('the lines of a form: %j', (text, blocks) => {
  const found = splitFieldBlocks(text);
  expect(found.map((block) => (block.kind === 'text' ? block.text : block.fields.length))).toEqual(blocks);
});

test('endless texts do not keep anybody waiting', () => {
  const start = performance.now();
  // Pieces that the patterns can begin to match again and again without an end, which is where a
  // careless pattern becomes slow. The limit is for all of them together.
  for (const piece of [' ', '-', 'a ', '<', 'a:', 'a: b\n', 'From: ', '\n', '@a.']) {
    const text = piece.repeat(300_000 / piece.length);
    parseForwardedEmail(`${MARK}\nFrom: ${text}\n\n${text}x`);
    parseForwardedEmail(text);
    splitFieldBlocks(text);
  }
  expect(performance.now() - start).toBeLessThan(8000);
});
