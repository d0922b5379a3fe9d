/**
 * Serves the app's own schemes. Chromium takes no schemes from outside, so a page of `app://varno` stands at
 * `https://varno.app.localhost`, which leads to a server of this process: HTTP/2, or six open streams would
 * stop a page. Handlers and the main process only ever see `app://varno`.
 */
import { createHash, generateKeyPairSync } from 'node:crypto';
import { once } from 'node:events';
import {
  constants,
  createSecureServer,
  type Http2SecureServer,
  type Http2ServerRequest,
  type Http2ServerResponse,
  type OutgoingHttpHeaders,
} from 'node:http2';
import type { AddressInfo } from 'node:net';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { ReadableStream } from 'node:stream/web';

type Handler = Parameters<Electron.Protocol['handle']>[1];

const privileges = new Map<string, Electron.Privileges>();
const handlers = new Map<string, Handler>();

export const protocol = {
  registerSchemesAsPrivileged(schemes) {
    for (const { scheme, privileges: granted = {} } of schemes) privileges.set(scheme, granted);
  },
  handle(scheme, handler) {
    if (handlers.has(scheme)) throw new Error(`Failed to register protocol: ${scheme}`);
    handlers.set(scheme, handler);
  },
  unhandle(scheme) {
    if (!handlers.delete(scheme)) throw new Error(`Failed to unhandle protocol: ${scheme}`);
  },
  isProtocolHandled: (scheme) => handlers.has(scheme),
} satisfies Partial<Electron.Protocol>;

