/*
 * Runs a small HTTP server on this machine that stands in for an app. Each request is read to its
 * end, recorded in `heard` and then answered with whatever `answer` holds at that moment, so a
 * test can change the answer between requests. The caller has to call `stop` when done.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';

/**
 * `raw` is kept beside the parsed body because a signature covers the exact text.
 */
type Heard = { path: string; headers: Record<string, string>; raw: string; body: Record<string, unknown> };

/** A connected app somewhere else: what it hears, and what it answers to each request. */
export async function startApp() {
  const app = {
    heard: [] as Heard[],
    answer: { status: 200 } as { status: number; body?: unknown },
    address: '',
    // `close` only stops new connections; those kept alive would hold the server open, so they are
    // ended too.
    stop: () => {
      server.close();
      server.closeAllConnections();
    },
  };
  const server = createServer((request, response) => {
    void (async () => {
      const raw = await text(request);
      const headers = request.headers as Record<string, string>;
      app.heard.push({ path: request.url ?? '', headers, raw, body: JSON.parse(raw) as Heard['body'] });
      const { status, body } = app.answer;
      response.writeHead(status).end(body === undefined ? '' : JSON.stringify(body));
    })();
  });
  // Port 0 lets the system pick a free one, which is known only once the server listens. Hence the
  // wait before `address` is set.
  await new Promise<void>((resolve) => {
    server.listen(0, '127.0.0.1', resolve);
  });
  app.address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  return app;
}
