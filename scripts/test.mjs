import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { fail, installPackages, run } from './setup.mjs';

/** With which the spelling of translations is checked. */
const DICTIONARIES = [
  ['de_DE', 'hunspell-de-de'],
  ['ar', 'hunspell-ar'],
];

// Debian keeps its servers where ordinary people's paths do not look.
process.env.PATH += ':/usr/sbin';
await installPackages();
findPrograms();
run('npm', ['run', '--silent', 'check'], 'The checks found something to mend.');
run('npm', ['run', '--silent', 'words', '--', '--check'], 'The word catalogues need mending.');
run('npm', ['run', '--silent', 'build', '--', '--logLevel', 'warn'], 'The pages could not be built.');
run('npm', ['run', '--silent', 'build:desktop'], 'The desktop app could not be built.');
run('npm', ['run', '--silent', 'browser'], 'A browser test failed.');

/**
 * The browser tests drive Chromium, and once the WebKit of iPhones; mail is read from a real mail server, and the server makes films and documents fit to
 * show, and reads pictures, with programs of others; backups are made with those that SETTINGS.md names. Where we may, we install
 * Debian's.
 */
function findPrograms() {
  const has = (program) => spawnSync('which', [program]).status === 0;
  const hasBrowser = () => Boolean(process.env.CHROMIUM) || has('chromium');
  const missing = [
    ...(hasBrowser() ? [] : ['chromium', 'fonts-noto-core']),
    ...(has('dovecot') ? [] : ['dovecot-imapd']),
    ...(has('ffmpeg') ? [] : ['ffmpeg']),
    ...(has('WebKitWebDriver') ? [] : ['webkit2gtk-driver']),
    ...(has('Xvfb') ? [] : ['xvfb']),
    ...(has('tesseract') ? [] : ['tesseract-ocr']),
    ...['sqlite3', 'rsync'].filter((program) => !has(program)),
    ...(has('hunspell') ? [] : ['hunspell']),
    ...DICTIONARIES.filter(([file]) => !existsSync(`/usr/share/hunspell/${file}.dic`)).map(
      ([, name]) => name,
    ),
    ...(has('soffice') ? [] : ['writer', 'calc', 'impress'].map((part) => `libreoffice-${part}-nogui`)),
  ];
  if (missing.length > 0 && process.getuid?.() === 0 && has('apt-get')) {
    console.log(`Installing ${missing.join(', ')} for the tests…`);
    const quiet = {
      stdio: ['ignore', 'ignore', 'inherit'],
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    };
    spawnSync('apt-get', ['update', '-qq'], quiet);
    spawnSync('apt-get', ['install', '-y', '-qq', ...missing], quiet);
  }
  if (!hasBrowser()) fail('The browser tests need Chromium: install it, or name the program in CHROMIUM.');
  if (!has('dovecot')) console.log('Tests with a real mail server are left out: Dovecot is not installed.');
  if (!has('ffmpeg')) console.log('Tests that convert films are left out: ffmpeg is not installed.');
  if (!has('WebKitWebDriver') || !has('Xvfb'))
    console.log('The test in the browser of iPhones is left out: WebKit’s driver or Xvfb is not installed.');
  if (!has('tesseract'))
    console.log('Tests that read pictures are left out: tesseract-ocr is not installed.');
  if (!has('sqlite3') || !has('rsync'))
    console.log('Nobody checks that backups can be restored: sqlite3 or rsync is not installed.');
  if (!has('hunspell')) console.log('Nobody checks the spelling of translations: hunspell is not installed.');
  if (!has('soffice')) console.log('Tests that show documents are left out: LibreOffice is not installed.');
}
