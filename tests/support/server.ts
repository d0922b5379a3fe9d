/** Starts the real server for tests: a free port, a folder of its own, a clock that tests move. */
import { type ChildProcess, fork } from 'node:child_process';
import { once } from 'node:events';

export type TestServer = {
  address: string;
  data: string;
  moveClock: (ms: number) => void;
  /** Undoes every move. */
  resetClock: () => void;
  stop: () => Promise<void>;
  /** As when the power goes. */
  kill: () => Promise<void>;
};

/** `settings` are given as the environment variables that a person would set. */
export async function startServer(data: string, settings: NodeJS.ProcessEnv = {}): Promise<TestServer> {
  const child: ChildProcess = fork('server/main.ts', {
    env: {
      ...process.env,
      VARNO_DATA: data,
      VARNO_PORT: '0',
      VARNO_CHANNEL_MAIL_PORT: '0',
      VARNO_MAIL_DIRECTORY: 'none',
      VARNO_COUNTRY_LIST: 'none',
      VARNO_DEMO: '1',
      ...settings,
    },
    // As `npm start` has it. The runner's own flags would make the server load its modules through the runner.
    execArgv: ['--max-semi-space-size=16'],
    stdio: ['ignore', 'ignore', 'pipe', 'ipc'],
  });
  child.stderr?.on('data', (words: Buffer) => process.stderr.write(words));
  const [{ address }] = (await once(child, 'message')) as [{ address: string }];
  const end = async (signal: NodeJS.Signals) => {
    child.kill(signal);
    // Not at `exit`: its helper processes complain through it, too, and still write into its folder as they end.
    await once(child, 'close');
  };
  let movedBy = 0;
  const moveClock = (ms: number) => {
    movedBy += ms;
    child.send({ moveClock: ms });
  };
  return {
    address,
    data,
    moveClock,
    resetClock: () => moveClock(-movedBy),
    stop: () => end('SIGTERM'),
    kill: () => end('SIGKILL'),
  };
}
