/**
 * Mail that its provider passes on to an address of ours. What comes while the mailbox is paused is kept and taken in
 * afterwards: the provider would try for a few days and then give up.
 */
import { now } from '#server/core/clock.ts';
import { all, get, insert, run, sql, write } from '#server/core/database.ts';
import type { Receiver } from '../public/incoming-mail.ts';
import { takeIn } from './take-in.ts';

export type ForwardingMailbox = Receiver & { status: string };

/** Nothing where no mailbox has the address, or not yet. */
export const forwardingMailbox = (address: string): ForwardingMailbox | undefined =>
  get(
    sql`select id, organizationId, address, status from mailboxes
        where forwardTo = ${address.toLowerCase()} and removedAt is null and status <> 'pending_approval'`,
  );

export async function takeForwardedMail(
  { status, ...mailbox }: ForwardingMailbox,
  source: Buffer,
): Promise<void> {
  if (status === 'paused') write(() => insert('keptMails', { mailboxId: mailbox.id, source, at: now() }));
  else await takeIn(mailbox, source, now());
}

/** For a mailbox that goes on. */
export async function takeKeptMails(mailboxId: string): Promise<void> {
  const mailbox = get<Receiver>(
    sql`select id, organizationId, address from mailboxes where id = ${mailboxId} and status <> 'paused'`,
  );
  const kept =
    mailbox &&
    get<{ id: number; source: Uint8Array; at: string }>(
      sql`select * from keptMails where mailboxId = ${mailboxId} order by id limit 1`,
    );
  if (!kept) return;
  await takeIn(mailbox, Buffer.from(kept.source), kept.at);
  write(() => run(sql`delete from keptMails where id = ${kept.id}`));
  await takeKeptMails(mailboxId);
}

/** For when the server starts: what it was taking in when it stopped. */
export function goOnWithKeptMails(): void {
  const waiting = sql`select distinct mailboxId as id from keptMails join mailboxes on mailboxes.id = mailboxId
      where status <> 'paused'`;
  for (const { id } of all<{ id: string }>(waiting)) void takeKeptMails(id).catch(console.error);
}
