/**
 * Works out where an address's mail lives: from the providers we know, by the address or by who takes its domain's mail;
 * then from a public list, by the domain or by that of the server that takes its mail; and else by guessing from the domain.
 */
import { domainToASCII } from 'node:url';
import type { DiscoveredServer, MailboxDiscovery } from '#shared/records/mailboxes.ts';
import { type MailWay, serverFrom } from '../server-from.ts';
import { KNOWN_PROVIDERS, type KnownProvider } from './known-providers.ts';
import { lookups } from './lookups.ts';

export async function discover(
  address: string,
  { mx, directory, isThere } = lookups,
): Promise<MailboxDiscovery> {
  // Mail servers know names with other letters by their spelling in ASCII.
  const domain = domainToASCII(address.slice(address.lastIndexOf('@') + 1));
  const own = KNOWN_PROVIDERS.find(({ domains }) => domains.includes(domain));
  if (own) return foundProvider(own, domain, 'list');
  const [exchanges, listed] = await Promise.all([mx(domain), directory(domain)]);
  const host = KNOWN_PROVIDERS.find((known) =>
    known.mx.some((end) => exchanges.some((name) => name === end || name.endsWith(`.${end}`))),
  );
  if (host) return foundProvider(host, domain, 'mx');
  return (
    (listed && fromDirectory(listed, domain, 'directory')) ||
    (await byMailServer(exchanges[0] ?? '', domain, directory)) ||
    guess(domain, isThere)
  );
}

const MOST_PARTS = 3;

/** The list has most hosts by their own domain. How many parts of the server's name that is differs by country. */
async function byMailServer(
  exchange: string,
  domain: string,
  directory: typeof lookups.directory,
): Promise<MailboxDiscovery | undefined> {
  const parts = exchange.split('.').slice(1);
  const hosts = parts.map((_, place) => parts.slice(place).join('.')).slice(-MOST_PARTS, -1);
  const lists = await Promise.all(hosts.filter((host) => host !== domain).map(directory));
  for (const list of lists) {
    const found = list && fromDirectory(list, domain, 'mx');
    if (found) return found;
  }
  return undefined;
}

function foundProvider(provider: KnownProvider, domain: string, source: 'list' | 'mx'): MailboxDiscovery {
  const { name, connect, password, note, steps, links, byLocalPart } = provider;
  return {
    kind: 'provider',
    provider: name,
    domain,
    source,
    imap: serverNamed(provider.imap, 'imap', byLocalPart ? 'local_part' : 'address'),
    smtp: serverNamed(provider.smtp, 'smtp'),
    connect,
    password,
    note,
    steps: [...steps],
    links: [...links],
  };
}

const serverNamed = (
  name: string | undefined,
  way: MailWay,
  username: DiscoveredServer['username'] = 'address',
): DiscoveredServer | null => (name === undefined ? null : { ...serverFrom(name, way), username });

const unknown = {
  provider: null,
  connect: null,
  password: 'normal',
  note: null,
  steps: [],
  links: [],
} as const satisfies Partial<MailboxDiscovery>;

/** The list's own form: each server in an element of its own, the best one first. */
function fromDirectory(
  xml: string,
  domain: string,
  source: 'directory' | 'mx',
): MailboxDiscovery | undefined {
  const [imap, smtp] = [serverIn(xml, 'imap'), serverIn(xml, 'smtp')];
  if (!imap) return undefined;
  const provider = valueIn(xml, 'displayName') ?? domain;
  return {
    ...unknown,
    steps: [],
    links: [],
    kind: 'provider',
    provider,
    domain,
    source,
    imap,
    smtp,
  };
}

function serverIn(xml: string, way: MailWay): DiscoveredServer | null {
  const element = way === 'imap' ? 'incomingServer' : 'outgoingServer';
  for (const [, text = ''] of xml.matchAll(
    new RegExp(`<${element}\\s+type="${way}"\\s*>([\\s\\S]*?)</${element}>`, 'g'),
  )) {
    const [host, port] = [valueIn(text, 'hostname'), Number(valueIn(text, 'port'))];
    const socket = valueIn(text, 'socketType');
    // Without TLS, the password would travel in the clear.
    if (!host || !/^[A-Za-z0-9.-]{3,253}$/.test(host) || !(port > 0 && port < 65_536) || socket === 'plain')
      continue;
    const username = valueIn(text, 'username') === '%EMAILLOCALPART%' ? 'local_part' : 'address';
    return { host, port, secure: socket === 'SSL', username };
  }
  return null;
}

const valueIn = (xml: string, element: string): string | undefined =>
  new RegExp(`<${element}(?:\\s[^>]*)?>\\s*([^<]{1,300}?)\\s*</${element}>`).exec(xml)?.[1];

/** Most hosts have one of these names. */
async function guess(domain: string, isThere: typeof lookups.isThere): Promise<MailboxDiscovery> {
  const pairs = [
    { imap: `imap.${domain}`, smtp: `smtp.${domain}` },
    { imap: `mail.${domain}`, smtp: `mail.${domain}` },
  ];
  const there = await Promise.all(pairs.map(({ imap }) => isThere(imap)));
  const pair = pairs.find((_, place) => there[place]);
  return {
    ...unknown,
    steps: [],
    links: [],
    kind: pair ? 'guessed' : 'unknown',
    domain,
    source: 'guess',
    imap: serverNamed(pair?.imap, 'imap'),
    smtp: serverNamed(pair?.smtp, 'smtp'),
  };
}
