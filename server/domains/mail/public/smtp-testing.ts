/** A mail server for tests, which takes what mailboxes send and shows it. */
import type { Socket } from 'node:net';
import { type ParsedMail, simpleParser } from 'mailparser';
import { SMTPServer } from 'smtp-server';
import { write } from '#server/core/database.ts';
import { settings } from '#server/core/settings.ts';
import { saveMailServer } from '../connecting/mail-servers.ts';

/** What the server says that it takes. */
export const MOST_EMAIL_BYTES = 30_000_000;

type TakenMail = ParsedMail & { recipients: string[] };

/** `deliver`: puts an e-mail into the mailbox of each address that it goes to. */
export async function openSmtpServer(deliver?: (address: string, mail: Buffer) => void) {
  const mails: TakenMail[] = [];
  /** Runs before a mail is taken, and refuses it by throwing. */
  let before = async () => {};
  const sockets = new Set<Socket>();
  const hangUp = () => {
    for (const socket of sockets) socket.destroy();
  };
  const server = new SMTPServer({
    hideSTARTTLS: true,
    size: MOST_EMAIL_BYTES,
    allowInsecureAuth: true,
    // Other people's mail comes without a password.
    authOptional: true,
    onAuth: ({ username, password }, _, answer) => {
      if (password === 'secret') answer(null, { user: username });
      else answer(new Error('Wrong password'));
    },
    onRcptTo: ({ address }, _, answer) => {
      if (address.startsWith('hang-up')) setTimeout(hangUp, 50);
      else answer(address.startsWith('nobody') ? new Error('No such address') : undefined);
    },
    onData: (stream, { envelope }, answer) => {
      const take = async () => {
        const recipients = envelope.rcptTo.map(({ address }) => address);
        const mail = Buffer.concat(await stream.toArray());
        await before();
        mails.push({ ...(await simpleParser(mail)), recipients });
        for (const address of recipients) deliver?.(address, mail);
      };
      take().then(() => answer(), answer);
    },
  });
  // Clients that are cut off are not this server's fault.
  server.on('error', () => {});
  server.server.on('connection', (socket: Socket) => {
    sockets.add(socket);
    socket.on('close', () => sockets.delete(socket));
  });
  const { port } = await new Promise<{ port: number }>((resolve) => {
    const listener = server.listen(0, '127.0.0.1', () => resolve(listener.address() as { port: number }));
  });
  return {
    port,
    mails,
    beforeTaking: (work: () => Promise<void>) => {
      before = work;
    },
    /** Cuts off everybody, in the middle of what they say. */
    hangUp,
    /** Lets a mailbox send through this server. */
    connect: (mailboxId: string, password = 'secret') => {
      settings.secretKey ||= 'key of the tests';
      const login = { host: '127.0.0.1', port, secure: false, username: 'service', password };
      write(() => saveMailServer(mailboxId, 'smtp', login));
    },
    close: () => new Promise<void>((resolve) => server.close(resolve)),
  };
}
