/*
 * Tests the building blocks that the other rules are made of, each through `applyRule`. One table
 * gives the cleaned value that should come back, the next lists values that must be refused, and
 * the last test looks at the path of a failure.
 */
import { describe, expect, test } from 'vitest';
import { z } from 'zod';
import * as form from './form.ts';

/**
 * A UUID of version 1, as the third group begins with 1; `id` must not insist on one version.
 */
const someId = '7d444840-9dc0-11d1-b245-5ffdce74fad2';

describe('shared forms', () => {
  // Each emoji is two UTF-16 units, so 100 of them just fill a limit of 200. The first row has 201
  // units before trimming and 199 after it.
  test.each<[string, z.ZodType, unknown, unknown]>([
    ['trims before it counts', form.trimmedText(1, 200), ` ${'a'.repeat(199)} `, 'a'.repeat(199)],
    ['counts UTF-16 units', form.trimmedText(1, 200), '😀'.repeat(100), '😀'.repeat(100)],
    ['an empty optional text is null', form.optionalText(5), '  ', null],
    ['an optional text may be absent', form.optionalText(5), undefined, undefined],
    ['an address in lower case', form.emailAddress, ' Ann@Example.COM ', 'ann@example.com'],
    ['a plain address keeps its case', form.plainEmailAddress, ' Ann@Example.COM ', 'Ann@Example.COM'],
    ['an address of an umlaut domain', form.emailAddress, 'a&b@müller.de', 'a&b@müller.de'],
    ['a time with an offset', form.time, '2027-01-01T09:00:00+05:30', '2027-01-01T09:00:00+05:30'],
    ['a UTC time', form.utcTime, '2027-01-01T09:00:00.000Z', '2027-01-01T09:00:00.000Z'],
    ['a count from text', form.countFromText({ least: 1, most: 9 }), '7', 7],
    ['a default count', form.countFromText({ least: 1, most: 9, byDefault: 5 }), undefined, 5],
    ['an id of any version', form.id, someId, someId],
    ['drops unlisted keys', z.object({ a: z.string() }), { a: 'x', b: 1 }, { a: 'x' }],
  ])('%s', (_, rule, value, cleaned) => {
    expect(form.applyRule(rule, value)).toEqual({ ok: true, value: cleaned });
  });

  // The same 100 emojis break a limit of 150, which they would pass if code points were counted. A
  // default replaces only a missing or empty count, so '0' is still refused. An empty count would
  // convert to 0 and pass its bounds if it were not turned into undefined first.
  test.each<[string, z.ZodType, unknown]>([
    ['only spaces', form.trimmedText(1, 200), '   '],
    ['too many units', form.trimmedText(1, 150), '😀'.repeat(100)],
    ['an offset in a UTC time', form.utcTime, '2027-01-01T09:00:00+05:30'],
    ['a bare day as a time', form.time, '2027-01-01'],
    ['a count below its bound', form.countFromText({ least: 1, most: 9, byDefault: 5 }), '0'],
    ['a broken count', form.countFromText({ least: 1, most: 9 }), '2.5'],
    ['a missing count without default', form.countFromText({ least: 0, most: 9 }), undefined],
    ['an empty count', form.countFromText({ least: 0, most: 9 }), ''],
    ['a script as address', form.webUrl(100), 'javascript:alert(1)'],
    ['two addresses in one', form.emailAddress, 'ann,eve@evil.example'],
    ['an address without its ending', form.emailAddress, 'anna@gmail'],
    ['an address with two dots', form.emailAddress, 'a@b..de'],
    ['an address at a hyphen', form.emailAddress, 'a@-.de'],
    ['a short client key', form.clientKey, 'abc'],
  ])('refuses %s', (_, rule, value) => {
    expect(form.applyRule(rule, value).ok).toBe(false);
  });

  test('tells the path of each failure', () => {
    const rule = z.object({ cc: z.array(form.emailAddress) });
    // The first address is valid, so the index in the path has to be 1.
    const result = form.applyRule(rule, { cc: ['a@b.co', 'nobody'] });
    // The check of `ok` lets the compiler see `failures`; if the rule passed, false would be
    // compared and the test would fail.
    expect(!result.ok && result.failures.map(({ path }) => path)).toEqual(['cc.1']);
  });
});
