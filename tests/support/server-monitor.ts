/**
 * Loaded into a server that is measured. It tells how long the event loop kept others waiting, and how much memory was
 * in use, since it was last asked:
 *
 *   const server = await startServer(data, monitoring);
 *   const { delay } = await sinceLast();
 *
 * `VARNO_PROFILE=.cache/profiles npm run bench chat-server` also keeps what the processor did in each of these stretches, for the
 * browser's developer tools.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { Session } from 'node:inspector';
import { join } from 'node:path';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { isMainThread } from 'node:worker_threads';

const PORT = Number(process.env.MONITOR_PORT || 4399);
const RESOLUTION_MS = 1;

export const monitoring = {
  NODE_OPTIONS: `${process.env.NODE_OPTIONS ?? ''} --import=./tests/support/server-monitor.ts`,
  MONITORED: '1',
};

type Measured = {
  /** In ms: half of the time, 99 of 100 times, at most. */
  delay: { half: number; most: number; longest: number };
  /** In MB, at most. */
  memory: number;
};

export async function sinceLast(): Promise<Measured> {
  return (await (await fetch(`http://127.0.0.1:${PORT}`)).json()) as Measured;
}

/** Returns what ends a stretch and begins the next one. */
function keepProfiles(folder: string): () => void {
  mkdirSync(folder, { recursive: true });
  const session = new Session();
  session.connect();
  session.post('Profiler.enable');
  session.post('Profiler.start');
  let stretch = 0;
  return () => {
    session.post('Profiler.stop', (_, { profile }) =>
      writeFileSync(join(folder, `${stretch}.cpuprofile`), JSON.stringify(profile)),
    );
    stretch += 1;
    session.post('Profiler.start');
  };
}

// The server's other threads and processes load this too.
if (process.env.MONITORED && isMainThread && process.argv[1]?.endsWith(join('server', 'main.ts'))) {
  const endStretch = process.env.VARNO_PROFILE ? keepProfiles(process.env.VARNO_PROFILE) : () => {};
  const delays = monitorEventLoopDelay({ resolution: RESOLUTION_MS });
  const inMs = (share: number) => Math.max(0, delays.percentile(share) / 1e6 - RESOLUTION_MS);
  const inMb = () => Math.round(process.memoryUsage.rss() / 1024 / 1024);
  let memory = 0;
  setInterval(() => {
    memory = Math.max(memory, inMb());
  }, 20);
  delays.enable();
  createServer((_, response) => {
    const delay = { half: inMs(50), most: inMs(99), longest: inMs(100) };
    response.end(JSON.stringify({ delay, memory } satisfies Measured));
    endStretch();
    delays.reset();
    memory = inMb();
  }).listen(PORT, '127.0.0.1');
}
