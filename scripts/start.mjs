import { spawn, spawnSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import util from 'node:util';
import { fail, hasDisplay, installPackages, run } from './setup.mjs';

const given = existsSync('.env') ? util.parseEnv?.(readFileSync('.env', 'utf8')) : {};
const settings = { VARNO_DEMO: '1', ...given, ...process.env };
refuseBesideRunning(settings.VARNO_DATA || '.data');
await installPackages();
run('npm', ['run', '--silent', 'build', '--', '--logLevel', 'warn'], 'The pages could not be built.');

const node = spawnSync('npx', ['node', '-p', 'process.execPath'], {
  encoding: 'utf8',
  shell: process.platform === 'win32',
});
// What requests leave behind would pile up to 128 MB, and make nothing faster.
const server = spawn(node.stdout.trim(), ['--max-semi-space-size=16', 'server/main.ts'], {
  stdio: ['inherit', 'inherit', 'inherit', 'ipc'],
  env: settings,
});
const running = [server];
let isStopping = false;
server.on('message', ({ address }) => openApp(address));
server.on('exit', (code) => process.exit(code ?? 0));
server.on('error', () => fail('The server could not be started.'));
for (const signal of ['SIGINT', 'SIGTERM']) {
  process.on(signal, () => {
    isStopping = true;
    for (const child of running) child.kill(signal);
  });
}

/** What follows would take the packages and pages of a server away that runs here. */
function refuseBesideRunning(data) {
  const own = 'node_modules/node/bin/node';
  if (!existsSync(own)) return;
  const { status } = spawnSync(own, ['scripts/is-running.ts', data], { stdio: 'ignore' });
  if (status === 3) fail(`Halvo Varno is running already, with the data folder ${data}. Stop it first.`);
}

function openApp(address) {
  if (!hasDisplay()) console.log('There is no display here: open the address in a browser.');
  // The desktop app trusts no certificate that a server made for itself; people may.
  else if (address.startsWith('https:')) openInBrowser(address);
  else openDesktop(address);
}

/** What the desktop app lacks, it says itself. The browser shows the same pages. */
function openDesktop(address) {
  const env = { ...process.env, VARNO_URL: address };
  const app = spawn(process.execPath, ['scripts/desktop.mjs'], { stdio: 'inherit', env });
  running.push(app);
  app.on('exit', (code) => {
    if (code && !isStopping) openInBrowser(address);
  });
}

function openInBrowser(address) {
  console.log('Opening it in your browser…');
  const opener = { darwin: 'open', win32: 'explorer' }[process.platform] ?? 'xdg-open';
  const tellAddress = () => console.log(`Your browser could not be opened. Open ${address}/app in it.`);
  spawn(opener, [`${address}/app`], { stdio: 'ignore', detached: true })
    .on('error', tellAddress)
    // Windows' opener always answers 1.
    .on('exit', (code) => code > 1 && tellAddress())
    .unref();
}
