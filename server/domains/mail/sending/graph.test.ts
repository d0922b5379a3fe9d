/*
 * Makes the network fail in four ways and checks which error `sendByGraph` reports for each. What
 * matters is whether the e-mail may already have arrived: without a connection it cannot have,
 * while after a broken one nobody knows, and another try could deliver it twice.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { settings } from '#server/core/settings.ts';
import { sendByGraph } from './graph.ts';

/**
 * Taken once, on loading, before the test puts its own credentials there. `settings` is shared, so
 * they would otherwise stay for whatever runs next in this process.
 */
const before = settings.providers.microsoft;
afterEach(() => {
  settings.providers.microsoft = before;
  vi.unstubAllGlobals();
});

test('whoever may have sent an e-mail twice is warned, and nobody else', async () => {
  settings.providers.microsoft = { id: 'app', secret: 'secret' };
  const mail = { from: 'a@a.example', to: ['b@b.example'], cc: [], bcc: [], subject: 'Hello', text: 'Hello' };
  // The first two fail before anything could be sent, the last two on a connection that may
  // already have carried the e-mail.
  const failures: [string, string][] = [
    ['ECONNREFUSED', 'connection_failed'],
    ['ENOTFOUND', 'connection_failed'],
    ['UND_ERR_SOCKET', 'interrupted'],
    ['ECONNRESET', 'interrupted'],
  ];
  for (const [code, deliveryError] of failures) {
    // The code lies in `cause`, where Node's `fetch` puts it, while `sendByGraph` reads `code`
    // from the error that it catches. So the cases also cover how the one becomes the other.
    vi.stubGlobal('fetch', () => Promise.reject(new TypeError('fetch failed', { cause: { code } })));
    // They share what stands in for the network.
    expect(await sendByGraph('token', mail), code).toEqual({ delivery: 'failed', deliveryError });
  }
});
