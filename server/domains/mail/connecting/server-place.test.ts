/*
 * Pins down which mail servers `placeOf` lets people reach, and the error for the others. Each
 * case changes the shared `settings` object in place, because `placeOf` reads it when called. The
 * network interfaces are faked, so results do not depend on the computer that runs the tests.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { settings } from '#server/core/settings.ts';
import { MailServerError } from './mail-server-error.ts';
import { placeOf } from './server-place.ts';

/** Of this computer, on the internet. */
const PUBLIC = '203.0.113.7';
vi.mock('node:os', async (original) => ({
  ...(await original<object>()),
  networkInterfaces: () => ({ eth0: [{ address: PUBLIC }] }),
}));

/**
 * The hook puts back this same array, so a case has to replace `ownMailServers`, not push to it.
 */
const { url, ownMailServers } = settings;
afterEach(() => Object.assign(settings, { url, ownMailServers }));

test.each<[string, Partial<typeof settings>, boolean]>([
  ['of a server for this computer alone', { url: '' }, true],
  ['of a public server', { url: 'https://varno.example.com' }, false],
  [
    'of a public server whose settings name the mail server',
    { url: 'https://varno.example.com', ownMailServers: ['127.0.0.1'] },
    true,
  ],
])('people %s reach a mail server in its own network: %#', async (_, given, isReached) => {
  Object.assign(settings, given);
  const place = placeOf({ host: '127.0.0.1', port: 993 });
  if (isReached) expect(await place).toEqual({ address: '127.0.0.1', servername: undefined });
  else await expect(place).rejects.toThrow(new MailServerError('private_address'));
});

test('on the public address of the server itself, people reach a mail server and nothing else', async () => {
  settings.url = 'https://varno.example.com';
  expect(await placeOf({ host: PUBLIC, port: 587 })).toMatchObject({ address: PUBLIC });
  await expect(placeOf({ host: PUBLIC, port: 5432 })).rejects.toThrow(new MailServerError('private_address'));
  // Port 5432 is no mail port, yet it passes here: this address is a neighbour, not one of the
  // faked interfaces.
  expect(await placeOf({ host: '203.0.113.8', port: 5432 })).toMatchObject({ address: '203.0.113.8' });
});
