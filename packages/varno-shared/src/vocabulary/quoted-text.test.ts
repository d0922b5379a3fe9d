import { expect, test } from 'vitest';
import { splitQuoted } from './quoted-text.ts';

const wrote = 'On 3 June 2024, Ann wrote:';

test.each([
  ['a mail program’s own line', `Yes\n\n${wrote}\n> Can you?`, 'Yes'],
  ['the same as the first line', `${wrote}\nYes`, null],
  ['marks up to the end', 'Yes\n> Can you?\n\n> Ann', 'Yes'],
  ['marks with an answer below', '> Can you?\n> Soon?\nYes', null],
  ['an answer between marks', 'Hi\n> Can you?\nYes\n> Soon?', 'Hi\n> Can you?\nYes'],
  ['dashes', 'Yes\n-----Original Message\nCan you?', 'Yes'],
  ['dashes on both sides', 'Yes\n-----Original Message-----\nFrom: Ann\n', 'Yes\n-----Original Message-----'],
])('earlier messages begin at %s', (_, text, fresh) => {
  const parts = splitQuoted(text);
  expect(parts).toEqual({ fresh: fresh ?? text, earlier: fresh === null ? null : expect.any(String) });
  if (parts.earlier) expect(text.endsWith(parts.earlier)).toBe(true);
});

test('a long text takes no longer than its length', () => {
  const start = performance.now();
  splitQuoted(`${'> >\n'.repeat(50_000)}On ${'wrote: '.repeat(20_000)}`);
  expect(performance.now() - start).toBeLessThan(200);
});
