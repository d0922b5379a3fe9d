import { join } from 'node:path';
import { makeFolder, needOwnFiles } from './core/data-folder.ts';
import { get, openDatabase, sql, write } from './core/database.ts';
import { onLoopback, settings } from './core/settings.ts';
import { domains } from './domains/index.ts';

/** Opens what the data folder holds. On one's own computer, a new one can begin with the demo companies. */
export async function openData(): Promise<void> {
  makeFolder(settings.data);
  openDatabase(join(settings.data, 'varno.db'), domains);
  needOwnFiles(settings.data);
  // Whoever deletes their last organization does not get the demo companies in its place.
  if (!settings.demo || !onLoopback() || get(sql`select id from users`)) return;
  write(() => {
    for (const { demo } of domains) demo?.();
  });
  await Promise.all(domains.map(async ({ demoFiles }) => demoFiles?.()));
}
