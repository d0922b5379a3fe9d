/** A website of somebody else's, with whatever stands in its pages. Its names lead to this computer. */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { launchOptions } from './chromium.ts';

/** A browser that finds it under the names of `.example`. */
export const findsWebsites = {
  ...launchOptions,
  args: [...launchOptions.args, '--host-resolver-rules=MAP *.example 127.0.0.1'],
};

export type Website = { port: number; close: () => void };

/** `page`: the HTML of each page. */
export async function openWebsite(page: () => string): Promise<Website> {
  const server = createServer((_, answer) => {
    answer.setHeader('content-type', 'text/html; charset=utf-8');
    answer.end(
      `<!doctype html><html lang="en"><title>Boilers</title><main><h1>Boilers</h1></main>${page()}</html>`,
    );
  });
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  return { port, close: () => server.close() };
}
