/** A packaged app finds a new version where its makers put it, fetches it, and is that version when it starts again. */
import { createHash } from 'node:crypto';
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { listenAnywhere } from '../support/ports.ts';
import { expect, test } from './support/desktop.ts';

test('a new version is fetched when somebody asks for it, and takes the old one’s place', async ({
  startDesktop,
}) => {
  const folder = mkdtempSync(join(tmpdir(), 'varno-update-'));
  const resources = join(folder, 'resources');
  const installed = join(folder, 'Varno.AppImage');
  mkdirSync(resources);
  writeFileSync(installed, 'old');
  // A script that ends at once, so nothing goes on running if it is started. It has 17 characters,
  // all ASCII, so `length` is also the size in bytes that the feed states.
  const next = '#!/bin/sh\nexit 0\n';
  const sha512 = createHash('sha512').update(next).digest('base64');
  const feed: Record<string, string> = {
    '/latest-linux.yml': `version: 9.9.9\npath: next.AppImage\nsha512: ${sha512}\nfiles:\n  - url: next.AppImage\n    sha512: ${sha512}\n    size: ${next.length}\n`,
    '/next.AppImage': next,
  };
  // The query is cut off before the lookup: `/latest-linux.yml?a=1` finds `/latest-linux.yml`. For
  // an unknown path the body is empty.
  const server = createServer(({ url = '' }, answer) => {
    answer.end(feed[url.replace(/\?.*/, '')]);
  });
  // The port is known once the server listens, and the settings written next need it.
  const port = await listenAnywhere(server);
  writeFileSync(
    join(resources, 'app-update.yml'),
    `provider: generic\nurl: http://127.0.0.1:${port}\nupdaterCacheDirName: varno-updater\n`,
  );

  const { system, ended } = await startDesktop({
    env: { APPIMAGE: installed, DESKTOP_RUNTIME_RESOURCES: resources, XDG_CACHE_HOME: folder },
  });
  const items = async () => (await system.look()).tray?.menu;
  await expect.poll(items).toContainEqual({ label: 'Check for Updates…' });
  await system.press('tray', 'Check for Updates…');
  // The entry changes its name once the new version is fetched, so quitting before this would be
  // too early.
  await expect.poll(items).toContainEqual({ label: 'Restart to Update' });
  expect((await system.look()).notifications).toMatchObject([
    { title: 'An update for Halvo Varno is ready', silent: true },
  ]);
  // An ordinary quit is enough to put the new file in place. It happens on the way out, so the
  // file is read after `ended`.
  await system.press('tray', 'Quit Halvo Varno');
  await ended;
  expect(readFileSync(installed, 'utf8')).toBe(next);
  server.close();
  rmSync(folder, { recursive: true, force: true });
});
