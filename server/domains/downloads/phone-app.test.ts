/*
 * Checks what phones read from the settings, over the routes of one test server. Both tests change
 * the same settings object in place, and the second counts on the first leaving `ios.release`
 * alone.
 */
import { afterAll, expect, test, vi } from 'vitest';
import { settings } from '#server/core/settings.ts';
import { openTestServer } from '#server/core/testing.ts';

const server = openTestServer();
/**
 * A deep copy, since the tests write into the nested `ios` and `android`; a shallow one would
 * change along with them and put nothing back.
 */
const asGiven = structuredClone(settings.phones);
afterAll(() => void Object.assign(settings.phones, asGiven));

/**
 * Gives the body, or the bare status where it fails, so that one expectation covers either.
 */
const read = async (path: string): Promise<unknown> => {
  const answer = await server.fetch(path);
  return answer.ok ? await answer.json() : answer.status;
};

test('phones learn which app opens the end of a sign-in', async () => {
  expect(await read('/.well-known/assetlinks.json')).toBe(404);
  settings.phones.ios.app = 'TEAM.example.varno';
  // Split at white space: the first part is the package's name, the other two its fingerprints.
  settings.phones.android.app = 'example.varno AA:BB CC:DD';
  expect(await read('/.well-known/apple-app-site-association')).toMatchObject({
    applinks: { details: [{ appIDs: ['TEAM.example.varno'] }] },
  });
  const target = { package_name: 'example.varno', sha256_cert_fingerprints: ['AA:BB', 'CC:DD'] };
  expect(await read('/.well-known/assetlinks.json')).toMatchObject([{ target }]);
});

test('the newest release is told as it is named, and none that cannot be read', async () => {
  const ann = server.join(server.organization(), 'Ann');
  const release = async () => (await ann.ask('GET', '/app/release?platform=ios')).body;
  expect(await release()).toBeNull();
  const named = { version: '1.5', build: 42, notes: ['Calls ring'], storeUrl: 'https://store.example/varno' };
  settings.phones.ios.release = JSON.stringify(named);
  expect(await release()).toEqual(named);
  const told = vi.spyOn(console, 'error').mockReturnValue();
  // Still valid JSON, so it is the rule that refuses this address. The answer is null, and the
  // console hears of it once.
  settings.phones.ios.release = JSON.stringify({ ...named, storeUrl: 'javascript:alert(1)' });
  expect(await release()).toBeNull();
  expect(told).toHaveBeenCalledOnce();
  told.mockRestore();
});
