import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { closeDatabase, openDatabase, run, sql, write } from '#server/core/database.ts';
import { domains } from '#server/domains/index.ts';
import { startServer } from './server.ts';

/** The demo data, written once; every test server starts on a copy. */
export const SEEDED = '.cache/seeded';

export default async function seed(): Promise<void> {
  rmSync(SEEDED, { recursive: true, force: true });
  const server = await startServer(SEEDED);
  await server.stop();
  // Every test's server would read what stands in the demo company's files, and no test asks for it.
  openDatabase(join(SEEDED, 'varno.db'), domains);
  write(() => run(sql`update fileCopies set state = 'ready' where copy like '%words'`));
  closeDatabase();
}
