import { afterEach, expect, test } from 'vitest';
import { settings } from '#server/core/settings.ts';
import { MailServerError } from './mail-server-error.ts';
import { placeOf } from './server-place.ts';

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
  const place = placeOf('127.0.0.1');
  if (isReached) expect(await place).toEqual({ address: '127.0.0.1', servername: undefined });
  else await expect(place).rejects.toThrow(new MailServerError('private_address'));
});
