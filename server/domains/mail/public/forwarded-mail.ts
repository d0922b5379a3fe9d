/** For the mail server of this server: e-mails that come to a mailbox by way of an address of ours. */
export { forwardingMailbox, takeForwardedMail } from '../reading/forwarded-mail.ts';
