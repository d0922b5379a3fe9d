import { spawnSync } from 'node:child_process';
import { fail, installPackages, run } from './setup.mjs';

await installPackages();
findBrowser();
run('npm', ['run', '--silent', 'check'], 'The checks found something to mend.');
run('npm', ['run', '--silent', 'words', '--', '--check'], 'The word catalogues need mending.');
run('npm', ['run', '--silent', 'build', '--', '--logLevel', 'warn'], 'The pages could not be built.');
run('npm', ['run', '--silent', 'build:desktop'], 'The desktop app could not be built.');
run('npm', ['run', '--silent', 'browser'], 'A browser test failed.');

/** The browser tests drive Chromium; where we may, we install Debian's. */
function findBrowser() {
  const missing = () => !process.env.CHROMIUM && spawnSync('which', ['chromium']).status !== 0;
  if (!missing()) return;
  if (process.getuid?.() === 0 && spawnSync('which', ['apt-get']).status === 0) {
    console.log('Installing Chromium for the browser tests…');
    const quiet = {
      stdio: ['ignore', 'ignore', 'inherit'],
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    };
    spawnSync('apt-get', ['update', '-qq'], quiet);
    spawnSync('apt-get', ['install', '-y', '-qq', 'chromium', 'fonts-noto-core'], quiet);
  }
  if (missing()) fail('The browser tests need Chromium: install it, or name the program in CHROMIUM.');
}
