/*
 * Sends bodies that never end and checks that the server answers 413 after taking only part of
 * them.
 */
import { expect, test } from 'vitest';
import { openTestServer } from '../testing.ts';

const server = openTestServer();

/** As much as anyone wants to send, and how much of it was read. */
function endless() {
  let sent = 0;
  const body = new ReadableStream<Uint8Array>({
    pull: (stream) => {
      // Counts what is pulled, buffered chunks included, so it is never less than what the server
      // read.
      sent += 64 * 1024;
      stream.enqueue(new Uint8Array(64 * 1024).fill(32));
    },
  });
  return { body, sent: () => sent };
}

const MB = 1024 * 1024;

test.each([
  ['a stranger’s form', '/halvo-account/sign-in', MB / 4],
  ['a stranger’s JSON', '/api/auth/native/token', MB / 4],
  ['what somebody at work writes', '/api/v1/chat/channels', MB],
])('%s is read up to its limit', async (_, path, most) => {
  const ann = server.join(server.organization(), 'Ann', 'owner');
  const headers = { authorization: `Bearer ${ann.token}`, 'x-ketto-request': '1' };
  const { body, sent } = endless();
  const request = { method: 'POST', headers, body, duplex: 'half' } as const;
  expect((await server.fetch(path, request)).status).toBe(413);
  // Below MB / 4 = 262,144 bytes, at most three chunks of 65,536 were pulled; below MB, at most
  // fifteen.
  expect(sent()).toBeLessThan(most);
});
