import { rmSync } from 'node:fs';
import { startServer } from './server.ts';

/** The demo data, written once; every test server starts on a copy. */
export const SEEDED = '.cache/seeded';

export default async function seed(): Promise<void> {
  rmSync(SEEDED, { recursive: true, force: true });
  const server = await startServer(SEEDED);
  await server.stop();
}
