/** The page with which this server listens, in a browser of its own. What it has heard and not sent lies in its folder. */
import { mkdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { BROWSER_PARAMETERS, findBrowser } from '#server/core/files/browser.ts';
import { runProgram } from '#server/core/files/programs.ts';
import { isFileLocked } from '#server/core/process-lock.ts';
import { settings } from '#server/core/settings.ts';
import { LONGEST_MS } from '../coming-end.ts';

const folderOf = (meetingId: string) => resolve(settings.data, 'listening', meetingId);
const lockIn = (folder: string) => join(folder, 'keeper.lock');

/** Whether there is one, also when an earlier process of this server has opened it. */
export const hasPage = (meetingId: string): boolean => isFileLocked(lockIn(folderOf(meetingId)));

/** Resolves once it is gone. It goes on when this server is gone, and `signal` ends it. */
export async function openPage(meetingId: string, key: string, signal: AbortSignal): Promise<void> {
  const browser = await findBrowser();
  if (!browser) return;
  const folder = folderOf(meetingId);
  await mkdir(folder, { recursive: true });
  const keeper = fileURLToPath(new URL('page-keeper.ts', import.meta.url));
  const parameters = [
    ...BROWSER_PARAMETERS,
    '--mute-audio',
    '--autoplay-policy=no-user-gesture-required',
    // The others have to find it, and it has no camera by which it would be trusted with addresses. The lists below the address bar are
    // pages of their own, which nobody needs here.
    '--disable-features=WebRtcHideLocalIpsWithMdns,WebUIOmniboxPopup,WebUIOmniboxAimPopup',
    `--unsafely-treat-insecure-origin-as-secure=${settings.here}`,
    ...(settings.http2 ? ['--ignore-certificate-errors'] : []),
    `--user-data-dir=${folder}/profile`,
    `${settings.here}/listener.html#${key}`,
  ];
  const keeping = [keeper, lockIn(folder), String(LONGEST_MS), browser, ...parameters];
  await runProgram(process.execPath, keeping, {
    most: LONGEST_MS,
    signal,
    folder,
    isAwaited: true,
    outlives: true,
    // It opens a socket there, and the path of one has to be short.
    settings: { TMPDIR: tmpdir() },
  });
}

/** It has sent everything. */
export const forgetPage = (meetingId: string): Promise<void> =>
  // Its browser may be writing its last words there.
  rm(folderOf(meetingId), { recursive: true, force: true, maxRetries: 5, retryDelay: 100 });
