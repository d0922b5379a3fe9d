/** Files that people attached and never sent. They may come back to what they were writing, but not after a month. */
import { fromNow } from '#server/core/clock.ts';
import { all, sql, write } from '#server/core/database.ts';
import { onceThereIsRoom } from '#server/core/no-room.ts';
import { removeFreeFiles } from './public/carriers.ts';

const A_DAY = 24 * 60 * 60_000;
const KEPT_MS = 30 * A_DAY;

export function keepRemovingUnsentFiles(): () => void {
  const clean = () => void onceThereIsRoom(removeUnsentFiles).catch(console.error);
  clean();
  const timer = setInterval(clean, A_DAY);
  return () => clearInterval(timer);
}

export function removeUnsentFiles(): void {
  const free = all<{ id: string }>(
    sql`select id from fileRecords join files using (id)
        where uploadedById is not null and max(createdAt, ifnull(releasedAt, '')) < ${fromNow(-KEPT_MS)}
          and not exists (select 1 from fileCarriers where fileId = fileRecords.id)`,
  );
  if (free.length > 0) write(() => removeFreeFiles(free.map(({ id }) => id)));
}
