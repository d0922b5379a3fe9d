/** E-mails of the app itself, such as invitations. They come from the sender that the settings name. */
import { Refusal } from '#server/core/refusal.ts';
import { onLoopback, settings } from '#server/core/settings.ts';
import { linesToHtml } from '#shared/vocabulary/signatures.ts';
import { appMailServer } from '../sending/app-mail-server.ts';
import { sendBySmtp } from '../sending/smtp.ts';
import { keepInOutbox } from './outbox.ts';
import { newMessageId } from './send-email.ts';

/** Others reach this server, and it has nobody to take these e-mails to them: whoever runs it finds them in a folder. */
export const keepsAppEmails = (): boolean => settings.appMail.smtp === '' && !onLoopback();

type AppEmail = { to: string; subject: string; text: string };

/** Fails when the mail server does not take it. */
export async function sendAppEmail({ to, subject, text }: AppEmail): Promise<void> {
  // Nobody ever reads there. People whose address turned out to be somebody else's have one.
  if (to.endsWith('.invalid')) return;
  const { address, smtp } = settings.appMail;
  const mail = {
    messageId: `<${newMessageId(address)}>`,
    from: { name: 'Halvo Varno', address },
    to: [to],
    cc: [],
    bcc: [],
    subject,
    text,
    html: linesToHtml(text),
  };
  if (smtp === '') {
    await keepInOutbox(mail);
    return;
  }
  const { delivery } = await sendBySmtp(appMailServer(), mail);
  if (delivery === 'sent') return;
  throw new Refusal(502, 'not_sent', 'The email could not be sent. Check the address and try again.');
}
