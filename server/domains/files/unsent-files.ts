/** Files that people attached and never sent. They may come back to what they were writing, but not after a month. */

import { fromNow } from '#server/core/clock.ts';
import { all, sql } from '#server/core/database.ts';
import { repeatingJob } from '#server/core/jobs.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { removeFreeFiles } from './public/carriers.ts';

const KEPT_MS = 30 * DAY_MS;

export const beginRemovingUnsentFiles = repeatingJob('remove-unsent-files', DAY_MS, removeUnsentFiles);

/** Part of a write. */
export function removeUnsentFiles(): void {
  const free = all<{ id: string }>(
    sql`select id from fileRecords join files using (id)
        where uploadedById is not null and max(createdAt, ifnull(releasedAt, '')) < ${fromNow(-KEPT_MS)}
          and not exists (select 1 from fileCarriers where fileId = fileRecords.id)`,
  );
  removeFreeFiles(free.map(({ id }) => id));
}