/** Where Chromium finds an address of the app's own schemes; other addresses stay as they are. */
export function inBrowser(address: string): string {
  return address.replace(/^([a-z][\w+-]*):\/\/([^/?#]+)/i, (whole, scheme: string, host: string) =>
    privileges.has(scheme) ? `https://${host}.${scheme}.localhost` : whole,
  );
}

/** The address as the main process knows it. */
export function inApp(address: string): string {
  return address.replace(/^https:\/\/([^/?#]+)\.([\w+-]+)\.localhost(?=[/?#]|$)/i, (whole, host, scheme) =>
    privileges.has(scheme) ? `${scheme}://${host}` : whole,
  );
}

/** Whether an address of the browser's is that of the empty page. No page of the web can have it. */
export const isEmptyPage = (address: string): boolean =>
  inApp(address) !== address && new URL(address).pathname === RUNTIME_PATH;

/** The answer of a handler for one request, as the browser or `net.fetch` asks it. */
export async function askHandler(request: Request): Promise<Response | undefined> {
  return handlers.get(new URL(request.url).protocol.slice(0, -1))?.(request);
}

/** Answers a page's call that cannot wait; undefined when the call is no such one. */
export type AnswerCall = (call: string) => Promise<string | undefined>;

/** On every origin of the app's: where a page's calls go, and the empty page that a window begins with. */
export const RUNTIME_PATH = '/.desktop-runtime';

/**
 * Starts the server and gives the switches that lead Chromium to it. `certified` resolves when the server can be
 * reached: the browser starts meanwhile, for which the key is enough.
 */
export async function serveSchemes(
  answerCall: AnswerCall,
): Promise<{ switches: string[]; certified: Promise<void> }> {
  const { privateKey, publicKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' });
  const server = createSecureServer({}, (request, response) => {
    serve(request, response, answerCall).catch(() => response.stream.close(constants.NGHTTP2_INTERNAL_ERROR));
  });
  server.on('sessionError', () => {});
  server.listen(0, '127.0.0.1').unref();
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  const fingerprint = createHash('sha256').update(publicKey.export({ type: 'spki', format: 'der' }));
  return {
    switches: [
      `--host-resolver-rules=MAP *.localhost:443 127.0.0.1:${port}`,
      `--ignore-certificate-errors-spki-list=${fingerprint.digest('base64')}`,
    ],
    certified: certify(server, {
      privateKey: privateKey.export({ type: 'pkcs8', format: 'pem' }).toString(),
      publicKey: publicKey.export({ type: 'spki', format: 'pem' }).toString(),
    }),
  };
}

async function certify(
  server: Http2SecureServer,
  keyPair: { privateKey: string; publicKey: string },
): Promise<void> {
  const { generate } = await import('selfsigned');
  const { cert } = await generate([{ name: 'commonName', value: 'localhost' }], {
    keyType: 'ec',
    algorithm: 'sha256',
    keyPair,
  });
  server.setSecureContext({ key: keyPair.privateKey, cert });
}

async function serve(
  incoming: Http2ServerRequest,
  outgoing: Http2ServerResponse,
  answerCall: AnswerCall,
): Promise<void> {
  if (incoming.url === RUNTIME_PATH) {
    const call = Buffer.concat(await incoming.toArray()).toString();
    const answer = call === '' ? '' : await answerCall(call);
    if (answer === undefined) throw new Error('A page asks with a key that is not its own.');
    outgoing.setHeader('content-type', call === '' ? 'text/html' : 'text/plain');
    outgoing.end(answer);
    return;
  }
  const { scheme, host } = partsOf(incoming.authority);
  if (incoming.headers['service-worker'] && !privileges.get(scheme)?.allowServiceWorkers) {
    throw new Error(`${scheme}: takes no service workers`);
  }
  const response = await askHandler(requestOf(incoming, `${scheme}://${host}`));
  if (!response || response.type === 'error') throw new Error(`Nothing answers ${scheme}:`);
  outgoing.writeHead(response.status, headersFor(response, scheme));
  if (!response.body) {
    outgoing.end();
    return;
  }
  // A page that stops listening ends the handler's stream with it.
  await pipeline(Readable.fromWeb(response.body as ReadableStream), outgoing).catch(() => {});
}

function partsOf(authority: string): { scheme: string; host: string } {
  const [, host = '', scheme = ''] = /^(.*)\.([^.]+)\.localhost$/.exec(authority) ?? [];
  return { scheme, host };
}

/** What a page's request to a scheme of the app's own never carries, because no network takes part in it. */
const NETWORK_HEADER = /^(:.*|host|cookie|accept-encoding|priority|sec-fetch-.*)$/;

function requestOf(incoming: Http2ServerRequest, origin: string): Request {
  const headers = new Headers();
  for (const [name, value] of Object.entries(incoming.headers)) {
    if (NETWORK_HEADER.test(name)) continue;
    headers.set(name, ADDRESS_HEADER.test(name) ? inApp(String(value)) : String(value));
  }
  const withBody = incoming.method !== 'GET' && incoming.method !== 'HEAD';
  return new Request(`${origin}${incoming.url}`, {
    method: incoming.method,
    headers,
    ...(withBody && { body: Readable.toWeb(incoming), duplex: 'half' }),
  } as RequestInit);
}

const ADDRESS_HEADER = /^(origin|referer|location|access-control-allow-origin)$/;

/** What HTTP/2 leaves to the connection. */
const CONNECTION_HEADER = /^(connection|keep-alive|proxy-connection|transfer-encoding|upgrade)$/;

function headersFor(response: Response, scheme: string): OutgoingHttpHeaders {
  const headers: OutgoingHttpHeaders = {};
  for (const [name, value] of response.headers) {
    if (CONNECTION_HEADER.test(name)) continue;
    if (ADDRESS_HEADER.test(name)) headers[name] = inBrowser(value);
    else headers[name] = name.startsWith('content-security-policy') ? policyFor(value, scheme) : value;
  }
  // The browser keeps no copies of what such a scheme answers.
  headers['cache-control'] = 'no-store';
  return headers;
}

/** A content security policy names origins among other words, or the scheme alone. */
function policyFor(policy: string, scheme: string): string {
  const word = new RegExp(`(?<=^|\\s)${scheme}:(\\/\\/[^\\s;]+)?`, 'g');
  return policy.replace(word, (address, rest) =>
    rest ? inBrowser(address) : `https://*.${scheme}.localhost`,
  );
}
