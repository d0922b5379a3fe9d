/** Requests of the main process. */
import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { type RequestOptions, request as requestPlainly } from 'node:http';
import { request as requestSafely } from 'node:https';
import { Readable } from 'node:stream';
import { fileURLToPath } from 'node:url';
import { getMimeType } from 'hono/utils/mime';
import { askHandler, protocol } from './schemes.ts';

type Init = RequestInit & { bypassCustomProtocolHandlers?: boolean };

/** Like a page's own `fetch`, for files and the app's own schemes too. No cookies are kept. */
async function fetchAnything(input: string | Request, init: Init = {}): Promise<Response> {
  // The flag is this runtime's own; taking it out leaves plain `fetch` options.
  const { bypassCustomProtocolHandlers: bypass, ...options } = init;
  const address = typeof input === 'string' ? input : input.url;
  // `protocol` ends in a colon, so `file:` becomes `file`. A relative address throws here, which
  // rejects the promise.
  const scheme = new URL(address).protocol.slice(0, -1);
  // Handlers come before files and the network, even for `file` or `https`. With the flag, a
  // handler can fetch the real address without being asked again itself.
  if (!bypass && protocol.isProtocolHandled(scheme)) {
    // No answer from the handler becomes a network-error response, not a rejection.
    return (await askHandler(new Request(input, options))) ?? Response.error();
  }
  return scheme === 'file' ? readFile(address) : fetch(input, options);
}

async function readFile(address: string): Promise<Response> {
  const path = fileURLToPath(address);
  // Awaited before the response is made, so a missing file rejects the fetch instead of breaking
  // the body halfway. Every failure of `stat` gives this same error.
  const { size, mtime } = await stat(path).catch(() => {
    throw new Error('net::ERR_FILE_NOT_FOUND');
  });
  // The body is streamed, so a large file is not held in memory whole.
  return new Response(Readable.toWeb(createReadStream(path)) as unknown as BodyInit, {
    headers: {
      'content-type': getMimeType(path) ?? 'application/octet-stream',
      'content-length': String(size),
      'last-modified': mtime.toUTCString(),
    },
  });
}

export const net = {
  fetch: fetchAnything,
  /** Node's own request has the events and functions that callers use. */
  request: (options: Electron.ClientRequestConstructorOptions) =>
    (options.protocol === 'https:' ? requestSafely : requestPlainly)(
      options as RequestOptions,
    ) as unknown as Electron.ClientRequest,
} satisfies Partial<Electron.Net>;
