/*
 * Checks how plain text e-mails are parted, through `splitQuoted` for what shows at first and
 * `ownText` for the sender's words alone. Hand-written mails cover folding, answers between quotes
 * and lookalike headers, and the samples then try the heads of each language. A last test bounds
 * the time for very long input.
 */
import { expect, test } from 'vitest';
import { quoteSamples } from './quote-samples.ts';
import { ownText, splitQuoted } from './quoted-text.ts';

const wrote = 'On 3 June 2024, Ann wrote:';
/**
 * Thirty quoted lines, above the limit of 10 for a question, so they fold even with an answer
 * below.
 */
const long = '> Can you?\n'.repeat(30);

// A null in the last column means that nothing folds and the whole text stays fresh.
test.each([
  ['a mail program’s own line', `Yes\n\n${wrote}\n> Can you?`, 'Yes'],
  ['the same as the first line', `${wrote}\nYes`, null],
  ['marks up to the end', 'Yes\n> Can you?\n\n> Ann', 'Yes'],
  ['marks with an answer below', '> Can you?\n> Soon?\nYes', null],
  ['an answer between marks', 'Hi\n> Can you?\nYes\n> Soon?', 'Hi\n> Can you?\nYes'],
  ['dashes', 'Yes\n-----Original Message\nCan you?', 'Yes'],
  ['dashes on both sides', 'Yes\n-----Original Message-----\nFrom: Ann\n', 'Yes'],
  [
    'nothing where all was passed on',
    '-------- Forwarded Message --------\nFrom: a\nDate: b\nTo: c\nSubject: d\n\nOld',
    null,
  ],
  [
    'nothing where only a signature stands above what was passed on',
    '-- \nKim\n\n-------- Forwarded Message --------\nFrom: a\nDate: b\nTo: c\nSubject: d\n\nOld',
    null,
  ],
  [
    'a line over a header',
    'Yes\n\n________\nFrom: a\nSent: b\nTo: c; d@e.example;\n f\nSubject: g\nOld',
    'Yes',
  ],
])('earlier messages begin at %s', (_, text, fresh) => {
  const parts = splitQuoted(text);
  expect(parts).toEqual({ fresh: fresh ?? text, earlier: fresh === null ? null : expect.any(String) });
  // The folded part must reach the end unbroken, including empty lines between two quoted ones.
  if (parts.earlier) expect(text.endsWith(parts.earlier)).toBe(true);
});

// The third column is what shows, the fourth what `ownText` answers. They differ where a short
// question stays visible above its answer but is not the sender's. A null falls back to the column
// before it, then to the whole text.
test.each([
  ['below a long message', `${wrote}\n${long}\nYes`, 'Yes', 'Yes'],
  ['around it', `Hi\n${wrote}\n${long}Yes\n-- \nKim`, 'Hi\nYes\n-- \nKim', 'Hi\nYes\n-- \nKim'],
  ['above and in the signature', `Yes\n> Soon?\n-- \nKim`, 'Yes\n-- \nKim', 'Yes\n-- \nKim'],
  [
    'below each question',
    `${wrote}\n> Which day?\n\nTuesday.\n> When?\nAt 10.\n\n> Ann`,
    `${wrote}\n> Which day?\n\nTuesday.\n> When?\nAt 10.`,
    'Tuesday.\nAt 10.',
  ],
  ['like a header', 'From: Bonn\nTo: Ulm\nWe have a piano', null, null],
  [
    'like a header, above one',
    'From: Bonn\nTo: Ulm\nA piano\n\nVon: a\nDatum: b\nAn: c\nBetreff: d\nOld',
    'From: Bonn\nTo: Ulm\nA piano',
    null,
  ],
  [
    'of what others wrote',
    'Hi\nAm 3. Juni schrieb mir Ihre Kollegin:\nSie kommen am Montag.\nNobody came!',
    null,
    null,
  ],
  ['below a date', `See you on 3 June 2024\n${wrote}\n> Can you?`, 'See you on 3 June 2024', null],
])('what customers write %s shows, and is theirs', (_, text, fresh, own) => {
  expect(splitQuoted(text).fresh).toBe(fresh ?? text);
  expect(ownText(text)).toBe(own ?? fresh ?? text);
});

const heads = Object.entries(quoteSamples).flatMap(([language, samples]) =>
  samples.map((head) => [language, head.join('\n')] as const),
);
// No line below the head begins with ">", so only a head that counts as certain takes the rest of
// the text with it.
test.each(heads)('an earlier message is known in %s: %s', (_, head) => {
  expect(ownText(`Thanks, see you at 10:30.\n\n${head}\n\nYou can cancel until Friday.`)).toBe(
    'Thanks, see you at 10:30.',
  );
});

test('a long text takes no longer than its length', () => {
  const start = performance.now();
  // The last line is far over the 400 characters a head may have, so it is passed over before the
  // patterns run.
  splitQuoted(`${'> >\n'.repeat(50_000)}On ${'wrote: '.repeat(20_000)}`);
  // Each header attempt ends at the next "From:", after two or three lines.
  splitQuoted('From: a\nTo: b\n'.repeat(30_000));
  expect(performance.now() - start).toBeLessThan(2000);
});
