/*
 * Checks the choice of packages on bare lists of names first, then the two open routes on a real
 * folder of a test server.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { settings } from '#server/core/settings.ts';
import { openTestServer } from '#server/core/testing.ts';
import { releaseIn } from './releases.ts';

test('offers the packages of the newest version', () => {
  const { available, version, files } = releaseIn([
    'Halvo Varno-1.9.0.dmg',
    'Halvo Varno-1.10.0-arm64.dmg',
    'Halvo Varno-1.10.0.dmg',
    'Halvo Varno-1.10.0.dmg.blockmap',
    'Halvo Varno Setup 1.10.0.exe',
    'halvo-varno_1.10.0_amd64.deb',
    'Halvo Varno-1.10.0-arm64.AppImage',
    'latest.yml',
  ]);
  expect([available, version]).toEqual([true, '1.10.0']);
  // In the order of the sorted names: a space comes before "-", "-" before ".", and the small "h"
  // last. The blockmap has an ending that belongs to no system.
  expect(files.map(({ system, arch, kind }) => `${system} ${arch} ${kind}`)).toEqual([
    'windows any exe',
    'linux arm64 AppImage',
    'mac arm64 dmg',
    'mac x64 dmg',
    'linux x64 deb',
  ]);
  expect(releaseIn(['latest.yml'])).toEqual({ available: false, files: [] });
});

test('gives the files of that folder to anyone, and no others', async () => {
  const server = openTestServer();
  settings.desktopApps = `${settings.data}/apps`;
  mkdirSync(settings.desktopApps);
  writeFileSync(`${settings.desktopApps}/Varno 1.0.0.exe`, 'a program');
  writeFileSync(`${settings.data}/secret`, 'a secret');
  const { files } = (await (await server.fetch('/api/desktop/latest')).json()) as {
    files: { url: string }[];
  };
  // From the third byte on: "a program" loses "a ", and a part is answered with 206.
  const answer = await server.fetch(files[0]?.url ?? '', { headers: { range: 'bytes=2-' } });
  expect([answer.status, await answer.text()]).toEqual([206, 'program']);
  expect((await server.fetch('/api/desktop/files/..%2Fsecret')).status).toBe(404);
});
