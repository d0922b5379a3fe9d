/** The lines in SETTINGS.md that save the data of a server while it works, and those that bring it back. */
import { execFile, spawnSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { promisify } from 'node:util';
import { expect, test } from 'vitest';
import { all, closeDatabase, get, openDatabase, sql, update, write } from './core/database.ts';
import { fileAnswer, keepFile } from './core/files.ts';
import { seal, unseal } from './core/secrets.ts';
import { settings } from './core/settings.ts';
import { openTestServer } from './core/testing.ts';
import { domains } from './domains/index.ts';

/**
 * The pattern captures what stands between the fences, without them. The `s` flag lets it run over
 * several lines, and the lazy match ends at the next fence.
 */
const lines = [...readFileSync('SETTINGS.md', 'utf8').matchAll(/```sh\n(.*?)```/gs)].map(([, text]) => text);
const hasPrograms = ['sqlite3', 'rsync'].every((program) => spawnSync('which', [program]).status === 0);

test.skipIf(!hasPrograms)('what was there when a backup began is there again on an empty disk', async () => {
  const server = openTestServer({ onDisk: true });
  const data = resolve(settings.data);
  const backup = mkdtempSync(`${data}-backup-`);
  // Runs the first block that contains `part`, with the paths turned to this test's folders:
  // `/srv/varno/data` and `/srv/varno/app` both become `data`, which is why `.env` is written
  // there. The shell functions hide the real `systemctl` and `chown`, so the block reaches neither
  // services nor owners. With `-e`, a command that fails ends the script and rejects the promise.
  const run = (part: string) => {
    const text = lines.find((block) => block?.includes(part)) ?? '';
    const here = text.replaceAll(/\/srv\/varno\/(data|app)/g, data).replaceAll('/backup', backup);
    return promisify(execFile)('sh', ['-ec', `systemctl() { :; }\nchown() { :; }\n${here}`]);
  };

  const organizationId = server.organization('Before');
  const file = await keepFile([Buffer.from('Plan')], { organizationId, name: 'a.txt' }, (kept) => kept);
  const sealed = seal('Password');
  writeFileSync(join(data, '.env'), 'VARNO_URL=https://varno.example');
  let n = 0;
  // The shell runs as a child process without blocking, so this timer keeps writing while the
  // backup is made.
  const writing = setInterval(() => {
    n += 1;
    write(() => update('organizations', { name: `After ${n}` }, sql`id = ${organizationId}`));
  }, 1);
  await run('vacuum into').finally(() => clearInterval(writing));

  closeDatabase();
  rmSync(data, { recursive: true });
  mkdirSync(data);
  await run('data-before');
  openDatabase(join(data, 'varno.db'), domains);
  expect(get(sql`pragma integrity_check`)).toEqual({ integrity_check: 'ok' });
  // The name is not compared: the copy may hold `Before` or, say, `After 7`, depending on when it
  // was taken.
  expect(all(sql`select id from organizations`)).toEqual([{ id: organizationId }]);
  expect(await (await fileAnswer(new Request('http://test/'), file)).text()).toBe('Plan');
  expect(unseal(sealed)).toBe('Password');
  closeDatabase();
  for (const folder of [backup, `${data}-before`]) rmSync(folder, { recursive: true });
});
