/*
 * Checks how ticking moves between a task and its steps, how progress is counted, how tasks are
 * grouped by assignee, and which titles count as meeting follow-ups.
 */
import { expect, test } from 'vitest';
import { groupTasksByAssignee, matchMeetingFollowUps, taskProgress, ticked } from './tasks.ts';

const step = (id: string, done = false, dueOn: string | null = null) => ({ id, text: id, done, dueOn });
const task = (...steps: ReturnType<typeof step>[]) => ({ status: 'open' as const, steps, nextDue: null });

test('a task and its steps tick each other', () => {
  // The earlier date stands later in the list, so the next due date has to come from sorting, not
  // from position.
  const open = task(step('a', true), step('b', false, '2026-11-05'), step('c', false, '2026-11-03'));
  expect(ticked(open, true, 'b')).toMatchObject({ status: 'open', nextDue: '2026-11-03' });
  const done = ticked(ticked(open, true, 'b'), true, 'c');
  expect(done).toMatchObject({ status: 'done', nextDue: null });
  // Reopening one step reopens the task, but "a" has no date, so nothing is due.
  expect(ticked(done, false, 'a')).toMatchObject({ status: 'open', nextDue: null });
  expect(ticked(done, false).steps.map((one) => one.done)).toEqual([false, false, false]);
});

test('steps count, and tasks without steps', () => {
  const done = { status: 'done' as const, steps: [] };
  // One of two steps, one finished task without steps and one open one: 1 + 1 + 0 done, of 2 + 1 +
  // 1.
  expect(taskProgress([task(step('a', true), step('b')), done, task()])).toEqual({ done: 2, all: 4 });
});

test('what nobody has stands behind what somebody has', () => {
  const [ann, ben] = ['Ann', 'Ben'].map((name) => ({ assignee: { membershipId: name, name } }));
  const groups = groupTasksByAssignee([ann, { assignee: null }, ben, ann].flatMap((one) => one ?? []));
  expect(groups.map(({ name, tasks }) => [name, tasks.length])).toEqual([
    ['Ann', 2],
    ['Ben', 1],
    [null, 1],
  ]);
});

test.each([
  ['Follow-ups from the meeting', { n: null }],
  ['Follow-ups from the meeting (12)', { n: 12 }],
  ['Follow-ups from the meeting (1234)', null],
  ['Follow-ups from the meeting today', null],
])('“%s”', (title, found) => {
  expect(matchMeetingFollowUps(title)).toEqual(found);
});
