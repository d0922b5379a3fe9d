/** Every area of the server: what all stand on, and one folder each under `domains/` and `outside/`. */
import { globSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { accounts } from '#server/core/accounts.ts';
import { setAreas } from '#server/core/areas.ts';
import { type Domain, inOrder } from '#server/core/domain.ts';
import { files } from '#server/core/files.ts';
import { jobs } from '#server/core/jobs.ts';
import { outgoing } from '#server/core/outgoing.ts';

const server = join(import.meta.dirname, '..');
const found = await Promise.all(
  globSync('{domains,outside}/*/index.ts', { cwd: server })
    .toSorted()
    .map(async (file) => (await import(pathToFileURL(join(server, file)).href)) as { domain: Domain }),
);

/** Tables and demo data are made in this order. */
export const domains: readonly Domain[] = [
  accounts,
  files,
  jobs,
  outgoing,
  ...inOrder(found.map(({ domain }) => domain)),
];
setAreas(domains);
