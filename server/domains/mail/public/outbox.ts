/**
 * The development outbox: e-mails from mailboxes without an outgoing mail server lie in the data folder, one file each,
 * which any mail program opens.
 */
import { randomUUID } from 'node:crypto';
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { createTransport, type SendMailOptions } from 'nodemailer';
import { now } from '#server/core/clock.ts';
import { get, sql } from '#server/core/database.ts';
import { onLoopback, settings } from '#server/core/settings.ts';

export const outboxFolder = (): string => join(settings.data, 'outbox');

/** Whether that is where all e-mail of this server goes. Nobody tries things out on a server for others. */
export function isDevelopmentOutbox(): boolean {
  return (
    onLoopback() &&
    get(sql`select 1 from mailboxes where smtp is not null and removedAt is null`) === undefined
  );
}

export async function keepInOutbox(mail: SendMailOptions): Promise<void> {
  const { message } = await createTransport({ streamTransport: true, buffer: true }).sendMail(mail);
  await mkdir(outboxFolder(), { recursive: true });
  const name = `${now().replaceAll(':', '-')} ${randomUUID()}.eml`;
  await writeFile(join(outboxFolder(), name), message as Buffer);
}
