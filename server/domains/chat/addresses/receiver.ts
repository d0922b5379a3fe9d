/**
 * The mail server behind the addresses of channels, and of mailboxes whose provider passes their mail on. It takes mail for
 * them and sends none, not even that one was refused.
 */
import type { SMTPServerDataStream } from 'smtp-server';
import { SMTPServer } from 'smtp-server';
import { get, sql, write } from '#server/core/database.ts';
import { ownCertificate } from '#server/core/requests/certificate.ts';
import { settings } from '#server/core/settings.ts';
import { forwardingMailbox, takeForwardedMail } from '#server/domains/mail/public/forwarded-mail.ts';
import { receiveMail } from '#server/domains/mail/public/received-mail.ts';
import { addMessage } from '../public/add-message.ts';

const MOST_BYTES = 40 * 1024 * 1024;
const MOST_CONNECTIONS = 20;
const MOST_ADDRESSES = 10;
/** Each is held in memory whole. */
const MOST_AT_ONCE = 3;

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
  let taking = 0;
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
      if (taking >= MOST_AT_ONCE) {
        answer(refusal(451, 'Too much mail at once. Try again later'));
        return;
      }
      taking += 1;
      const addresses = envelope.rcptTo.map(({ address }) => address);
      const taken = take(stream, addresses).finally(() => {
        taking -= 1;
      });
      taken.then(
        () => answer(),
        (error: Error & { responseCode?: number }) => {
          if (!error.responseCode) console.error('An e-mail could not be taken.', error);
          // The sender's server tries again later.
          answer(error.responseCode ? error : refusal(451, 'Try again later'));
        },
      );
    },
  });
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

async function take(stream: SMTPServerDataStream, addresses: readonly string[]): Promise<void> {
  const pieces: Buffer[] = [];
  let size = 0;
  for await (const piece of stream as AsyncIterable<Buffer>) {
    size += piece.length;
    // The rest is read all the same, or the sender would not hear why.
    if (size <= MOST_BYTES) pieces.push(piece);
  }
  if (size > MOST_BYTES) throw refusal(552, 'This email is too large');
  const source = Buffer.concat(pieces);
  for (const address of new Set(addresses)) {
    // oxlint-disable-next-line no-await-in-loop -- one after the other, or they would fill the memory
    await takerOf(address)?.(source);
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
