/**
 * What `npm start` and `npm test` do before anything else. Plain JavaScript for whatever Node the computer has:
 * the project's own Node is only there once this has run.
 */
import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, statSync } from 'node:fs';
import { fileURLToPath } from 'node:url';

process.chdir(fileURLToPath(new URL('..', import.meta.url)));

const options = { stdio: 'inherit', shell: process.platform === 'win32' };

/** Installs the packages when they are missing or older than the lock file. */
export async function installPackages() {
  const [major, minor] = process.versions.node.split('.').map(Number);
  if (major < 20 || (major === 20 && minor < 19)) {
    fail(
      `Halvo Varno needs Node 20.19 or newer to install itself; this computer has ${process.versions.node}.`,
    );
  }
  const installed = 'node_modules/.package-lock.json';
  if (existsSync(installed) && statSync(installed).mtimeMs >= statSync('package-lock.json').mtimeMs) return;
  console.log('Installing what is missing…');
  const npm = spawn('npm', ['ci', '--no-audit', '--no-fund', '--loglevel', 'error'], options);
  // Left alone, it would go on for half a minute, in the way of the next try. That one begins anew.
  const breakOff = () => {
    npm.kill('SIGKILL');
    process.exit(130);
  };
  process.once('SIGINT', breakOff);
  const [status] = await once(npm, 'exit');
  process.off('SIGINT', breakOff);
  if (status !== 0) fail('The packages could not be installed.');
}

/** Runs a command to its end, and ends this one with a plain sentence when it fails. */
export function run(command, parameters, sentence) {
  const { status } = spawnSync(command, parameters, options);
  if (status !== 0) fail(sentence);
}

/** Whether anybody could see a window here. */
export const hasDisplay = () =>
  process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);

export function fail(sentence) {
  console.error(sentence);
  process.exit(1);
}
