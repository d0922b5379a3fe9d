/*
 * Checks which origins a page may connect to for a given media server, always as a pair for
 * sockets and HTTP.
 */
import { expect, test } from 'vitest';
import { mediaServers } from './page-sources.ts';

// The last one only contains `livekit.cloud`; the pattern wants it at the end, so no wildcard is
// added.
test.each([
  ['ws://127.0.0.1:7880', ['ws://127.0.0.1:7880', 'http://127.0.0.1:7880']],
  ['https://media.example', ['wss://media.example', 'https://media.example']],
  [
    'wss://winter-x1.livekit.cloud',
    [
      'wss://winter-x1.livekit.cloud',
      'https://winter-x1.livekit.cloud',
      'wss://*.livekit.cloud',
      'https://*.livekit.cloud',
    ],
  ],
  ['wss://livekit.cloud.example', ['wss://livekit.cloud.example', 'https://livekit.cloud.example']],
])('pages reach %s, and the servers that it sends them to', (url, servers) => {
  expect(mediaServers(url)).toEqual(servers);
});
