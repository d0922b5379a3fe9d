/**
 * Requests to addresses that people gave us. They go out into the internet and never into the network in which the server
 * stands, where it would reach what they cannot reach themselves.
 */
import { lookup } from 'node:dns';
import { Agent, request } from 'node:https';
import { BlockList, isIP, type LookupFunction } from 'node:net';

const INSIDE = new BlockList();
for (const [net, bits] of [
  ['0.0.0.0', 8],
  ['10.0.0.0', 8],
  ['100.64.0.0', 10],
  ['127.0.0.0', 8],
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

/** Looks at the addresses to which the connection really goes: a name may mean another one a moment later. */
export const outsideLookup: LookupFunction = (name, options, answer) => {
  lookup(name, { ...options, all: true }, (error, found) => {
    const outside = error ? [] : found.filter(({ address }) => !isInside(address));
    const [first] = outside;
    if (!first) answer(error ?? new Error(`${name} is no address of the internet.`), []);
    else if (options.all) answer(null, outside);
    else answer(null, first.address, first.family);
  });
};

const PATIENCE_MS = 15_000;
const agent = new Agent({ keepAlive: true, maxSockets: 20, lookup: outsideLookup });

/** Answers the status. The rest of the answer is not read, and nothing that it refers to is followed. */
export function postOutside(
  address: string,
  headers: Readonly<Record<string, string | number>>,
  body: Buffer,
): Promise<number> {
  const { hostname } = new URL(address);
  const literal = hostname.replace(/^\[|\]$/g, '');
  if (isIP(literal) && isInside(literal)) return Promise.reject(new Error(`${hostname} is inside.`));
  return new Promise((resolve, reject) => {
    const asking = request(address, { method: 'POST', headers, agent, timeout: PATIENCE_MS }, (answer) => {
      answer.resume();
      resolve(answer.statusCode ?? 0);
    });
    asking.on('timeout', () => asking.destroy(new Error(`${hostname} does not answer.`)));
    asking.on('error', reject);
    asking.end(body);
  });
}
