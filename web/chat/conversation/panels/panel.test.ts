/*
 * Checks that panels and addresses translate into each other. Each row of the table is read in
 * both directions, so a change to panelIn needs its counterpart in searchOf.
 */
import { expect, test } from 'vitest';
import { panelIn, searchOf } from './panel.ts';

test.each([
  ['', null],
  ['?thread=a', { kind: 'thread', rootId: 'a', replyId: undefined }],
  ['?thread=a&reply=b', { kind: 'thread', rootId: 'a', replyId: 'b' }],
  ['?about=1', { kind: 'about', atPeople: false }],
  ['?about=people', { kind: 'about', atPeople: true }],
  ['?find=1', { kind: 'feature', name: 'find' }],
] as const)('the panel of the address "%s"', (search, panel) => {
  expect(panelIn(search, ['find'])).toEqual(panel);
  expect(searchOf(panel)).toBe(search);
});

test('of several panels one is open', () => {
  expect(panelIn('?find=1&about=1&thread=a', ['find'])).toMatchObject({ kind: 'thread' });
  // A reply without a thread, an unknown value of about and a feature that is not in the list all
  // count for nothing.
  expect(panelIn('?reply=b&about=no&find=1', [])).toBeNull();
});
