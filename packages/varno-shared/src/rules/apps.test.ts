/*
 * Checks the rules for apps and their slash-free command names: what is tidied on the way in, and
 * what is refused with which message. The refusals reuse one valid command and change a single
 * part of it.
 */
import { expect, test } from 'vitest';
import type { z } from 'zod';
import * as apps from './apps.ts';
import { applyRule } from './form.ts';

const command = { name: 'lead', description: 'Look up a lead', url: 'https://example.com/lead' };
const fullAddress = 'Enter a full address, starting with https://';
const commandName = 'Use 2 to 32 small letters, numbers, - or _, starting with a letter.';

test('a command is known by small letters and runs without text', () => {
  // ` Lead ` comes out as `lead`, so spaces and capitals are put right before the name is judged,
  // not refused.
  expect(applyRule(apps.newCommandRule, { ...command, name: ' Lead ' })).toEqual({
    ok: true,
    value: command,
  });
  expect(applyRule(apps.runCommandRule, { name: 'LEAD' })).toEqual({
    ok: true,
    value: { name: 'lead', text: '' },
  });
});

// The name lengths lie just outside the range, at 1 and 33. The file address does have a scheme,
// yet gets the same message as a bare host.
test.each<[string, z.ZodType, unknown, string, string]>([
  ['an app without a name', apps.newAppRule, { name: '  ' }, 'name', 'Give the app a name.'],
  ['a short command', apps.newCommandRule, { ...command, name: 'a' }, 'name', commandName],
  ['a long command', apps.newCommandRule, { ...command, name: 'a'.repeat(33) }, 'name', commandName],
  ['a bare host', apps.appChangesRule, { eventsUrl: 'example.com' }, 'eventsUrl', fullAddress],
  ['an empty address', apps.appChangesRule, { eventsUrl: '' }, 'eventsUrl', fullAddress],
  ['a file', apps.newCommandRule, { ...command, url: 'file:///etc/passwd' }, 'url', fullAddress],
])('refuses %s', (_, rule, value, path, message) => {
  expect(applyRule(rule, value)).toEqual({ ok: false, failures: [{ path, message }] });
});
