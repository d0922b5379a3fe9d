/** How many reply drafts Halvo Qimo writes by itself in a day, since nobody asked for any single one of them. */
import { get, run, sql } from '#server/core/database.ts';
import { todayOf } from '#server/domains/settings/public/vavado-settings.ts';
import { QIMO_WORK_ERRORS } from '#shared/vocabulary/ai-settings.ts';
import { isSpent } from '../allowance.ts';

export const autoDraftTables = {
  'how many drafts came by themselves today': `
  create table autoDraftDays (
    organizationId text primary key references organizations on delete cascade,
    day text not null,
    drafts integer not null
  ) strict, without rowid;`,
};

const MOST_A_DAY = 200;

type AutoDrafts = {
  draftsPerDay: number;
  draftsToday: number;
  /** Why none are written just now, in a sentence. */
  autoDraftsPaused: string | null;
};

export function autoDraftsOf(organizationId: string): AutoDrafts {
  const row = get<{ drafts: number }>(
    sql`select drafts from autoDraftDays where organizationId = ${organizationId} and day = ${todayOf(organizationId)}`,
  );
  const draftsToday = row?.drafts ?? 0;
  const isFull = draftsToday >= MOST_A_DAY;
  return {
    draftsPerDay: MOST_A_DAY,
    draftsToday,
    autoDraftsPaused: isSpent(organizationId)
      ? QIMO_WORK_ERRORS.spend_limit_reached
      : isFull
        ? `All ${MOST_A_DAY} automatic drafts of today are written. The next ones come tomorrow.`
        : null,
  };
}

/** Part of the write in which one is put on its ticket. */
export function countAutoDraft(organizationId: string): void {
  const day = todayOf(organizationId);
  run(sql`insert into autoDraftDays (organizationId, day, drafts) values (${organizationId}, ${day}, 1)
      on conflict do update set drafts = iif(day = excluded.day, drafts + 1, 1), day = excluded.day`);
}
