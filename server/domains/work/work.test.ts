/*
 * Checks the life of tasks through real requests: adding, ticking, replacing, handing on, and
 * posting from a meeting. Each test has a team of its own on the shared server, with Ann and Ben
 * as colleagues and Gus as a guest. Drafts and their posting have no route here, so that test
 * calls the functions directly inside write(), as they expect. What a person sees is then read
 * back from their own list or from the chat message that carries the card.
 */
import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { write } from '#server/core/database.ts';
import { openTestServer, passTime } from '#server/core/testing.ts';
import { type Asking, makeConversation } from '#server/domains/chat/public/testing.ts';
import { endMembership } from '#server/domains/people/public/end-membership.ts';
import type { ChatMessage } from '#shared/records/chat.ts';
import type { MyTasks, Task } from '#shared/records/tasks.ts';
import { draftMeetingTasks, postMeetingTasks } from './public/meeting-tasks.ts';

const server = openTestServer();

function team() {
  const organizationId = server.organization();
  const [ann, ben] = [server.join(organizationId, 'Ann'), server.join(organizationId, 'Ben')];
  return { organizationId, ann, ben, gus: server.join(organizationId, 'Gus', 'guest') };
}

const mine = async ({ ask }: Asking) => (await ask<MyTasks>('GET', '/tasks/mine')).body.data;
const add = ({ ask }: Asking, task: object) => ask<Task>('POST', '/tasks', task);
const change = ({ ask }: Asking, path: string, body: object) => ask<Task>('PATCH', `/tasks/${path}`, body);

test('a task sent twice is one, and its steps tick it', async () => {
  const { ann, ben } = team();
  // The stray spaces are there on purpose: the title is expected back as 'Buy tea'.
  const tea = { title: ' Buy  tea ', steps: ['Green', 'Black'], assigneeId: ben.membershipId };
  const sent = { ...tea, clientKey: randomUUID() };
  const { body: task } = await add(ann, sent);
  expect((await add(ann, sent)).body.id).toBe(task.id);
  // Ann made the task, but it is in the list of whoever has it.
  expect(await mine(ann)).toEqual([]);
  expect(await mine(ben)).toMatchObject([{ title: 'Buy tea', createdBy: { name: 'Ann' }, status: 'open' }]);

  const [green, black] = task.steps;
  await change(ben, `${task.id}/steps/${green?.id}`, { done: true });
  const { body: done } = await change(ben, `${task.id}/steps/${black?.id}`, { done: true });
  expect(done.status).toBe('done');
  // A new step is not done, so it opens the finished task again.
  const { body: more } = await ben.ask<Task>('POST', `/tasks/${task.id}/steps`, { text: 'White' });
  expect([more.status, more.steps.length]).toEqual(['open', 3]);
  // It works the other way round too: ticking the task ticks the steps that were left, here
  // 'White'.
  expect((await change(ben, task.id, { done: true })).body.steps.every((step) => step.done)).toBe(true);
  // It does not vanish under the hand that ticked it.
  expect(await mine(ben)).toHaveLength(1);
  // Just over the 60 seconds for which a ticked task stays in the list.
  passTime(61_000);
  expect(await mine(ben)).toEqual([]);
});

