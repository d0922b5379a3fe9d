import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { serve } from '@hono/node-server';
import { createApp } from './core/app.ts';
import { moveClock } from './core/clock.ts';
import { closeDatabase, get, openDatabase, sql, write } from './core/database.ts';
import { settings } from './core/settings.ts';
import { domains } from './domains/index.ts';

mkdirSync(settings.data, { recursive: true });
openDatabase(join(settings.data, 'varno.db'), domains);
if (!get(sql`select id from organizations`)) {
  write(() => {
    for (const { demo } of domains) demo?.();
  });
}

const stops = domains.map(({ start }) => start?.());
const app = createApp(domains, 'dist/www');
const server = serve({ fetch: app.fetch, hostname: settings.host, port: settings.port }, ({ port }) => {
  const address = `http://${settings.host}:${port}`;
  console.log(`Halvo Varno is at ${address}`);
  process.send?.({ address });
});
server.on('error', (error: NodeJS.ErrnoException) => {
  const taken = `Port ${settings.port} is taken. Stop what uses it, or choose another one with VARNO_PORT.`;
  console.error(error.code === 'EADDRINUSE' ? taken : error.message);
  process.exit(1);
});

function stop(): void {
  for (const end of stops) end?.();
  server.close(() => {
    closeDatabase();
    process.exit(0);
  });
}
process.on('SIGINT', stop);
process.on('SIGTERM', stop);
// Only the process that started this one can talk to it so: the tests move its clock.
process.on('message', (message: { moveClock?: number }) => {
  if (message.moveClock) moveClock(message.moveClock);
});
process.on('disconnect', stop);
