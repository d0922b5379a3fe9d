/** Starts the real server for tests: a free port, a folder of its own, a clock that tests move. */
import { type ChildProcess, fork } from 'node:child_process';
import { once } from 'node:events';

export type TestServer = { address: string; moveClock: (ms: number) => void; stop: () => Promise<void> };

export async function startServer(data: string): Promise<TestServer> {
  const child: ChildProcess = fork('server/main.ts', {
    env: { ...process.env, VARNO_DATA: data, VARNO_PORT: '0' },
    // The runner's own flags would make the server load its modules through the runner.
    execArgv: [],
    stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
  });
  const [{ address }] = (await once(child, 'message')) as [{ address: string }];
  return {
    address,
    moveClock: (ms) => child.send({ moveClock: ms }),
    stop: async () => {
      child.kill('SIGTERM');
      await once(child, 'exit');
    },
  };
}
