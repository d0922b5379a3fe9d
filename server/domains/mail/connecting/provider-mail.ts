/** Mailboxes at Google and Microsoft, into which their owner's consent lets us. */

import { settings } from '#server/core/settings.ts';
import { standsInFor } from '#server/domains/consents/public/asking.ts';
import { accessToken, allows } from '#server/domains/consents/public/tokens.ts';
import type { MailServerSettings } from '#shared/records/mailboxes.ts';
import type { ConsentProvider } from '#shared/vocabulary/mailboxes.ts';
import { type MailWay, serverFrom } from './server-from.ts';

const GRAPH = 'https://graph.microsoft.com/Mail.Send';

/** What is asked for to read and to send. */
export const MAIL_SCOPES: Record<ConsentProvider, readonly string[]> = {
  google: ['https://mail.google.com/'],
  microsoft: ['https://outlook.office.com/IMAP.AccessAsUser.All', GRAPH],
};

const SERVERS: Record<ConsentProvider, Record<MailWay, string>> = {
  google: { imap: 'imap.gmail.com', smtp: 'smtp.gmail.com' },
  microsoft: { imap: 'outlook.office365.com', smtp: 'smtp.office365.com:587' },
};

/** Microsoft takes no larger e-mails through its own interface, where they grow once more on their way. */
export const MOST_BYTES: Partial<Record<ConsentProvider, number>> = { microsoft: 2.75 * 1024 * 1024 };

/** Nothing where a stand-in has no mail server behind it. */
export function providerServer(
  provider: ConsentProvider,
  way: MailWay,
  username: string,
): MailServerSettings | undefined {
  const server = standsInFor(provider) ? settings.standInMail[way] : SERVERS[provider][way];
  return server ? { ...serverFrom(server, way), username } : undefined;
}

/** Older consents let us in over SMTP alone, which Microsoft may switch off. */
export const sendsByGraph = (provider: ConsentProvider, consentId: string | null): boolean =>
  provider === 'microsoft' && allows(consentId, GRAPH);

export const graphToken = (consentId: string): Promise<string | undefined> => accessToken(consentId, GRAPH);

/** Nothing once the consent is over. */
export function mailToken(
  provider: ConsentProvider,
  consentId: string,
  way: MailWay,
): Promise<string | undefined> {
  const microsoft = way === 'imap' ? MAIL_SCOPES.microsoft[0] : 'https://outlook.office.com/SMTP.Send';
  return accessToken(consentId, (provider === 'google' ? MAIL_SCOPES.google[0] : microsoft) ?? '');
}
