/** A website of somebody else's, with whatever stands in its pages. Its names lead to this computer. */
import { createServer } from 'node:http';
import { launchOptions } from './chromium.ts';
import { listenAnywhere } from './ports.ts';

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
  const port = await listenAnywhere(server);
  return { port, close: () => server.close() };
}
