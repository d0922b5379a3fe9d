/**
 * The mail servers of a mailbox, and what lets us in there. Passwords are sealed, and nothing but this file opens them.
 */
import { fromNow, now } from '#server/core/clock.ts';
import { type Columns, get, insert, run, sql, update, write } from '#server/core/database.ts';
import { seal, unseal } from '#server/core/secrets.ts';
import { forgetTokens } from '#server/domains/consents/public/tokens.ts';
import type { Mailbox, MailServerSettings } from '#shared/records/mailboxes.ts';
import { HOUR_MS } from '#shared/vocabulary/durations.ts';
import { mailToken, providerServer } from './provider-mail.ts';
import type { MailWay } from './server-from.ts';

export type PasswordLogin = MailServerSettings & { password: string };
/** A provider that lets us in by consent gives a token in place of a password. */
export type MailLogin = PasswordLogin | (MailServerSettings & { accessToken: string });

/** Part of a write. */
export function saveMailServer(mailboxId: string, way: MailWay, login: PasswordLogin | null): void {
  run(sql`delete from mailPasswords where mailboxId = ${mailboxId} and way = ${way}`);
  if (login) insert('mailPasswords', { mailboxId, way, sealed: seal(login.password) });
  const settings = login && { ...login, password: undefined };
  const columns: Columns<'mailboxes'> = { [way]: settings && JSON.stringify(settings) };
  update('mailboxes', columns, sql`id = ${mailboxId}`);
}

type Row = Record<MailWay, string | null> & {
  address: string;
  connection: Mailbox['connection'];
  consentId: string | null;
};

const rowOf = (mailboxId: string) =>
  get<Row>(sql`select address, connection, consentId, imap, smtp from mailboxes where id = ${mailboxId}`);

export function mailServer(mailboxId: string, way: MailWay): MailServerSettings | undefined {
  const row = rowOf(mailboxId);
  return row && serverOf(row, way);
}

export function serverOf(
  { connection, address, ...servers }: Pick<Row, 'connection' | 'address' | MailWay>,
  way: MailWay,
): MailServerSettings | undefined {
  if (connection !== 'password') return providerServer(connection, way, address);
  const settings = servers[way];
  return settings ? (JSON.parse(settings) as MailServerSettings) : undefined;
}

/**
 * Nothing where the mailbox has no such server, where its password was sealed with another key, or where its owner has
 * taken their consent back.
 */
export async function mailLogin(mailboxId: string, way: MailWay): Promise<MailLogin | undefined> {
  const row = rowOf(mailboxId);
  const server = row && serverOf(row, way);
  if (!server) return undefined;
  if (row.connection !== 'password') {
    const accessToken = row.consentId && (await mailToken(row.connection, row.consentId, way));
    return accessToken ? { ...server, accessToken } : undefined;
  }
  const saved = savedPassword(mailboxId, way);
  const password = saved && unseal(saved.sealed);
  return password === undefined ? undefined : { ...server, password };
}

/** Servers ban the address of whoever tries again and again, with all mailboxes behind it. */
const AFTER_REFUSAL_MS = HOUR_MS;

/** Whether the mail server refused the saved password a short while ago. A new one has not been refused yet. */
export const isPasswordRefused = (mailboxId: string, way: MailWay): boolean =>
  get(
    sql`select 1 from mailPasswords
        where mailboxId = ${mailboxId} and way = ${way} and refusedAt > ${fromNow(-AFTER_REFUSAL_MS)}`,
  ) !== undefined;

/** Somebody may have entered another one while the server looked at this one. */
export function notePasswordRefused(mailboxId: string, way: MailWay, password: string): void {
  const saved = savedPassword(mailboxId, way);
  if (!saved || unseal(saved.sealed) !== password) return;
  write(() => update('mailPasswords', { refusedAt: now() }, sql`sealed = ${saved.sealed}`));
}

const savedPassword = (mailboxId: string, way: MailWay) =>
  get<{ sealed: string }>(
    sql`select sealed from mailPasswords where mailboxId = ${mailboxId} and way = ${way}`,
  );

/** For one that did not work: the next is a new one. */
export function forgetTokensOf(mailboxId: string): void {
  const consentId = rowOf(mailboxId)?.consentId;
  if (consentId) forgetTokens(consentId);
}
