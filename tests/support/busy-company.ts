/** What measurements of the inbox start from: a data folder with 20,000 tickets and 200,000 messages. */
import { spawnSync } from 'node:child_process';
import { cpSync, mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { startSession } from '#server/core/accounts.ts';
import { get, sql } from '#server/core/database.ts';

/**
 * `share`: less of it, for a quick look whether a measurement works. Whoever measures again and again spares themselves a minute each
 * time with `VARNO_BENCH_DATA`: a folder that `npm run seed` has filled, of which a copy is used.
 */
export function seedBusyCompany(share = 1): string {
  const data = mkdtempSync(join(tmpdir(), 'varno-bench-'));
  const filled = process.env.VARNO_BENCH_DATA;
  if (filled && share === 1) {
    cpSync(filled, data, { recursive: true });
    return data;
  }
  const env = { ...process.env, VARNO_DATA: data };
  const size = ['--tickets', `${20_000 * share}`, '--messages', `${200_000 * share}`];
  const { status } = spawnSync(process.execPath, ['scripts/seed-large.ts', ...size], {
    env,
    stdio: 'inherit',
  });
  if (status !== 0) process.exit(1);
  return data;
}

/** A session of one of its people. The database has to be open. */
export function signInAs(name: string): string {
  const person = get<{ userId: string; organizationId: string }>(
    sql`select userId, organizationId from memberships join users on users.id = userId where displayName = ${name}`,
  );
  if (!person) throw new Error(`Nobody there is called ${name}.`);
  return startSession(person.userId, person.organizationId);
}
