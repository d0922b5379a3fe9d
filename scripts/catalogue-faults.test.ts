/*
 * Runs `translationFaults` on pairs of a key and a text. The first table must come back without a
 * fault, the second with one.
 */
import { expect, test } from 'vitest';
import { translationFaults } from './catalogue-faults.ts';

test.each([
  ['{who} changed it to {status}', '{status}: {who}'],
  [' and ', 'と'],
  [' and ', ' و'],
  [', and {n} more', ' und {n} weitere'],
  ['Sound: ', '声音：'],
  ['“', '« '],
  ['” to Voice', ' » à Voix'],
  [': v1 is', ' : v1 est'],
])('%j may read %j', (key, text) => {
  expect(translationFaults(key, text)).toEqual([]);
});

// Exactly one fault is expected, so a pair may break a single rule: '{n} von' loses a placeholder
// but keeps its edges.
test.each([
  ['Save', ''],
  ['Save', 7],
  ['{n} of {n}', '{n} von'],
  ['{name} is here', '{Name} ist da'],
  ['{name} is here', '{name} {n} ist da'],
  ['Save', 'Sichern}'],
  [' by {name}', 'von {name}'],
  ['by {name}', ' von {name}'],
  ['Sound: ', 'Ton:'],
  ['Hello,\n\nThank you', 'Hallo, danke'],
])('%j may not read %j', (key, text) => {
  expect(translationFaults(key, text)).toHaveLength(1);
});
