/** What the host of a meeting hears of it when they are elsewhere. */

import { fromNow } from '#server/core/clock.ts';
import { get, sql } from '#server/core/database.ts';
import { notify } from '#server/core/notify.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import type { MeetingRow } from './meetings.ts';
import { allowanceOf } from './minutes.ts';

type Host = Pick<MeetingRow, 'id' | 'organizationId' | 'hostId'>;

/** Part of a write: its summary waits for them. */
export const tellOfSummary = ({ id: recordId, organizationId, hostId }: Host): void =>
  notify({ organizationId, recordId, to: { sibbo_summary: [hostId] } });

const A_MONTH = 31 * DAY_MS;

/** Part of a write: the month's minutes are used up, or nearly. Once a month is enough. */
export function tellOfMinutes({ id: recordId, organizationId, hostId }: Host): void {
  if (!allowanceOf(organizationId)?.warn) return;
  const wasTold = get(
    sql`select 1 from notifications where membershipId = ${hostId} and kind = 'sibbo_minutes' and at > ${fromNow(-A_MONTH)}`,
  );
  if (!wasTold) notify({ organizationId, recordId, to: { sibbo_minutes: [hostId] } });
}
