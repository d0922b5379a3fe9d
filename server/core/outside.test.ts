/*
 * Runs the guard on outgoing requests against real servers on the loopback address, so a refused
 * address shows in an empty visit list as well as in the error. Tests share `settings`, which is
 * put back after each one. The last two leave it as it was and need `onLoopback()` to hold then,
 * since they ask a loopback server without naming it in `ownServers`.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { setTimeout } from 'node:timers/promises';
import { afterEach, expect, test, vi } from 'vitest';
import { askOutside, needOutside, postOutside } from './outside.ts';
import { settings } from './settings.ts';

/** Of this computer, on the internet. */
const PUBLIC = '203.0.113.7';
// Vitest lifts this call above the imports, so `PUBLIC` is read only once `networkInterfaces` is
// called. Read in the factory itself, it would not be initialised yet.
vi.mock('node:os', async (original) => ({
  ...(await original<object>()),
  networkInterfaces: () => ({ eth0: [{ address: PUBLIC }] }),
}));

const { host } = settings;
afterEach(() => {
  settings.host = host;
  settings.ownServers = [];
});

/** Counts who comes. */
async function neighbour() {
  const visits: string[] = [];
  const server = createServer((request, response) => {
    visits.push(request.url ?? '');
    // Left open on purpose: its 2000 bytes exceed a limit of 1000, and without such a limit only
    // patience ends the wait.
    if (request.url === '/endless') response.write('x'.repeat(2000));
    else response.writeHead(302, { location: '/elsewhere' }).end('moved');
  });
  await new Promise<void>((resolve) => {
    server.listen(0, '127.0.0.1', resolve);
  });
  return { visits, port: (server.address() as AddressInfo).port, [Symbol.dispose]: () => server.close() };
}

test('addresses in the network of the server are not reached, however they are written', async () => {
  using server = await neighbour();
  settings.host = '0.0.0.0';
  const names = [
    '127.0.0.1',
    'localhost',
    'crm.localhost',
    '2130706433',
    '0x7f.1',
    '[::1]',
    '[::ffff:7f00:1]',
  ];
  for (const name of names) {
    const address = `http://${name}:${server.port}/`;
    await expect(postOutside(address, {}, 'x'), name).rejects.toThrow();
    expect(() => needOutside(address), name).toThrow('is inside the network of Halvo Varno');
  }
  expect(server.visits).toEqual([]);
  settings.ownServers = ['127.0.0.1'];
  expect(await postOutside(`http://127.0.0.1:${server.port}/named`, {}, 'x')).toBe(302);
  // Where it sends us to, we do not go.
  expect(server.visits).toEqual(['/named']);
});

test('of its own public address, the server reaches what everybody does', () => {
  settings.host = '0.0.0.0';
  expect(() => needOutside(`http://${PUBLIC}:9200/`)).toThrow('is inside the network of Halvo Varno');
  // `URL` leaves `port` empty for the default port of its scheme, and that lets this one through.
  expect(() => needOutside(`https://${PUBLIC}/`)).not.toThrow();
});

test('an answer that never ends is left', async () => {
  using server = await neighbour();
  const address = `http://crm.localhost:${server.port}`;
  expect(await (await askOutside(address)).text()).toBe('moved');
  await expect(askOutside(`${address}/endless`, { patienceMs: 50 })).rejects.toThrow();
  await expect(askOutside(`${address}/endless`, { mostBytes: 1000 })).rejects.toThrow('no whole answer');
});

test('an answer that breaks off is asked for once', async () => {
  let visits = 0;
  // The first request leaves a connection behind on which the second one goes.
  const server = createServer((request, response) => {
    visits += 1;
    if (visits === 1) {
      response.end('here');
      return;
    }
    // Four of the promised 100 bytes arrive before the reset. The answer has begun by then, so
    // `reach` must not repeat the request, though the connection is a reused one.
    response.writeHead(200, { 'content-length': 100 });
    response.write('half', () => request.socket.resetAndDestroy());
  });
  await new Promise<void>((resolve) => {
    server.listen(0, '127.0.0.1', resolve);
  });
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  await askOutside(address);
  await expect(askOutside(address)).rejects.toThrow('no whole answer');
  // Leaves time for a wrongly repeated request to be counted.
  await setTimeout(50);
  server.close();
  expect(visits).toBe(2);
});
