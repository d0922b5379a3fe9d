/** The settings of a mail server while they are typed. */
import type { DiscoveredServer, MailServerSettings } from '#shared/records/mailboxes.ts';
import type { MailServer } from '#shared/rules/mailboxes.ts';

/**
 * The port is text so that it can be empty or half typed.
 */
export type ServerForm = { host: string; port: string; secure: boolean; username: string; password: string };

type Server = Pick<MailServerSettings, 'host' | 'port' | 'secure'>;

export const serverPresets: Record<'other' | 'gmail', { imap: Server; smtp: Server }> = {
  other: {
    imap: { host: '', port: 993, secure: true },
    smtp: { host: '', port: 465, secure: true },
  },
  gmail: {
    imap: { host: 'imap.gmail.com', port: 993, secure: true },
    smtp: { host: 'smtp.gmail.com', port: 465, secure: true },
  },
};

export const serverForm = ({ host, port, secure }: Server, username: string): ServerForm => ({
  host,
  port: String(port),
  secure,
  username,
  password: '',
});

/** `fallback`: for when nobody found one. */
export function discoveredServerForm(
  found: DiscoveredServer | null | undefined,
  fallback: Server,
  address: string,
): ServerForm {
  const username = found?.username === 'local_part' ? address.slice(0, address.lastIndexOf('@')) : address;
  return serverForm(found ?? fallback, username);
}

/**
 * Port `'587'` becomes 587. An empty password is left out altogether, which `isChangedServer`
 * reads as none typed.
 */
export const serverPayload = ({ host, port, secure, username, password }: ServerForm): MailServer => ({
  host: host.trim(),
  port: Number(port),
  secure,
  username: username.trim(),
  ...(password !== '' && { password }),
});

/** Whether a password was typed, or anything is not as it was saved. */
export function isChangedServer(form: ServerForm, saved: MailServerSettings | null): boolean {
  // With nothing saved to compare with, any form counts as changed.
  if (!saved) return true;
  // Compares what would be sent, not what was typed: spaces around the host are no change, nor is
  // `'0993'` for a saved 993. The saved settings are never compared by password.
  const { host, port, secure, username, password } = serverPayload(form);
  return (
    password !== undefined ||
    host !== saved.host ||
    port !== saved.port ||
    secure !== saved.secure ||
    username !== saved.username
  );
}
