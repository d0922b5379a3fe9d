/**
 * The mail server behind the addresses of channels, and of mailboxes whose provider passes their mail on. It takes mail for
 * them and sends none, not even that one was refused.
 */
import { open, readFile } from 'node:fs/promises';
import type { Socket } from 'node:net';
import { join } from 'node:path';
import type { SMTPServerDataStream } from 'smtp-server';
import { SMTPServer } from 'smtp-server';
import { get, sql, write } from '#server/core/database.ts';
import { withTemporaryFolder } from '#server/core/files.ts';
import { networkOf } from '#server/core/requests/callers.ts';
import { ownCertificate } from '#server/core/requests/certificate.ts';
import { settings } from '#server/core/settings.ts';
import { forwardingMailbox, takeForwardedMail } from '#server/domains/mail/public/forwarded-mail.ts';
import { receiveMail } from '#server/domains/mail/public/received-mail.ts';
import { atMost } from '#shared/at-most.ts';
import { addMessage } from '../public/add-message.ts';

const MOST_BYTES = 40 * 1024 * 1024;
/** Whoever sends a few letters a minute keeps a connection, and nothing that others need. */
const MOST_CONNECTIONS = 100;
const MOST_OF_ONE_NETWORK = 10;
const LONGEST_CONNECTION_MS = 15 * 60_000;
const MOST_ADDRESSES = 10;
/** Only those that have come whole are read, and each is in memory then. */
const inTurn = atMost(3);

type Channel = { id: string; organizationId: string; emailAddress: string };

const channelOf = (address: string): Channel | undefined =>
  get(
    sql`select id, organizationId, emailAddress from conversations
        where emailAddress = ${address.toLowerCase()} and not archived`,
  );

/** What becomes of an e-mail to the address; nothing where nobody has it. */
function takerOf(address: string): ((source: Buffer) => Promise<void>) | undefined {
  const channel = channelOf(address);
  if (channel) return (source) => post(channel, source);
  const mailbox = forwardingMailbox(address);
  return mailbox && ((source) => takeForwardedMail(mailbox, source));
}

const refusal = (responseCode: number, text: string) => Object.assign(new Error(text), { responseCode });

/** Answers the port on which it listens, and what stops it. */
export async function startReceiver(): Promise<{ port: number; stop: () => void }> {
  const { domain, port } = settings.channelMail;
  const isLocal = domain === '';
  const server = new SMTPServer({
    banner: 'Halvo Varno',
    disabledCommands: isLocal ? ['AUTH', 'STARTTLS'] : ['AUTH'],
    ...(!isLocal && (await ownCertificate(settings.data))),
    size: MOST_BYTES,
    maxClients: MOST_CONNECTIONS,
    disableReverseLookup: true,
    onRcptTo: ({ address }, { envelope }, answer) => {
      if (!takerOf(address)) answer(refusal(550, 'There is no such address'));
      else if (envelope.rcptTo.length >= MOST_ADDRESSES) answer(refusal(452, 'Too many recipients'));
      else answer();
    },
    onData: (stream, { envelope }, answer) => {
      const addresses = envelope.rcptTo.map(({ address }) => address);
      take(stream, addresses).then(
        () => answer(),
        (error: Error & { responseCode?: number; code?: string }) => {
          const isOurs = !error.responseCode && error.code !== 'ECONNECTION';
          if (isOurs) console.error('An e-mail could not be taken.', error);
          // The sender's server tries again later.
          answer(error.responseCode ? error : refusal(451, 'Try again later'));
        },
      );
    },
  });
  server.server.on('connection', limitConnections());
  return new Promise((resolve, reject) => {
    // Clients that are cut off are not this server's fault.
    server.on('error', reject);
    const listener = server.listen(port, isLocal ? '127.0.0.1' : undefined, () => {
      const address = listener.address();
      resolve({
        port: typeof address === 'object' && address ? address.port : port,
        stop: () => server.close(),
      });
    });
  });
}

/** The sender's server comes again when it is cut off. */
function limitConnections(): (socket: Socket) => void {
  const open = new Map<string, number>();
  return (socket) => {
    const network = networkOf(socket.remoteAddress ?? '');
    const count = (open.get(network) ?? 0) + 1;
    if (count > MOST_OF_ONE_NETWORK) {
      socket.destroy();
      return;
    }
    open.set(network, count);
    const timer = setTimeout(() => socket.destroy(), LONGEST_CONNECTION_MS);
    socket.once('close', () => {
      clearTimeout(timer);
      const left = (open.get(network) ?? 1) - 1;
      if (left > 0) open.set(network, left);
      else open.delete(network);
    });
  };
}

const take = (stream: SMTPServerDataStream, addresses: readonly string[]): Promise<void> =>
  withTemporaryFolder(async (folder) => {
    const path = join(folder, 'email');
    await keep(stream, path);
    await inTurn(async () => {
      const source = await readFile(path);
      for (const address of new Set(addresses)) {
        // One after the other, or they would fill the memory.
        await takerOf(address)?.(source);
      }
    });
  });

async function keep(stream: SMTPServerDataStream, path: string): Promise<void> {
  const file = await open(path, 'w');
  try {
    let size = 0;
    for await (const piece of stream as AsyncIterable<Buffer>) {
      size += piece.length;
      // The rest is read all the same, or the sender would not hear why.
      if (size <= MOST_BYTES) await file.write(piece);
    }
    if (size > MOST_BYTES) throw refusal(552, 'This email is too large');
  } finally {
    await file.close();
  }
}

/** The sender's server may bring it again when it did not hear that it came. */
async function post({ id, organizationId, emailAddress }: Channel, source: Buffer): Promise<void> {
  const { mark, from, subject, text, files, drop } = await receiveMail(organizationId, emailAddress, source);
  try {
    const isNew = write(() => {
      const known = get(
        sql`select 1 from messages where authorId is null and clientKey = ${mark} and conversationId = ${id}`,
      );
      if (known) return false;
      const lost = files.filter(({ fileId }) => fileId === null).map(({ name, note }) => `${name}: ${note}`);
      addMessage(id, {
        kind: 'email',
        clientKey: mark,
        text: [text, ...lost].filter(Boolean).join('\n\n'),
        fileIds: files.flatMap(({ fileId }) => fileId ?? []),
        extras: { email: { from: from.email ?? '', fromName: from.name, subject } },
      });
      return true;
    });
    if (!isNew) drop();
  } catch (error) {
    drop();
    throw error;
  }
}

/** For as long as the server runs. Without its port, channels get no mail, and everything else goes on. */
export function receiveChannelMail(): () => void {
  const receiver = startReceiver().catch((error: NodeJS.ErrnoException) => {
    const { domain, port } = settings.channelMail;
    // Usual where several servers run on one computer to be tried out.
    if (error.code === 'EADDRINUSE' && domain === '') {
      console.log(
        `Another server takes the channels' e-mail here. VARNO_CHANNEL_MAIL_PORT gives this one a port of its own, instead of ${port}.`,
      );
    } else {
      console.error(
        `Channels and forwarding mailboxes get no e-mail: ${error}. Choose another port with VARNO_CHANNEL_MAIL_PORT.`,
      );
    }
    return undefined;
  });
  return () => void receiver.then((started) => started?.stop());
}
