/** The desktop app for whoever wants it: the packages of its newest version, as they lie in a folder of the server. Phones get theirs from a store. */
import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { Domain } from '#server/core/domain.ts';
import { contentAnswer } from '#server/core/files.ts';
import { notFound } from '#server/core/refusal.ts';
import { openRoute } from '#server/core/routes.ts';
import { settings } from '#server/core/settings.ts';
import { phoneAppRoutes } from './phone-app.ts';
import { releaseIn } from './releases.ts';

const packages = async (): Promise<string[]> =>
  settings.desktopApps ? readdir(settings.desktopApps).catch(() => []) : [];

export const domain: Domain = {
  name: 'downloads',
  routes: [
    ...phoneAppRoutes,
    openRoute('GET', '/api/desktop/latest', async () => releaseIn(await packages())),
    openRoute('GET', '/api/desktop/files/:name', async (request, { name }) => {
      // What is no name of a file there leads nowhere else.
      if (!(await packages()).includes(name)) throw notFound();
      const path = join(settings.desktopApps, name);
      const { mtimeMs, size } = await stat(path);
      return contentAnswer(request, { path, name, version: `${size}-${mtimeMs}` });
    }),
  ],
};
