import { createSecureServer } from 'node:http2';
import { join, resolve } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { serve } from '@hono/node-server';
import { moveClock } from './core/clock.ts';
import { claimFolder, obstacleIn } from './core/data-folder.ts';
import { closeDatabase } from './core/database.ts';
import { onceThereIsRoom } from './core/no-room.ts';
import { createApp } from './core/requests/app.ts';
import { ownCertificate } from './core/requests/certificate.ts';
import { readyKeys } from './core/secrets.ts';
import { isThisComputer, onLoopback, settings } from './core/settings.ts';
import { domains } from './domains/index.ts';
import { openData } from './open-data.ts';

// For threads and helper processes: making JavaScript of our files takes half a second and 30 MB in each of them.
process.env.NODE_COMPILE_CACHE ??= join(resolve(settings.data), 'compiled-code');

if (!(settings.port >= 0 && settings.port < 65_536)) fail('VARNO_PORT has to be a number below 65536.');
const { protocol = '', hostname = '' } = URL.parse(settings.url) ?? {};
if (settings.url && protocol !== 'https:' && !isThisComputer(hostname)) {
  fail(
    'VARNO_URL has to begin with https://. Whoever reaches the server from elsewhere needs a certificate there.',
  );
}
const isUnnamed = settings.url === '';
// First of all: whatever follows would disturb another server that works there.
await onceThereIsRoom(async () => {
  claimFolder(settings.data);
  await openData();
  await readyKeys();
}).catch(failWith);

const app = createApp(domains, 'dist/www');
const http2 = settings.http2 && {
  createServer: createSecureServer,
  serverOptions: { ...(await ownCertificate(settings.data)), allowHTTP1: true },
};
const listening = { fetch: app.fetch, hostname: settings.host, port: settings.port, ...http2 };
let stops: ((() => void) | undefined)[] = [];
const server = serve(listening, ({ port }) => {
  const host = settings.host.includes(':') ? `[${settings.host}]` : settings.host;
  const address = `${http2 ? 'https' : 'http'}://${host}:${port}`;
  settings.url ||= address;
  settings.here = address.replace('//0.0.0.0:', '//127.0.0.1:').replace('//[::]:', '//[::1]:');
  // Not before it is sure that this server stays: what it begins, such as an e-mail, should not be cut off.
  try {
    stops = domains.map(({ start }) => start?.());
  } catch (error) {
    failWith(error);
  }
  const until =
    isUnnamed && onLoopback() ? ', for this computer alone as long as VARNO_URL names no other' : '';
  console.log(`Halvo Varno is at ${address}${until}`);
  process.send?.({ address });
});
server.on('error', ({ code }: NodeJS.ErrnoException) => {
  const { host, port } = settings;
  const taken = `Port ${port} is taken. Stop what uses it, or choose another one with VARNO_PORT.`;
  const refused = `This computer does not let the server use port ${port} of ${host} (${code}). Choose others with VARNO_PORT and VARNO_HOST.`;
  fail(code === 'EADDRINUSE' ? taken : refused);
});

/** For what should not be cut off, such as an e-mail on its way to the mail server. */
const PATIENCE_MS = 10_000;
/** For the answers that are left then. What hangs longer is an upload, which goes on where it was. */
const LAST_ANSWERS_MS = 1000;

function failWith(error: unknown): never {
  const sentence = obstacleIn(settings.data, error);
  if (!sentence) console.error(error);
  return fail(sentence ?? 'Halvo Varno could not start.');
}

function fail(sentence: string): never {
  console.error(sentence);
  // Or what it left beside the database would be taken for part of another one that is put in its place.
  closeDatabase();
  process.exit(1);
}

async function stop(): Promise<void> {
  for (const end of stops.splice(0)) end?.();
  const closed = new Promise((resolve) => {
    server.close(resolve);
  });
  // Browsers keep their connections open for a next request, also those whose last answer is just ending.
  if ('closeIdleConnections' in server) setInterval(() => server.closeIdleConnections(), 50);
  const settled = Promise.all(domains.map(async (domain) => domain.settled?.()));
  await Promise.race([settled, setTimeout(PATIENCE_MS)]).catch(console.error);
  await Promise.race([closed, setTimeout(LAST_ANSWERS_MS)]);
  closeDatabase();
  process.exit(0);
}
for (const event of ['SIGINT', 'SIGTERM', 'disconnect']) process.on(event, () => void stop());
// Only the process that started this one can talk to it so: the tests move its clock.
process.on('message', (message: { moveClock?: number }) => {
  if (message.moveClock) moveClock(message.moveClock);
});
