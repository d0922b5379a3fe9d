/** Hands an e-mail to a mail server, once: what becomes of one that is not taken is up to whoever sends it. */
import type { SendMailOptions } from 'nodemailer';
import type { BounceReason, MailError } from '#shared/records/messages.ts';
import { isTryLater, reasonOf } from '../connecting/mail-server-error.ts';
import type { MailLogin } from '../connecting/mail-servers.ts';
import { smtpTransport } from '../connecting/sign-in.ts';
import { bounceReasonIn } from '../reading/bounce-reasons.ts';

/** `to` are those it is for; the others get copies. */
export type AddressedMail = SendMailOptions & { to: string[]; cc: string[]; bcc: string[] };

export type SmtpOutcome =
  | { delivery: 'sent' }
  /** `isForLater`: the server did not take it now, and asked for another try. */
  | { delivery: 'failed'; deliveryError: MailError; isForLater?: boolean }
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
    const { rejected, rejectedErrors } = await transport.sendMail(mail);
    if (rejected.length === 0) return { delivery: 'sent' };
    return { delivery: 'bounced', deliveryError: reasonFor(mail.to, rejectedErrors) ?? 'cc_bounced' };
  } catch (error) {
    const { code = '', responseCode = 0, command = '', rejectedErrors, message } = error as SmtpError;
    // The server's own words can name accounts and customers. Before it says any, only the message tells of an unknown certificate.
    const cause = ['CONN', 'STARTTLS'].includes(command) && !responseCode ? message : responseCode;
    console.error(`An e-mail was not taken by ${server.host}: ${code} ${cause}`);
    // It has the whole e-mail, and never told what it did with it.
    if (isHandedOver && !responseCode) return { delivery: 'failed', deliveryError: 'interrupted' };
    if (isTryLater(responseCode)) {
      return { delivery: 'failed', deliveryError: reasonOf(error), isForLater: true };
    }
    const reason = reasonFor(mail.to, rejectedErrors);
    // Anything else may be about the mailbox, which can be put right.
    if (reason === 'no_such_address' || reason === 'mailbox_full') {
      return { delivery: 'bounced', deliveryError: reason };
    }
    return { delivery: 'failed', deliveryError: reasonOf(error) };
  }
}

/** Why the server refused the first of them; nothing where it refused none. */
function reasonFor(
  addresses: readonly string[],
  refusals: readonly SmtpError[] = [],
): BounceReason | undefined {
  const refusal = refusals.find(({ recipient }) => addresses.includes(recipient ?? ''));
  return refusal && bounceReasonIn(refusal.response ?? '');
}

type SmtpError = Error & {
  code?: string;
  responseCode?: number;
  /** What was asked of the server. */
  command?: string;
  /** In the server's words. */
  response?: string;
  recipient?: string;
  rejectedErrors?: SmtpError[];
};
