/**
 * People type the names of their mail servers. Those in the network in which this server stands are not theirs to reach,
 * unless it is their own computer or the settings name them.
 */
import { lookup } from 'node:dns/promises';
import { isIP } from 'node:net';
import { isInside, isOwnAddress } from '#server/core/outside.ts';
import { onLoopback, settings } from '#server/core/settings.ts';
import { MailServerError } from './mail-server-error.ts';
import { serverFrom } from './server-from.ts';

type Server = { host: string; port: number };
type Place = { address: string; servername: string | undefined };

/** On each of them, everybody on the internet reaches a mail server. */
const MAIL_PORTS = [25, 143, 465, 587, 993];

/** From here, no firewall stands before this computer's public addresses: other programs on it are nobody's mail server. */
const isOpen = (address: string, port: number): boolean =>
  !isInside(address) && (MAIL_PORTS.includes(port) || !isOwnAddress(address));

/**
 * The address to connect to, and the name that the server has to prove. The name is looked up once: a moment later it
 * could lead somewhere else.
 */
export async function placeOf({ host, port }: Server): Promise<Place> {
  const found = await lookup(host, { all: true, order: 'ipv4first' }).catch((cause: unknown) => {
    throw new MailServerError('connection_failed', { cause });
  });
  const mayBeInside = onLoopback() || isNamed(host);
  const place = found.find(({ address }) => mayBeInside || isOpen(address, port));
  if (!place) throw new MailServerError('private_address');
  return { address: place.address, servername: isIP(host) ? undefined : host };
}

function isNamed(host: string): boolean {
  const { mailbox, appMail, ownMailServers } = settings;
  return [mailbox.imap, mailbox.smtp, appMail.smtp, ...ownMailServers]
    .filter(Boolean)
    .some((server) => serverFrom(server, 'imap').host === host);
}
