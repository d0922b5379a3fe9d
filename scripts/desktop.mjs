/** `npm run desktop`: opens the desktop app, on Electron's own program where it is installed, else on our runtime. */
import { spawn } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fail, hasDisplay, run } from './setup.mjs';

if (!hasDisplay()) {
  fail(
    'The desktop app needs a display, and there is none here. `npm start` serves the same app to browsers.',
  );
}
if (!existsSync('dist/www')) run('npm', ['run', '--silent', 'build'], 'The pages could not be built.');
run('npm', ['run', '--silent', 'build:desktop'], 'The desktop app could not be built.');

// The browser in which people sign in comes back with a link, which would otherwise open nothing.
const settings = { VARNO_DESKTOP_REGISTER_LINKS: '1', ...process.env };
const app = spawn(program(), ['.', ...process.argv.slice(2)], { stdio: 'inherit', env: settings });
app.on('exit', (code) => process.exit(code ?? 0));
app.on('error', () => fail('The desktop app could not be started.'));
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => app.kill(signal));

/** Where Electron's package has its program, it names the file; to ask the package itself starts a download. */
function program() {
  const electron = 'node_modules/electron';
  const name = join(electron, 'path.txt');
  const installed = existsSync(name) && join(electron, 'dist', readFileSync(name, 'utf8').trim());
  if (installed && existsSync(installed)) return installed;
  if (process.platform === 'win32')
    fail('Install the program that shows the app first: npx install-electron');
  return 'desktop-runtime/electron';
}
