/*
 * Checks `translationFaults` with pairs of an English text and a translation. The first two tables
 * pass no rules, so they try just what holds for every language: one has translations that must
 * pass, the other some that must fail. The third loads the real rules of German and Arabic through
 * `rulesOf`, so a change in those rules can fail it.
 */
import { expect, test } from 'vitest';
import { translationFaults } from './faults.ts';
import { rulesOf } from './language-rules.ts';

test.each([
  ['{who} changed it to {status}', '{status}: {who}'],
  ['Open|channel', 'Offen'],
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

// Each row breaks one rule and no other, since the test counts the faults: `Sichern}` has a brace
// that `Save` lacks, and `7` is no string, which ends the checks at once.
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
  [', and {n} more', 'sowie {n} weitere'],
  ['Message #{name}', 'Nachricht an {name}'],
  ['Ask Sibbo', 'Den Assistenten fragen'],
  ['Hello,\n\nThank you', 'Hallo, danke'],
])('%j may not read %j', (key, text) => {
  expect(translationFaults(key, text)).toHaveLength(1);
});

// The last column is a piece of the expected fault, or `undefined` where there must be none.
test.each([
  ['de', 'Ask {name} about the ticket', 'Fragen Sie {name} nach dem Ticket', undefined],
  ['de', 'Ask {name} about the ticket', 'Frag {name} nach deinem Ticket', 'Sie'],
  ['de', 'Ask {name} about the ticket', 'Fragen Sie {name} nach dem Vorgang', 'ticket'],
  ['de', 'Ask {name} about the ticket', 'Fragen Sie {name} nach dem Ticket.', 'ends in'],
  ['de', 'Ask {name} about the ticket', 'Fragen Sie {name} about the Ticket', 'English'],
  ['de', '{n} of {total}', '{total}, davon {n}', 'order'],
  ['de', 'You left {name}', '{name} verlassen', 'settled'],
  ['ar', 'Is Halvo Varno open?', 'هل Halvo Varno مفتوح؟', undefined],
  ['ar', 'Is Halvo Varno open?', 'هل Halvo Varno مفتوح?', '؟'],
  ['ar', 'Is Halvo Varno open?', 'هل Halvo Varno open؟', 'English'],
  ['ar', '{n} drafts', '{n} مسوّدات', undefined],
])('%s: %j as %j', async (language, key, text, fault) => {
  const faults = translationFaults(key, text, await rulesOf(language)).join();
  if (fault === undefined) expect(faults).toBe('');
  else expect(faults).toContain(fault);
});
