/**
 * Requests to addresses that people gave us. They go out into the internet and never into the network in which the server
 * stands, where it would reach what they cannot reach themselves; `settings.ownServers` names the exceptions.
 */
import { lookup } from 'node:dns';
import { Agent as HttpAgent, type IncomingMessage, request as requestInClear } from 'node:http';
import { Agent as HttpsAgent, request as requestSecured } from 'node:https';
import { BlockList, isIP, type LookupFunction } from 'node:net';
import { networkInterfaces } from 'node:os';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { Refusal } from './refusal.ts';
import { onLoopback, settings } from './settings.ts';

const INSIDE = new BlockList();
for (const [net, bits] of [
  ['0.0.0.0', 8],
  ['10.0.0.0', 8],
  ['100.64.0.0', 10],
  ['127.0.0.0', 8],
  // Azure answers its own machines there.
  ['168.63.129.16', 32],
  ['169.254.0.0', 16],
  ['172.16.0.0', 12],
  ['192.0.0.0', 24],
  ['192.168.0.0', 16],
  ['198.18.0.0', 15],
  ['224.0.0.0', 3],
] as const) {
  INSIDE.addSubnet(net, bits, 'ipv4');
}
for (const [net, bits] of [
  ['::', 96],
  ['64:ff9b::', 32],
  ['100::', 64],
  ['2001::', 32],
  ['2002::', 16],
  ['fc00::', 7],
  ['fe80::', 9],
  ['ff00::', 8],
] as const) {
  INSIDE.addSubnet(net, bits, 'ipv6');
}

/** Whether a network address belongs to this computer or to a network of its own. */
export const isInside = (address: string): boolean =>
  INSIDE.check(address, isIP(address) === 6 ? 'ipv6' : 'ipv4');

/**
 * From here, the firewall before this computer does not close its public addresses. So only what is there for everybody is
 * reached there, at the usual port of websites; `port` is empty then, as in a `URL`.
 */
const isBehindFirewall = (address: string, port: string): boolean => port !== '' && isOwnAddress(address);

export const isOwnAddress = (address: string): boolean =>
  Object.values(networkInterfaces()).some((own) => own?.some((one) => one.address === address));

const isOpen = (address: string, port: string): boolean =>
  !isInside(address) && !isBehindFirewall(address, port);

/** Looks at the addresses to which the connection really goes: a name may mean another one a moment later. */
const outsideLookup =
  (port: string): LookupFunction =>
  (name, options, answer) => {
    lookup(name, { ...options, all: true }, (error, found) => {
      const outside = error ? [] : found.filter(({ address }) => isOpen(address, port));
      const [first] = outside;
      if (!first) answer(error ?? new Error(`${name} is no address of the internet.`), []);
      else if (options.all) answer(null, outside);
      else answer(null, first.address, first.family);
    });
  };

const ownLookup: LookupFunction = (name, options, answer) => {
  // Every computer calls itself so, but not every one knows it (RFC 6761).
  lookup(/(?:^|\.)localhost\.?$/i.test(name) ? 'localhost' : name, options, answer);
};

const bareHost = (address: URL): string => address.hostname.replace(/^\[|\]$/g, '');

/** Our own computer's people may reach all that it reaches; everybody else what the settings name. */
const mayBeInside = (host: string): boolean => onLoopback() || settings.ownServers.includes(host);

/** Names are looked up when we connect to them; literal addresses, however they are written, are not. */
function isSurelyInside(host: string, port: string): boolean {
  return isIP(host) ? !isOpen(host, port) : /(?:^|\.)localhost\.?$/i.test(host);
}

/**
 * For an address that somebody gives us to keep, so that they hear at once that we shall never go there. `field`: where they
 * typed it.
 */
export function needOutside(address: string, field?: string): void {
  const url = new URL(address);
  const host = bareHost(url);
  if (mayBeInside(host) || !isSurelyInside(host, url.port)) return;
  const message = `${host} is inside the network of Halvo Varno. Enter an address that can be reached over the internet.`;
  throw new Refusal(422, 'private_address', message, field ? [field] : []);
}

