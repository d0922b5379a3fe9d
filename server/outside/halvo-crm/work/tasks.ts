/*
 * Lists a company's tasks and lets people add, change and tick them and their steps. Each writing
 * route finds its task or client within the caller's company, checks the body, and then hands the
 * change to once, so that a repeated key does not do it twice. The routes for ticking and adding
 * steps keep a task's done in line with its steps. Lists pass through inOrder, while writes answer
 * with just an id and a page address.
 */
import { randomUUID } from 'node:crypto';
import { Hono } from 'hono';
import { now } from '#server/core/clock.ts';
import {
  type CrmTask,
  crmTaskChangeRule,
  crmTaskListQuery,
  crmTaskScopeQuery,
  crmTickRule,
  newCrmStepRule,
  newCrmTaskRule,
} from '#shared/rules/crm-work.ts';
import { nameOfClient } from '../clients.ts';
import { type Kept, ofClient, pageOf, recordsOf } from '../records.ts';
import { type Caller, checked, needed, personOf } from '../requests.ts';
import { once } from './once.ts';

export const taskWork = new Hono<Caller>();

taskWork.get('/tasks', (c) => {
  const { company } = personOf(c);
  const { limit } = checked(crmTaskListQuery, c.req.query());
  // Sorting comes before the cut, so the limit drops finished tasks first and then the latest open
  // ones. inOrder gives a task without a day "~", which sorts after digits, so it follows the
  // dated ones.
  return c.json({ data: inOrder(recordsOf('task', company)).slice(0, limit) });
});

taskWork.get('/tasks/scoped', (c) => {
  const { company, userId } = personOf(c);
  const { scope, client = '' } = checked(crmTaskScopeQuery, c.req.query());
  if (scope === 'client') {
    // The client is looked up in the caller's company before its tasks are read, since ofClient is
    // given nothing but the id.
    return c.json({ data: inOrder(ofClient('task', needed('client', client, company).id)) });
  }
  const today = now().slice(0, 10);
  // Both remaining scopes show the caller's own open tasks. Apart from mine_open, a task must be
  // due today or earlier: one due yesterday passes, while one due tomorrow or without a day does
  // not.
  const theirs = recordsOf('task', company).filter(
    ({ assignee, done, dueOn }) =>
      assignee === userId && !done && (scope === 'mine_open' || (dueOn !== null && dueOn <= today)),
  );
  return c.json({ data: inOrder(theirs) });
});

taskWork.post('/tasks', async (c) => {
  const { company, userId } = personOf(c);
  const { clientId, assignee, steps, ...task } = checked(newCrmTaskRule, await c.req.json());
  const client = clientId === null ? null : needed('client', clientId, company).id;
  return once(c, ({ make }) => {
    // The rule takes steps as plain texts. Each gets its own id here, by which the step route
    // finds it later.
    const parts = steps.map((text) => ({ id: randomUUID(), text, done: false }));
    const id = make('task', { ...task, done: false, assignee: assignee ?? userId, steps: parts }, client);
    return { id, url: pageOf('task', { id, clientId: client }) };
  });
});

taskWork.put('/tasks/:id', async (c) => {
  const task = needed('task', c.req.param('id'), personOf(c).company);
  const change = checked(crmTaskChangeRule, await c.req.json());
  return once(c, (doing) => {
    doing.change('task', task.id, change);
    return doneTo(task);
  });
});

taskWork.put('/tasks/:id/done', async (c) => {
  const task = needed('task', c.req.param('id'), personOf(c).company);
  const { done } = checked(crmTickRule, await c.req.json());
  return once(c, ({ change }) => {
    // The tick goes to every step, in both directions. With one of three steps done, ticking the
    // task finishes all three, and unticking it then opens all three, not just the two.
    change('task', task.id, { done, steps: task.steps.map((step) => ({ ...step, done })) });
    return doneTo(task);
  });
});

taskWork.post('/tasks/:id/steps', async (c) => {
  const task = needed('task', c.req.param('id'), personOf(c).company);
  const { text } = checked(newCrmStepRule, await c.req.json());
  return once(c, ({ change }) => {
    // A new step is open, so a finished task opens again with it.
    change('task', task.id, { done: false, steps: [...task.steps, { id: randomUUID(), text, done: false }] });
    return doneTo(task);
  });
});

taskWork.put('/tasks/:id/steps/:step', async (c) => {
  const task = needed('task', c.req.param('id'), personOf(c).company);
  const { done } = checked(crmTickRule, await c.req.json());
  const steps = task.steps.map((step) => (step.id === c.req.param('step') ? { ...step, done } : step));
  return once(c, ({ change }) => {
    // The task follows its steps. With A done and B open, ticking B finishes the task, and
    // unticking A afterwards opens it again.
    change('task', task.id, { steps, done: steps.every((step) => step.done) });
    return doneTo(task);
  });
});

const doneTo = (task: Kept<'task'>) => ({ id: task.id, url: pageOf('task', task) });

/** What is open comes first, by its day. */
const inOrder = (tasks: readonly Kept<'task'>[]): CrmTask[] =>
  tasks
    .toSorted(
      (one, other) =>
        Number(one.done) - Number(other.done) || (one.dueOn ?? '~').localeCompare(other.dueOn ?? '~'),
    )
    .map((task) => {
      const { id, title, notes, dueOn, done, assignee, steps, clientId } = task;
      const client = nameOfClient(clientId);
      return { id, title, notes, dueOn, done, client, assignee, steps, url: pageOf('task', task) };
    });
