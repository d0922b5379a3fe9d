import { createSecureServer } from 'node:http2';
import { setTimeout } from 'node:timers/promises';
import { serve } from '@hono/node-server';
import { createApp } from './core/app.ts';
import { ownCertificate } from './core/certificate.ts';
import { moveClock } from './core/clock.ts';
import { closeDatabase } from './core/database.ts';
import { settings } from './core/settings.ts';
import { domains } from './domains/index.ts';
import { openData } from './open-data.ts';

if (!(settings.port >= 0 && settings.port < 65_536)) fail('VARNO_PORT has to be a number below 65536.');
await openData();

const stops = domains.map(({ start }) => start?.());
const app = createApp(domains, 'dist/www');
const http2 = settings.http2 && {
  createServer: createSecureServer,
  serverOptions: { ...(await ownCertificate(settings.data)), allowHTTP1: true },
};
const listening = { fetch: app.fetch, hostname: settings.host, port: settings.port, ...http2 };
const server = serve(listening, ({ port }) => {
  const host = settings.host.includes(':') ? `[${settings.host}]` : settings.host;
  const address = `${http2 ? 'https' : 'http'}://${host}:${port}`;
  settings.url ||= address;
  console.log(`Halvo Varno is at ${address}`);
  process.send?.({ address });
});
server.on('error', ({ code }: NodeJS.ErrnoException) => {
  const { host, port } = settings;
  const taken = `Port ${port} is taken. Stop what uses it, or choose another one with VARNO_PORT.`;
  const refused = `This computer does not let the server use port ${port} of ${host} (${code}). Choose others with VARNO_PORT and VARNO_HOST.`;
  fail(code === 'EADDRINUSE' ? taken : refused);
});

const PATIENCE_MS = 10_000;

function fail(sentence: string): never {
  console.error(sentence);
  process.exit(1);
}

function stop(): void {
  for (const end of stops) end?.();
  const settled = Promise.all(domains.map(async (domain) => domain.settled?.()));
  server.close(() => {
    void Promise.race([settled, setTimeout(PATIENCE_MS)]).finally(() => {
      closeDatabase();
      process.exit(0);
    });
  });
  // Browsers keep their connections open for a next request, also those whose last answer is just ending.
  if ('closeIdleConnections' in server) setInterval(() => server.closeIdleConnections(), 50);
}
process.on('SIGINT', stop);
process.on('SIGTERM', stop);
// Only the process that started this one can talk to it so: the tests move its clock.
process.on('message', (message: { moveClock?: number }) => {
  if (message.moveClock) moveClock(message.moveClock);
});
process.on('disconnect', stop);
