/** Hands an e-mail to a mail server. It is tried once: whoever wrote it decides whether to try again. */
import { createTransport, type SendMailOptions } from 'nodemailer';
import { isThisComputer } from '#server/core/settings.ts';
import type { BounceReason, MailError } from '#shared/records/messages.ts';
import type { MailLogin } from '../connecting/mail-servers.ts';

/** `to` are those it is for; the others get copies. */
export type AddressedMail = SendMailOptions & { to: string[]; cc: string[]; bcc: string[] };

export type SmtpOutcome =
  | { delivery: 'sent' }
  | { delivery: 'failed'; deliveryError: MailError }
  | { delivery: 'bounced'; deliveryError: BounceReason };

/** Somebody may be waiting for the answer. */
const PATIENCE = { connectionTimeout: 20_000, greetingTimeout: 20_000, socketTimeout: 60_000 };

export async function sendBySmtp(server: MailLogin, mail: AddressedMail): Promise<SmtpOutcome> {
  const { host, port, secure, username, password } = server;
  const isLocal = isThisComputer(host);
  const transport = createTransport({
    host,
    port,
    secure,
    requireTLS: !isLocal,
    // A server on this computer vouches for itself, and nobody stands between us.
    tls: { rejectUnauthorized: !isLocal },
    auth: { user: username, pass: password },
    ...PATIENCE,
  });
  let isHandedOver = false;
  transport.use('stream', ({ message }, next) => {
    // This is the very stream that goes to the server once it has asked for the e-mail. Those before it run ahead.
    message.processFunc((whole) =>
      whole.on('end', () => {
        isHandedOver = true;
      }),
    );
    next();
  });
  try {
    const { rejected } = await transport.sendMail(mail);
    if (rejected.length === 0) return { delivery: 'sent' };
    const isMissed = mail.to.some((address) => rejected.includes(address));
    return { delivery: 'bounced', deliveryError: isMissed ? 'rejected' : 'cc_bounced' };
  } catch (error) {
    const { code = '', responseCode = '' } = error as SmtpError;
    // The server's own words can name accounts and customers.
    console.error(`An e-mail was not taken by ${host}: ${code} ${responseCode}`);
    // It has the whole e-mail, and never told what it did with it.
    if (isHandedOver && !responseCode) return { delivery: 'failed', deliveryError: 'interrupted' };
    return { delivery: 'failed', deliveryError: reasonOf(error as SmtpError) };
  }
}

type SmtpError = Error & { code?: string; responseCode?: number };

const REASONS: Record<string, MailError> = {
  EAUTH: 'auth_failed',
  ENOAUTH: 'auth_failed',
  ETLS: 'tls_failed',
  ETIMEDOUT: 'timeout',
  ECONNECTION: 'connection_failed',
  ESOCKET: 'connection_failed',
  EDNS: 'connection_failed',
  EENVELOPE: 'rejected',
  EMESSAGE: 'rejected',
};

function reasonOf({ code = '', responseCode, message }: SmtpError): MailError {
  if (responseCode === 552 || message.startsWith('Message size larger')) return 'too_big';
  if (code === 'ESOCKET' && /certificate|\b(ssl|tls)\b/i.test(message)) return 'tls_failed';
  return REASONS[code] ?? 'unknown';
}
