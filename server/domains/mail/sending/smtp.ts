/** Hands an e-mail to a mail server. It is tried once: whoever wrote it decides whether to try again. */
import type { SendMailOptions } from 'nodemailer';
import type { BounceReason, MailError } from '#shared/records/messages.ts';
import { reasonOf } from '../connecting/mail-server-error.ts';
import type { MailLogin } from '../connecting/mail-servers.ts';
import { smtpTransport } from '../connecting/sign-in.ts';

/** `to` are those it is for; the others get copies. */
export type AddressedMail = SendMailOptions & { to: string[]; cc: string[]; bcc: string[] };

export type SmtpOutcome =
  | { delivery: 'sent' }
  | { delivery: 'failed'; deliveryError: MailError }
  | { delivery: 'bounced'; deliveryError: BounceReason };

export async function sendBySmtp(server: MailLogin, mail: AddressedMail): Promise<SmtpOutcome> {
  let isHandedOver = false;
  try {
    const transport = await smtpTransport(server);
    transport.use('stream', ({ message }, next) => {
      // This is the very stream that goes to the server once it has asked for the e-mail. Those before it run ahead.
      message.processFunc((whole) =>
        whole.on('end', () => {
          isHandedOver = true;
        }),
      );
      next();
    });
    const { rejected } = await transport.sendMail(mail);
    if (rejected.length === 0) return { delivery: 'sent' };
    const isMissed = mail.to.some((address) => rejected.includes(address));
    return { delivery: 'bounced', deliveryError: isMissed ? 'rejected' : 'cc_bounced' };
  } catch (error) {
    const { code = '', responseCode = '' } = error as SmtpError;
    // The server's own words can name accounts and customers.
    console.error(`An e-mail was not taken by ${server.host}: ${code} ${responseCode}`);
    // It has the whole e-mail, and never told what it did with it.
    if (isHandedOver && !responseCode) return { delivery: 'failed', deliveryError: 'interrupted' };
    return { delivery: 'failed', deliveryError: reasonOf(error) };
  }
}

type SmtpError = Error & { code?: string; responseCode?: number };
