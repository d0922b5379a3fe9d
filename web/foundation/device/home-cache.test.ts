/*
 * Checks that a sidebar comes back only to the person and organization it was written for, within
 * seven days and in a usable shape, and that wiping leaves other keys alone. Every test starts
 * with an empty localStorage, and `now` is passed in where age matters, so no clock is faked.
 */
import { beforeEach, expect, test } from 'vitest';
import type { ChatSidebar } from '#shared/records/chat.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { readHomeCache, wipeHomeCache, writeHomeCache } from './home-cache.ts';

const bakery = 'b'.repeat(36);
const ann = { organizationId: bakery, userId: 'ann' };
const side: ChatSidebar = { channels: [], direct: [], myWork: { notifications: 2 } };

beforeEach(() => localStorage.clear());

test.each([
  ['six days later', ann, 6 * DAY_MS, side],
  ['eight days later', ann, 8 * DAY_MS, undefined],
  ['to a colleague on the same device', { ...ann, userId: 'ben' }, 0, undefined],
  ['in another organization', { ...ann, organizationId: 'c'.repeat(36) }, 0, undefined],
])('what Ann kept is there %s: %#', (_, reader, now, expected) => {
  writeHomeCache(ann, side, { now: 0 });
  expect(readHomeCache(reader, { now })).toEqual(expected);
});

test('what is too long is not kept, and leaves the older entry', () => {
  // Measures the whole entry, not the name alone. With an empty name it gives what surrounds the
  // name, so `longest` brings the entry to exactly 300,000 characters, and one x more makes
  // 300,001.
  const lengthOf = (name: string) => JSON.stringify({ at: 0, userId: 'ann', data: named(name) }).length;
  const named = (name: string) => ({ ...side, groups: [{ id: '', name, conversationIds: [] }] });
  const longest = 'x'.repeat(300_000 - lengthOf(''));
  writeHomeCache(ann, named(longest), { now: 0 });
  writeHomeCache(ann, named(`${longest}x`), { now: 0 });
  expect(readHomeCache(ann, { now: 0 })).toEqual(named(longest));
});

// Each text fails at another step: it does not parse, is no record, has no `at`, has an `at` that
// is no number, or passes age and owner but lacks `direct`.
test.each(['{', 'null', '{}', '{"at":"0"}', '{"at":0,"userId":"ann","data":{"channels":[]}}'])(
  'a broken entry is not used: %s',
  (text) => {
    localStorage.setItem(`varno.home.${bakery}`, text);
    expect(readHomeCache(ann, { now: 0 })).toBeUndefined();
  },
);

test('wiping forgets every organization and nothing else', () => {
  writeHomeCache(ann, side);
  writeHomeCache({ ...ann, organizationId: 'c'.repeat(36) }, side);
  localStorage.setItem('varno.sidebar.width', '300');
  wipeHomeCache();
  expect(Object.keys(localStorage)).toEqual(['varno.sidebar.width']);
});
