/** The mail servers of a mailbox. Their passwords are sealed, and nothing but this file opens them. */
import { get, insert, run, sql, update } from '#server/core/database.ts';
import { seal, unseal } from '#server/core/secrets.ts';
import type { MailServerSettings } from '#shared/records/mailboxes.ts';

/** `imap` brings mail in, `smtp` takes it out. */
export type MailWay = 'imap' | 'smtp';
export type PasswordLogin = MailServerSettings & { password: string };
/** A provider that lets us in by consent gives a token in place of a password. */
export type MailLogin = PasswordLogin | (MailServerSettings & { accessToken: string });

/** Part of a write. */
export function saveMailServer(mailboxId: string, way: MailWay, login: PasswordLogin | null): void {
  run(sql`delete from mailPasswords where mailboxId = ${mailboxId} and way = ${way}`);
  if (login) insert('mailPasswords', { mailboxId, way, sealed: seal(login.password) });
  const settings = login && { ...login, password: undefined };
  update('mailboxes', { [way]: settings && JSON.stringify(settings) }, sql`id = ${mailboxId}`);
}

export function mailServer(mailboxId: string, way: MailWay): MailServerSettings | undefined {
  const row = get<Record<MailWay, string | null>>(
    sql`select imap, smtp from mailboxes where id = ${mailboxId}`,
  );
  const settings = row?.[way];
  return settings ? (JSON.parse(settings) as MailServerSettings) : undefined;
}

/** Nothing where the mailbox has no such server, or where its password was sealed with another key. */
export async function mailLogin(mailboxId: string, way: MailWay): Promise<MailLogin | undefined> {
  const row = get<{ imap: string | null; smtp: string | null; sealed: string }>(
    sql`select imap, smtp, sealed from mailboxes join mailPasswords on mailboxId = id
        where id = ${mailboxId} and way = ${way}`,
  );
  const settings = row?.[way];
  const password = row && unseal(row.sealed);
  return settings && password !== undefined
    ? { ...(JSON.parse(settings) as MailServerSettings), password }
    : undefined;
}

/** Reads `imap.example.com` or `localhost:1143`. Ports without TLS from the start turn to it once connected. */
export function serverFrom(text: string, way: MailWay): Pick<MailServerSettings, 'host' | 'port' | 'secure'> {
  const [host = '', port] = text.trim().split(':');
  const securePort = way === 'imap' ? 993 : 465;
  return { host, port: Number(port ?? securePort), secure: Number(port ?? securePort) === securePort };
}