const PATIENCE_MS = 15_000;
const sockets = { keepAlive: true, maxSockets: 100 };
const agents = { inClear: new HttpAgent(sockets), secured: new HttpsAgent(sockets) };

type OutsideRequest = {
  method?: string;
  headers?: Readonly<Record<string, string | number>>;
  body?: string | Uint8Array | Readable;
  /** For the whole answer. It begins when the request does, not while that waits for a free connection. */
  patienceMs?: number | undefined;
};

/** It is not there, does not answer or breaks off: nothing that this server could have done better. */
export class Unreachable extends Error {
  override name = 'Unreachable';
}

/** Nothing that the answer refers to is followed: a redirect is an answer like others. */
function reach(address: string, asked: OutsideRequest): Promise<IncomingMessage> {
  const { body, patienceMs = PATIENCE_MS, ...request } = asked;
  const url = new URL(address);
  const host = bareHost(url);
  const inside = mayBeInside(host);
  if (!inside && isSurelyInside(host, url.port)) return Promise.reject(new Unreachable(`${host} is inside.`));
  const isSecured = url.protocol === 'https:';
  return new Promise<IncomingMessage>((resolve, reject) => {
    const options = {
      method: 'GET',
      ...request,
      agent: isSecured ? agents.secured : agents.inClear,
      lookup: inside ? ownLookup : outsideLookup(url.port),
    };
    let isAnswered = false;
    const asking = (isSecured ? requestSecured : requestInClear)(url, options, (answer) => {
      isAnswered = true;
      resolve(answer);
    });
    let patience: NodeJS.Timeout | undefined;
    asking.on('socket', () => {
      patience = setTimeout(() => asking.destroy(new Error('it does not answer.')), patienceMs);
    });
    asking.on('close', () => clearTimeout(patience));
    const fail = (cause: NodeJS.ErrnoException) => {
      // Whoever reads the answer hears that it breaks off.
      if (isAnswered) return;
      // The other side had just closed a connection that nobody used, and has read nothing.
      const wasClosed = asking.reusedSocket && cause.code === 'ECONNRESET' && !(body instanceof Readable);
      if (wasClosed) resolve(reach(address, asked));
      else reject(new Unreachable(`${host} cannot be reached: ${cause.message}`, { cause }));
    };
    asking.on('error', fail);
    if (body instanceof Readable) pipeline(body, asking).catch(fail);
    else asking.end(body);
  });
}

/** Answers the status. The rest of the answer is not read. */
export async function postOutside(
  address: string,
  headers: Readonly<Record<string, string | number>>,
  body: string | Uint8Array,
  patienceMs?: number,
): Promise<number> {
  const answer = await reach(address, { method: 'POST', headers, body, patienceMs });
  // It may still break off.
  answer.on('error', () => {});
  answer.resume();
  return answer.statusCode ?? 0;
}

/** The whole answer. One that is longer than `mostBytes` fails. */
export async function askOutside(
  address: string,
  request: OutsideRequest & { mostBytes?: number } = {},
): Promise<Response> {
  const { mostBytes = 1024 * 1024, ...asked } = request;
  const answer = await reach(address, asked);
  const parts: Uint8Array[] = [];
  let size = 0;
  try {
    for await (const part of answer as AsyncIterable<Uint8Array>) {
      size += part.length;
      if (size > mostBytes) throw new Error('It answers too much.');
      parts.push(part);
    }
    const { statusCode: status = 0, headers } = answer;
    const type = headers['content-type'];
    // It fails for a status that there is not.
    return new Response(size > 0 ? Buffer.concat(parts) : null, {
      status,
      headers: type ? { 'content-type': type } : {},
    });
  } catch (cause) {
    throw new Unreachable(`${new URL(address).hostname} gave no whole answer.`, { cause });
  }
}
