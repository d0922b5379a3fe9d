/**
 * A process of its own, which holds a browser with one page and ends with that: when the page closes itself, breaks down, or has taken
 * too long. The browser ends when this process does, in whatever way. Both go on while the server starts anew.
 */
import { spawn } from 'node:child_process';
import { lockFile } from '#server/core/process-lock.ts';

const [lock = '', most, browser = '', ...parameters] = process.argv.slice(2);
// The server looks whether somebody has it. Forgotten, it would let go.
const held = lockFile(lock, 5000);
process.on('exit', () => held.close());

// Over the third it takes orders, over the fourth it tells. It ends once they are closed.
const child = spawn(browser, [...parameters, '--remote-debugging-pipe'], {
  stdio: ['ignore', 'ignore', 'inherit', 'pipe', 'pipe'],
});
const orders = child.stdio[3] as NodeJS.WritableStream;
const told = child.stdio[4] as NodeJS.ReadableStream;
child.on('error', () => process.exit(1));
child.on('exit', (code) => process.exit(code ?? 1));
orders.on('error', () => {});
orders.write(
  `${JSON.stringify({ id: 1, method: 'Target.setDiscoverTargets', params: { discover: true } })}\0`,
);

type Event = {
  method?: string;
  params?: { targetId?: string; targetInfo?: { targetId: string; type: string } };
};

let page: string | undefined;
function hear({ method, params }: Event): void {
  const { targetInfo, targetId } = params ?? {};
  if (targetInfo?.type === 'page') page ??= targetInfo.targetId;
  if (targetId !== undefined && targetId === page && /Destroyed|Crashed/.test(method ?? '')) end();
}

function end(): void {
  orders.end();
  // Unless it hangs.
  setTimeout(() => child.kill('SIGKILL'), 5000);
}
setTimeout(end, Number(most));

let rest = '';
told.setEncoding('utf8').on('data', (more: string) => {
  const events = (rest + more).split('\0');
  rest = events.pop() ?? '';
  for (const event of events) hear(JSON.parse(event) as Event);
});
