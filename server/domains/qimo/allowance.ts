/** How much each organization may have the AI engine write in a month, in the engine's own tokens. */
import { now } from '#server/core/clock.ts';
import { get, run, sql } from '#server/core/database.ts';
import { Refusal } from '#server/core/refusal.ts';
import { settings } from '#server/core/settings.ts';
import type { QimoLimit } from '#shared/records/qimo.ts';
import { QIMO_WORK_ERRORS } from '#shared/vocabulary/ai-settings.ts';

const thisMonth = () => now().slice(0, 7);

export function limitOf(organizationId: string): QimoLimit {
  const { monthlyTokens, mostMonthlyTokens } = settings.ai;
  const row = get<{ own: number | null; used: number | null }>(
    sql`select (select monthlyTokens from qimoSwitches where organizationId = ${organizationId}) as own,
          (select tokens from engineUse where organizationId = ${organizationId} and month = ${thisMonth()}) as used`,
  );
  return {
    monthlyTokens: row?.own ?? (monthlyTokens || null),
    usedTokens: row?.used ?? 0,
    mostTokens: Math.max(mostMonthlyTokens, monthlyTokens),
  };
}

export function isSpent(organizationId: string): boolean {
  const { monthlyTokens, usedTokens } = limitOf(organizationId);
  return monthlyTokens !== null && usedTokens >= monthlyTokens;
}

export function needAllowance(organizationId: string): void {
  if (isSpent(organizationId)) {
    throw new Refusal(429, 'spend_limit_reached', QIMO_WORK_ERRORS.spend_limit_reached);
  }
}

/** Part of the write in which an answer is of use. Nothing else is charged. */
export function charge(organizationId: string, tokens: number): void {
  if (tokens === 0) return;
  run(sql`insert into engineUse (organizationId, month, tokens) values (${organizationId}, ${thisMonth()}, ${tokens})
      on conflict do update set tokens = tokens + excluded.tokens`);
}
