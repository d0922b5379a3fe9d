/** Tasks in the CRM. */
import {
  type CrmDone,
  type CrmTask,
  crmDoneRule,
  crmTasksRule,
  type NewCrmTask,
} from '#shared/rules/crm-work.ts';
import { type Asking, askCrmFor } from './for-person.ts';

/**
 * Goes out whole as the query, so its keys are the parameter names the CRM sees. `client` can be
 * given with the scope 'client' alone, and has to be there.
 */
type Which = { scope: 'mine_open' | 'mine_today' } | { scope: 'client'; client: string };

export async function tasksOf(person: Asking, which: Which): Promise<CrmTask[]> {
  const { data } = await askCrmFor(person, 'GET', 'tasks/scoped', { query: which, answer: crmTasksRule });
  return data;
}

/** Everybody's, the open ones first. */
export async function allTasks(person: Asking): Promise<CrmTask[]> {
  const { data } = await askCrmFor(person, 'GET', 'tasks', { answer: crmTasksRule });
  return data;
}

/** `onceAs`: the same with every attempt. */
export const addCrmTask = (person: Asking, task: NewCrmTask, onceAs: string): Promise<CrmDone> =>
  askCrmFor(person, 'POST', 'tasks', { body: task, onceAs, answer: crmDoneRule, insists: true });

/**
 * Sends the state that is wanted, not a switch to the other one, so asking twice for `done: true`
 * asks for the same thing. It carries no `onceAs`, unlike `addCrmTask`.
 */
export const markTask = (person: Asking, id: string, done: boolean): Promise<CrmDone> =>
  askCrmFor(person, 'PUT', `tasks/${id}/done`, { body: { done }, answer: crmDoneRule, insists: true });
