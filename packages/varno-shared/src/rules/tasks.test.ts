/*
 * Checks that task texts are folded before they are measured, and that a change without any known
 * field is refused.
 */
import { expect, test } from 'vitest';
import { applyRule } from './form.ts';
import { newTaskRule, taskChangeRule } from './tasks.ts';

test('task texts become one line before their length counts', () => {
  // 204 characters are typed: the three blanks after "Call" become one and the two at the end go,
  // which leaves 200.
  const title = `Call\t\n ${'a'.repeat(195)}  `;
  expect(applyRule(newTaskRule, { title, steps: [' one   two '] })).toEqual({
    ok: true,
    value: {
      title: `Call ${'a'.repeat(195)}`,
      steps: ['one two'],
      assigneeId: null,
      client: null,
      insteadOf: [],
    },
  });
  expect(applyRule(newTaskRule, { title: ' \n ' }).ok).toBe(false);
});

test('a change has to change something, and giving a task to nobody does', () => {
  expect(applyRule(taskChangeRule, { assigneeId: null })).toEqual({ ok: true, value: { assigneeId: null } });
  // An unknown field is dropped first, so the refinement sees an empty object. The failure belongs
  // to the whole, hence the empty path.
  expect(applyRule(taskChangeRule, { color: 'red' })).toEqual({
    ok: false,
    failures: [{ path: '', message: 'nothing to change' }],
  });
});
