import { chmodSync, mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { get, openDatabase, sql, write } from './core/database.ts';
import { settings } from './core/settings.ts';
import { domains } from './domains/index.ts';

/** Opens what the data folder holds. A new folder begins with the demo companies. */
export async function openData(): Promise<void> {
  mkdirSync(settings.data, { recursive: true });
  // Letters, files and keys lie in it: nobody else who uses this computer may look.
  chmodSync(settings.data, 0o700);
  openDatabase(join(settings.data, 'varno.db'), domains);
  if (get(sql`select id from organizations`)) return;
  write(() => {
    for (const { demo } of domains) demo?.();
  });
  await Promise.all(domains.map(async ({ demoFiles }) => demoFiles?.()));
}
