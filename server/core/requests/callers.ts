/** The computer that a request comes from. */
import { isIP, isIPv6 } from 'node:net';
import { isBehindProxy, isThisComputer, onLoopback, settings } from '../settings.ts';

/** The address at the other end of the connection, by request. */
const connected = new WeakMap<Request, string>();

/** Comes before the request is answered. */
export function rememberCaller(request: Request, address: string | undefined): void {
  if (address) connected.set(request, plain(address));
}

/** One that the settings name, or whatever connects where only a proxy can. */
const isProxy = (address: string): boolean =>
  settings.proxies.includes(address) || (isBehindProxy() && isOwn(address));

const isOwn = (address: string): boolean => address === '::1' || address.startsWith('127.');

/** The caller's network address. Anybody can write the header that tells for whom a proxy asks, so it counts only from proxies. */
export function callerAddress(request: Request): string | undefined {
  const address = connected.get(request);
  if (!address || !isProxy(address)) return address;
  const passedOn = (request.headers.get('x-forwarded-for') ?? '')
    .split(',')
    .map((part) => plain(part.trim()));
  const caller = passedOn.findLast((part) => !isProxy(part));
  return caller && isIP(caller) ? caller : address;
}

/**
 * Whom to count as one caller. Who has an address of the long kind has the 2^64 that begin like it, and could come from
 * another one each time.
 */
export function networkOf(given: string): string {
  const address = plain(given);
  if (!isIPv6(address)) return address;
  const [start = [], end = []] = address.split('::').map((part) => part.split(':').filter(Boolean));
  const left = Array.from({ length: Math.max(0, 8 - start.length - end.length) }, () => '0');
  const groups = [...start, ...left, ...end].slice(0, 4);
  return groups.map((group) => Number.parseInt(group, 16).toString(16)).join(':');
}

const FORWARDED = [
  'forwarded',
  'via',
  'x-forwarded-for',
  'x-forwarded-host',
  'x-forwarded-proto',
  'x-real-ip',
];

/**
 * Whether somebody at this very computer asks. A proxy on it connects from here too, for anyone, and may ask for this server by a
 * name of its own: browsers then tell which one they know. Another site's name may also point here.
 */
export function isFromHere(request: Request): boolean {
  const pages = ['origin', 'referer'].map((name) => request.headers.get(name) ?? '');
  return (
    onLoopback() &&
    isOwn(connected.get(request) ?? '') &&
    isNameOfHere(new URL(request.url)) &&
    pages.every((page) => !/^https?:/i.test(page) || isNameOfHere(URL.parse(page))) &&
    !FORWARDED.some((name) => request.headers.has(name))
  );
}

const isNameOfHere = (address: URL | null): boolean =>
  address !== null && (isThisComputer(address.hostname) || address.hostname.endsWith('.localhost'));

/** Systems that speak both kinds write `::ffff:127.0.0.1`. */
const plain = (address: string): string => address.replace(/^::ffff:(?=\d+\.)/i, '');
