/**
 * Mail that its provider passes on to an address of ours. What comes while the mailbox is paused is kept and taken in
 * afterwards: the provider would try for a few days and then give up.
 */
import { now } from '#server/core/clock.ts';
import { all, get, insert, run, sql, write } from '#server/core/database.ts';
import { onceThereIsRoom, passes } from '#server/core/no-room.ts';
import type { Receiver } from '../public/incoming-mail.ts';
import { takeIn } from './take-in.ts';

/** Nothing where no mailbox has the address, or not yet. */
export const forwardingMailbox = (address: string): Receiver | undefined =>
  get(
    sql`select id, organizationId, address from mailboxes
        where forwardTo = ${address.toLowerCase()} and removedAt is null and status <> 'pending_approval'`,
  );

export async function takeForwardedMail(mailbox: Receiver, source: Buffer): Promise<void> {
  // In one write with the question: a mailbox that goes on in between would leave it behind.
  const isKept = write(() => {
    const isPaused = get(sql`select 1 from mailboxes where id = ${mailbox.id} and status = 'paused'`);
    if (isPaused) insert('keptMails', { mailboxId: mailbox.id, source, at: now() });
    return isPaused !== undefined;
  });
  if (!isKept) await takeIn(mailbox, source, now());
}

/** For a mailbox that goes on. */
export const takeKeptMails = (mailboxId: string): Promise<void> =>
  onceThereIsRoom(() => takeNextKept(mailboxId));

async function takeNextKept(mailboxId: string): Promise<void> {
  const mailbox = get<Receiver>(
    sql`select id, organizationId, address from mailboxes where id = ${mailboxId} and status <> 'paused'`,
  );
  const kept =
    mailbox &&
    get<{ id: number; source: Uint8Array; at: string }>(
      sql`select * from keptMails where mailboxId = ${mailboxId} order by id limit 1`,
    );
  if (!kept) return;
  const source = Buffer.from(kept.source);
  await takeIn(mailbox, source, kept.at).catch((error: unknown) => {
    if (passes(error)) throw error;
    // Those behind it go on.
    console.error(`A kept e-mail to ${mailbox.address} could not be read.`, error);
    return takeIn(mailbox, source, kept.at, { asItCame: true });
  });
  write(() => run(sql`delete from keptMails where id = ${kept.id}`));
  await takeNextKept(mailboxId);
}

/** For when the server starts: what it was taking in when it stopped. */
export function goOnWithKeptMails(): void {
  const waiting = sql`select distinct mailboxId as id from keptMails join mailboxes on mailboxes.id = mailboxId
      where status <> 'paused'`;
  for (const { id } of all<{ id: string }>(waiting)) void takeKeptMails(id).catch(console.error);
}
