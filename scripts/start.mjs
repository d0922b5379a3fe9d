import { spawn, spawnSync } from 'node:child_process';
import { fail, installPackages, run } from './setup.mjs';

await installPackages();
run('npm', ['run', '--silent', 'build', '--', '--logLevel', 'warn'], 'The pages could not be built.');

const node = spawnSync('npx', ['node', '-p', 'process.execPath'], {
  encoding: 'utf8',
  shell: process.platform === 'win32',
});
const server = spawn(node.stdout.trim(), ['--env-file-if-exists=.env', 'server/main.ts'], {
  stdio: ['inherit', 'inherit', 'inherit', 'ipc'],
});
server.on('message', ({ address }) => openInBrowser(address));
server.on('exit', (code) => process.exit(code ?? 0));
server.on('error', () => fail('The server could not be started.'));
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => server.kill(signal));

/** Without a display the address that the server printed is all there is to do. */
function openInBrowser(address) {
  const { platform, env } = process;
  if (platform === 'linux' && !env.DISPLAY && !env.WAYLAND_DISPLAY) {
    console.log('There is no display here: open the address in a browser.');
    return;
  }
  const opener = { darwin: 'open', win32: 'explorer' }[platform] ?? 'xdg-open';
  spawn(opener, [`${address}/app`], { stdio: 'ignore', detached: true })
    .on('error', () => console.log('Open the address in a browser.'))
    .unref();
}