test('changed words take the place of those whose answer was lost, unless somebody has begun with them', async () => {
  const { ann, ben } = team();
  const [first, second, third] = [randomUUID(), randomUUID(), randomUUID()];
  const { body: tea } = await add(ann, { title: 'Tea', assigneeId: ben.membershipId, clientKey: first });
  // Keys are their writer's own.
  await add(ben, { title: 'Milk', clientKey: second, insteadOf: [first] });
  // Ben named Ann's key in insteadOf, and her task is still there.
  expect((await mine(ben)).map(({ title }) => title)).toEqual(['Tea', 'Milk']);
  await add(ann, { title: 'Green tea', assigneeId: ben.membershipId, clientKey: second, insteadOf: [first] });
  // From Ann herself the same key does replace 'Tea'. The new task is a new row and so comes after
  // 'Milk', and sharing the second key with Ben's task does no harm.
  expect((await mine(ben)).map(({ title }) => title)).toEqual(['Milk', 'Green tea']);
  expect((await change(ben, tea.id, { done: true })).status).toBe(404);

  const [, green] = await mine(ben);
  // The tick counts as having begun, so the next request may no longer replace this task.
  await change(ben, green?.id ?? '', { done: true });
  await add(ann, {
    title: 'Tea',
    assigneeId: ben.membershipId,
    clientKey: third,
    insteadOf: [first, second],
  });
  // 'Green tea' stays beside the new 'Tea', and is still listed because it was ticked less than a
  // minute ago.
  expect((await mine(ben)).map(({ title }) => title)).toEqual(['Milk', 'Green tea', 'Tea']);
});

test('tasks go to colleagues only, and not without end', async () => {
  const { ann, gus } = team();
  expect((await add(ann, { title: 'Tea', assigneeId: gus.membershipId })).status).toBe(422);
  // None of these has a clientKey, so they count as 61 different tasks. Sixty are taken and one is
  // refused; the attempt with the guest used up none of them.
  const answers = await Promise.all(Array.from({ length: 61 }, () => add(ann, { title: 'Tea' })));
  expect(answers.filter(({ status }) => status === 429)).toHaveLength(1);
});

test('a meeting’s tasks are its host’s until they are posted, and then shown as they are', async () => {
  const { organizationId, ann, ben, gus } = team();
  const meeting = { id: randomUUID(), organizationId, hostId: ann.membershipId, at: null };
  const place = makeConversation([ann, ben, gus], { private: true });
  write(() =>
    draftMeetingTasks(meeting, [
      { title: 'Buy tea', assigneeId: ben.membershipId, steps: [{ text: 'Ask Cleo', dueOn: '2026-11-03' }] },
      { title: 'Buy milk' },
    ]),
  );
  // Ben is already the assignee, but a draft is not shown to him.
  expect(await mine(ben)).toEqual([]);
  const messageId = write(() => postMeetingTasks(meeting, place));
  const card = async ({ ask }: Asking) =>
    (await ask<ChatMessage>('GET', `/chat/messages/${messageId}`)).body.tasks?.tasks ?? [];
  const rights = async (who: Asking) => (await card(who)).map(({ can }) => can.change);
  // Ann made both tasks. Ben has the first and may take the second, which is nobody's. Gus reads
  // the same card, but a guest may change nothing.
  expect([await rights(ann), await rights(ben), await rights(gus)]).toEqual([
    [true, true],
    [true, true],
    [false, false],
  ]);
  const [tea, milk] = await card(ben);
  expect(tea).toMatchObject({ nextDue: '2026-11-03', posted: { conversationId: place } });

  const next = await ann.listen();
  // This is the only step of the task, so ticking it finishes the task as well.
  await change(ben, `${tea?.id}/steps/${tea?.steps[0]?.id}`, { done: true });
  // Ann hears of the task first and then of the message, whose card has changed with it.
  expect([(await next()).type, (await next()).type]).toEqual(['tasks', 'message']);
  expect((await card(ann))[0]?.status).toBe('done');

  // Somebody else's is theirs.
  await change(ben, milk?.id ?? '', { assigneeId: ann.membershipId });
  // Ben still reads the task in the conversation, so the answer is 403 and not 404: he sees it,
  // but neither has it nor made it.
  expect((await change(ben, milk?.id ?? '', { done: true })).status).toBe(403);
  // The end of Ann's membership leaves 'Buy milk' without an assignee, and the task itself stays.
  // Ben may therefore tick it again.
  endMembership(ann.membershipId);
  expect((await change(ben, milk?.id ?? '', { done: true })).status).toBe(200);
});
