/** What requests bring along. None is read further than its limit, so that nobody fills the server's memory. */
import { Readable } from 'node:stream';
import { forbidden, Refusal } from '../refusal.ts';
import { settings } from '../settings.ts';

const MB = 1024 * 1024;
/** The longest texts that people write take half of it. Reading more would keep everyone else waiting. */
export const MAX_JSON_BYTES = MB / 2;
/** Of anyone who is not signed in yet. */
export const MAX_STRANGER_BYTES = 16 * 1024;

/** What comes over the connection, by request. The request's own stream copies all of it. */
const incoming = new WeakMap<Request, Readable>();

/** Comes before the request is answered. Requests of tests have no connection. */
export function rememberBody(request: Request, connection: unknown): void {
  if (connection instanceof Readable) incoming.set(request, connection);
}

function bodyOf(request: Request): AsyncIterable<Uint8Array> | Iterable<Uint8Array> {
  const connection = incoming.get(request);
  // The other one also has what came whole from a page that is gone by now.
  if (!connection || connection.destroyed) return request.body ?? [];
  // Who stops reading may still answer.
  return connection.iterator({ destroyOnReturn: false });
}

/** The bytes of an upload. Reading them fails when there are more than `most`, or when not all of them come. */
export async function* uploadOf(request: Request, most: number): AsyncGenerator<Uint8Array> {
  const needRoom = (size: number) => {
    if (size <= most) return;
    const limit = most < MB ? `${Math.floor(most / 1024)} KB` : `${Math.floor(most / MB)} MB`;
    throw new Refusal(413, 'too_large', `That is larger than ${limit}.`);
  };
  const announced = request.headers.get('content-length');
  needRoom(Number(announced));
  let size = 0;
  try {
    for await (const bytes of bodyOf(request)) {
      size += bytes.byteLength;
      needRoom(size);
      yield bytes;
    }
    // Over HTTP/2, a body that broke off before anyone read it comes as an empty one.
    if (announced === null ? request.signal.aborted : size !== Number(announced)) throw new Error('Torn');
  } catch (error) {
    if (error instanceof Refusal) throw error;
    throw new Refusal(400, 'incomplete', 'The upload broke off. Try again.');
  }
}

/** One that another website's page sends is refused before anything comes of it: it could send many, in its visitors' names. */
export async function readForm(request: Request): Promise<URLSearchParams> {
  if (isFromOtherSite(request)) throw forbidden('This request did not come from Halvo Varno.');
  return new URLSearchParams(await readText(request, MAX_STRANGER_BYTES));
}

/** Browsers tell where a form stands. Older ones, and all over plain HTTP, only tell its origin; other programs neither. */
function isFromOtherSite({ headers, url }: Request): boolean {
  const site = headers.get('sec-fetch-site');
  if (site) return site !== 'same-origin' && site !== 'none';
  const origin = headers.get('origin');
  // A proxy may ask for this server by another name than its people do.
  const own = [url, settings.url].map((address) => URL.parse(address)?.host);
  return origin !== null && !own.includes(URL.parse(origin)?.host ?? '');
}

export const readJson = async (request: Request, most = MAX_JSON_BYTES): Promise<unknown> =>
  parseJson(await readText(request, most));

export function parseJson(text: string): unknown {
  try {
    return text === '' ? undefined : JSON.parse(text);
  } catch {
    throw new Refusal(400, 'not_json', 'That request could not be read.');
  }
}

/** As it came: what is signed has to be checked so. */
export async function readText(request: Request, most: number): Promise<string> {
  const parts: Uint8Array[] = [];
  for await (const part of uploadOf(request, most)) parts.push(part);
  return new TextDecoder().decode(Buffer.concat(parts));
}
