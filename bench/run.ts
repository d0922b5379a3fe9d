/** `npm run bench` measures everything, `npm run bench tickets` only what `bench/tickets.ts` measures. */
import { spawnSync } from 'node:child_process';
import { readdirSync } from 'node:fs';
import { basename, join } from 'node:path';

const folder = import.meta.dirname;
const all = readdirSync(folder).filter(
  (file) => file.endsWith('.ts') && file !== basename(import.meta.filename),
);
const chosen = process.argv.slice(2).map((name) => `${name}.ts`);
for (const file of chosen.length > 0 ? chosen : all) {
  console.log(`\n${file}`);
  const { status } = spawnSync(process.execPath, [join(folder, file)], { stdio: 'inherit' });
  if (status !== 0) process.exitCode = 1;
}
