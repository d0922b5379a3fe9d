/**
 * Halvo Qimo gives each new ticket that nobody got to the person it is for, where a team lets it. Whoever writes to the team can say
 * in their e-mail whom they want, so all that can come of an answer is who of those who may have the ticket has it.
 */
import { setTimeout } from 'node:timers/promises';
import { all, get, sql } from '#server/core/database.ts';
import { dueJob, scheduleIn } from '#server/core/jobs.ts';
import { Refusal } from '#server/core/refusal.ts';
import { nextTurn } from '#server/core/turns.ts';
import { thoseWho } from '#server/domains/people/public/members.ts';
import { isQimoDoing, switchedOff } from '#server/domains/qimo/public/access.ts';
import { type AtWork, callOffAll, engineWork, startWork } from '#server/domains/qimo/public/work.ts';
import {
  giveTicket,
  leastBusy,
  possibleTakers,
  waitingForSomebody,
} from '#server/domains/tickets/public/giving-out.ts';
import type { AssignReason } from '#shared/records/ticket-events.ts';
import type { AiSwitches } from '#shared/rules/ai-settings.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { assignRecord, latelyReadOnce, type ReadLately } from './assign-record.ts';
import { assignTask } from './assign-task.ts';

type Choice = { membershipId: string; why: AssignReason };

/** Nothing where it cannot tell. */
async function choose(
  ticketId: string,
  ask: AtWork['ask'],
  lately?: ReadLately,
): Promise<Choice | undefined> {
  const asked = assignRecord(ticketId, lately);
  if (!asked) return undefined;
  try {
    const { ref, why } = await ask(assignTask, asked.record);
    const membershipId = ref === null ? undefined : asked.meant.get(ref);
    return membershipId === undefined || why === 'unsure' ? undefined : { membershipId, why };
  } catch (error) {
    const cannotTell = ['engine_failed', 'engine_refused'];
    if (error instanceof Refusal && cannotTell.includes(error.code)) return undefined;
    throw error;
  }
}

/**
 * Part of a write. Meanwhile somebody may have taken the ticket, or switched this off. Answers who has it now, if it was given to
 * them.
 */
function give(
  ticketId: string,
  choice: Choice | undefined,
  told: readonly string[] = [],
): string | undefined {
  const ticket = get<{ organizationId: string; mailboxId: string | null }>(
    sql`select organizationId, mailboxId from tickets where id = ${ticketId}`,
  );
  if (!ticket || !isQimoDoing(ticket.organizationId, 'autoAssign')) return undefined;
  const giveTo = ({ membershipId, why }: Choice) =>
    giveTicket(ticketId, membershipId, why, { untold: told.includes(membershipId) })
      ? membershipId
      : undefined;
  const given = choice && giveTo(choice);
  if (given) return given;
  const inCharge = leastBusy(ticket.organizationId, thoseWho('varno.manage', possibleTakers(ticket)));
  return inCharge && giveTo({ membershipId: inCharge, why: 'owner' });
}

const givingNew = engineWork(
  'giving out a new ticket',
  async ({ ticketId }: { ticketId: string }, { organizationId, ask }) => {
    if (!isWaiting(organizationId, ticketId)) return () => {};
    const choice = await choose(ticketId, ask);
    return () => {
      give(ticketId, choice);
    };
  },
  // An engine that stays away, or may do no more this month, cannot tell either.
  ({ ticketId }) => {
    give(ticketId, undefined);
  },
);

const isWaiting = (organizationId: string, ticketId: string): boolean =>
  get(sql`select 1 from tickets where id = ${ticketId} and ${waitingForSomebody(organizationId)}`) !==
  undefined;

/** Part of the write that makes a ticket which nobody gets. */
export function findSomebody({
  organizationId,
  ticketId,
}: {
  organizationId: string;
  ticketId: string;
}): void {
  if (isQimoDoing(organizationId, 'autoAssign')) startWork(givingNew, { ticketId }, { organizationId });
}

/** Of the waiting tickets: the engine reads new ones in between. */
const AT_ONCE = 4;
/** Between them: there can be thousands of tickets, and whoever is at work meanwhile should not have to wait for that. */
const REST_MS = 50;

type Waiting = {
  organizationId: string;
  /** By their rowKey: those behind this one, up to the newest when it began. */
  after: number;
  upTo: number;
  /** Who was given some already, and was told of the first. */
  told: string[];
};

const givingWaiting = engineWork(
  'giving out what waits',
  async ({ organizationId, after, upTo, told }: Waiting, { ask }) => {
    if (after > 0) await setTimeout(REST_MS);
    const tickets = all<{ id: string; rowKey: number }>(
      sql`select id, rowKey from tickets
          where ${waitingForSomebody(organizationId)} and rowKey > ${after} and rowKey <= ${upTo}
          order by rowKey limit ${AT_ONCE}`,
    );
    const lately = latelyReadOnce();
    const choices = await Promise.all(
      tickets.map(async ({ id }) => {
        await nextTurn();
        return { id, choice: await choose(id, ask, lately) };
      }),
    );
    return () => {
      const last = tickets.at(-1);
      if (!last || !isQimoDoing(organizationId, 'autoAssign')) return;
      const hasHeard = new Set(told);
      for (const { id, choice } of choices) {
        const taker = give(id, choice, [...hasHeard]);
        if (taker) hasHeard.add(taker);
      }
      goOnGiving({ organizationId, after: last.rowKey, upTo, told: [...hasHeard] });
    };
  },
  // Those in charge would get hundreds at once. They wait for the engine instead, or for the next month.
  (waiting) => scheduleIn(givingLater, DAY_MS, waiting),
);

const givingLater = dueJob('giving out what waits', goOnGiving);

/** Part of a write. */
function goOnGiving(waiting: Waiting): void {
  const { organizationId } = waiting;
  if (isQimoDoing(organizationId, 'autoAssign')) startWork(givingWaiting, waiting, { organizationId });
}

/** Part of the write in which somebody turns Halvo Qimo's switches. */
export function giveOutSwitched(organizationId: string, { enabled, autoAssign }: Readonly<AiSwitches>): void {
  if (autoAssign === false) {
    for (const work of [givingNew, givingWaiting]) callOffAll(organizationId, switchedOff(), work);
  }
  if (!enabled && !autoAssign) return;
  const newest = get<{ rowKey: number | null }>(sql`select max(rowKey) as rowKey from tickets`);
  goOnGiving({ organizationId, after: 0, upTo: newest?.rowKey ?? 0, told: [] });
}
