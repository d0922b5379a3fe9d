/** Loaded into a server that is measured: tells how long its event loop kept others waiting since it was last asked. */
import { createServer } from 'node:http';
import { monitorEventLoopDelay } from 'node:perf_hooks';

const RESOLUTION_MS = 1;

const delays = monitorEventLoopDelay({ resolution: RESOLUTION_MS });
delays.enable();
createServer((_, response) => {
  const inMs = (share: number) => delays.percentile(share) / 1e6 - RESOLUTION_MS;
  response.end(JSON.stringify({ half: inMs(50), most: inMs(99), longest: delays.max / 1e6 }));
  delays.reset();
}).listen(Number(process.env.LOOP_DELAY_PORT), '127.0.0.1');
