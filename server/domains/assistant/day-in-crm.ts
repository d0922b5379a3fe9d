/** What the CRM has for somebody's day: clients who are late, and their tasks. */
import { setTimeout } from 'node:timers/promises';
import type { Member } from '#server/core/accounts.ts';
import { owedMoney } from '#server/domains/crm/public/money.ts';
import { crmRights } from '#server/domains/crm/public/rights.ts';
import { tasksOf } from '#server/domains/crm/public/tasks.ts';
import type { DayItem } from '#shared/records/sibbo.ts';

const MOST_TASKS = 3;
/** The rest of the day is there already. */
const PATIENCE_MS = 2500;

/** Nothing where there is no CRM, or it does not answer. */
export const dayInCrm = (member: Member): Promise<DayItem[]> =>
  Promise.race([askCrmFor(member), setTimeout(PATIENCE_MS, [], { ref: false })]);

async function askCrmFor(member: Member): Promise<DayItem[]> {
  const rights = await crmRights(member);
  if (!rights.member) return [];
  const [late, tasks] = await Promise.all([
    rights.money ? overdue(member).catch(() => []) : [],
    tasksToday(member).catch(() => []),
  ]);
  return [...late, ...tasks];
}

async function overdue(member: Member): Promise<DayItem[]> {
  const { overdueCount: count, overdueMinor, currency, invoices } = await owedMoney(member, null);
  const [oldest] = invoices;
  if (count === 0 || !oldest) return [];
  return [{ kind: 'overdue', amountMinor: overdueMinor, currency, count, oldestDays: oldest.daysLate }];
}

async function tasksToday(member: Member): Promise<DayItem[]> {
  const tasks = await tasksOf(member, { scope: 'mine_today' });
  return tasks
    .slice(0, MOST_TASKS)
    .flatMap(({ title, dueOn, client, url }): DayItem[] =>
      dueOn === null ? [] : [{ kind: 'task', title, dueOn, client: client && { name: client.name }, url }],
    );
}
