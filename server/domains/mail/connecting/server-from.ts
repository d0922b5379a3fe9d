import type { MailServerSettings } from '#shared/records/mailboxes.ts';

/** `imap` brings mail in, `smtp` takes it out. */
export type MailWay = 'imap' | 'smtp';

/** Reads `imap.example.com` or `localhost:1143`. Ports without TLS from the start turn to it once connected. */
export function serverFrom(text: string, way: MailWay): Pick<MailServerSettings, 'host' | 'port' | 'secure'> {
  const [host = '', port] = text.trim().split(':');
  const securePort = way === 'imap' ? 993 : 465;
  return { host, port: Number(port ?? securePort), secure: Number(port ?? securePort) === securePort };
}
