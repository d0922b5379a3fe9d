/** Signs in to mail servers. What fails is thrown as a `MailServerError`, which tells why. */
import { ImapFlow } from 'imapflow';
import { createTransport } from 'nodemailer';
import SMTPConnection from 'nodemailer/lib/smtp-connection';
import { isThisComputer } from '#server/core/settings.ts';
import { MailServerError, reasonOf } from './mail-server-error.ts';
import {
  forgetTokensOf,
  isPasswordRefused,
  type MailLogin,
  mailLogin,
  notePasswordRefused,
} from './mail-servers.ts';
import { placeOf } from './server-place.ts';

/**
 * A connection to the mailbox's incoming mail server, signed in, with no folder open. Whoever asks for it closes it;
 * `ending` closes it also while it is being made.
 */
export async function openImap(mailboxId: string, ending?: AbortSignal): Promise<ImapFlow> {
  if (isPasswordRefused(mailboxId, 'imap')) throw new MailServerError('auth_failed');
  const login = await mailLogin(mailboxId, 'imap');
  if (!login) throw new MailServerError('reconnect_needed');
  try {
    return await signInToImap(login, ending);
  } catch (error) {
    if (reasonOf(error) !== 'auth_failed') throw error;
    if ('password' in login) {
      notePasswordRefused(mailboxId, 'imap', login.password);
      throw error;
    }
    // Its owner has taken the consent back since the token was given.
    forgetTokensOf(mailboxId);
    throw new MailServerError('reconnect_needed', { cause: error });
  }
}

/** The same for a server that no mailbox has yet. */
export async function signInToImap(login: MailLogin, ending?: AbortSignal): Promise<ImapFlow> {
  const { host, port, secure, username } = login;
  const { address, servername } = await placeOf(login);
  // What never leaves this computer may travel in the clear, and a server on it vouches for itself.
  const isLocal = isThisComputer(host);
  const client = new ImapFlow({
    host: address,
    servername,
    port,
    secure,
    auth: {
      user: username,
      ...('accessToken' in login ? { accessToken: login.accessToken } : { pass: login.password }),
    },
    // Its entries would tell what customers write.
    logger: false,
    doSTARTTLS: secure || isLocal ? undefined : true,
    tls: { rejectUnauthorized: !isLocal },
    connectionTimeout: 30_000,
    // A line that is silent for so long is asked whether it lives, and given up when it is silent once more.
    socketTimeout: 20_000,
  });
  // The connection closes after it, and says so.
  client.on('error', () => {});
  const close = () => client.close();
  ending?.addEventListener('abort', close);
  client.on('close', () => ending?.removeEventListener('abort', close));
  try {
    ending?.throwIfAborted();
    await client.connect();
    return client;
  } catch (error) {
    client.close();
    throw new MailServerError(reasonOf(error), { cause: error });
  }
}

/** Somebody may be waiting for the answer. */
const PATIENCE = { connectionTimeout: 20_000, greetingTimeout: 20_000, socketTimeout: 60_000 };

/** What takes e-mails to an outgoing mail server. It signs in with each. */
export const smtpTransport = async (login: MailLogin) => createTransport(await smtpOptions(login));

async function smtpOptions(login: MailLogin) {
  const { host, port, secure, username } = login;
  const { address, servername } = await placeOf(login);
  const isLocal = isThisComputer(host);
  return {
    host: address,
    port,
    secure,
    requireTLS: !isLocal,
    tls: { rejectUnauthorized: !isLocal, ...(servername && { servername }) },
    auth:
      'accessToken' in login
        ? { type: 'OAuth2' as const, user: username, accessToken: login.accessToken }
        : { user: username, pass: login.password },
    ...PATIENCE,
  };
}

/** Whether an outgoing mail server lets us in. Nothing is sent. Answers the size of the largest e-mail that it takes. */
export async function signInToSmtp(login: MailLogin): Promise<number | null> {
  const transport = await smtpTransport(login);
  try {
    await transport.verify();
    return await largestEmail(login);
  } catch (error) {
    throw new MailServerError(reasonOf(error), { cause: error });
  } finally {
    transport.close();
  }
}

/** In bytes, as the server tells when one connects; null where it tells no limit. */
async function largestEmail(login: MailLogin): Promise<number | null> {
  const connection = new SMTPConnection(await smtpOptions(login));
  try {
    return await new Promise((resolve) => {
      // It has let us in already, and the limit is not worth a failure.
      connection.on('error', () => resolve(null));
      connection.connect(() => {
        const [, bytes] = /^250[ -]SIZE +(\d+)/im.exec(connection.lastServerResponse || '') ?? [];
        resolve(Number(bytes) || null);
      });
    });
  } finally {
    connection.close();
  }
}
