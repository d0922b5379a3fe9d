import { resolve } from 'node:path';
import { databaseFile, get, sql, whenWritten } from '#server/core/database.ts';
import { inProcess } from '#server/core/files/own-process.ts';
import { dueJob, scheduleIn } from '#server/core/jobs.ts';
import { settings } from '#server/core/settings.ts';
import { atMost } from '#shared/at-most.ts';

const LOOK_AGAIN_MS = 10 * 60_000;

/** Those whose turn is still to come, too. */
const underway = new Set<string>();
const inTurn = atMost(1);

/** Erases everything of an organization that was deleted a while ago. */
export const eraseWhenDue = dueJob('erase-organization', ({ organizationId }: { organizationId: string }) => {
  if (!get(sql`select 1 from organizations where id = ${organizationId} and deletedAt is not null`)) return;
  // It takes a while, and the server may stop meanwhile: then it goes on from here.
  scheduleIn(eraseWhenDue, LOOK_AGAIN_MS, { organizationId });
  whenWritten(() => {
    if (underway.has(organizationId)) return;
    underway.add(organizationId);
    inTurn(() => erase(organizationId))
      .catch(console.error)
      .finally(() => underway.delete(organizationId));
  });
});

/** Resolves once nothing of it is left. */
const erase = (organizationId: string): Promise<void> =>
  inProcess(
    new URL('erase-process.ts', import.meta.url),
    { database: databaseFile(), data: resolve(settings.data), organizationId },
    // While it writes, others wait for it.
    { signal: new AbortController().signal, isAwaited: true },
  );
