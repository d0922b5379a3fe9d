/**
 * Keeps a connection to the mail server of each mailbox that has one, over which the server tells at once when an e-mail
 * has come. Connections that break come back by themselves.
 */

import { now, steadyInMs, whenClockMoves } from '#server/core/clock.ts';
import { all, get, sql, update, write } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { onceThereIsRoom } from '#server/core/no-room.ts';
import type { Mailbox } from '#shared/records/mailboxes.ts';
import { HOUR_MS } from '#shared/vocabulary/durations.ts';
import { waitAfter } from '#shared/wait-after.ts';
import { type Bell, makeBell, pause } from '../connecting/bell.ts';
import { reasonOf } from '../connecting/mail-server-error.ts';
import { serverOf } from '../connecting/mail-servers.ts';
import { openImap } from '../connecting/sign-in.ts';
import { noteQuota } from '../housekeeping/quota.ts';
import type { Receiver } from '../public/incoming-mail.ts';
import { findNewMails, takeWaitingMails } from './imap-folders.ts';
import { sentFolder } from './sent-folder.ts';
import { tellOfTrouble } from './tell-of-trouble.ts';

/** Servers that tell nothing are asked this often, and connections that died unnoticed are found. */
const CHECK_MS = 60_000;
/** How much room there is. */
const QUOTA_MS = HOUR_MS;
const FIRST_PAUSE_MS = 1000;
const LONGEST_PAUSE_MS = 5 * 60_000;

type Connection = { settings: string; end: () => void; look: () => void; hurry: () => void };
const connections = new Map<string, Connection>();
let isReading = false;

/** Returns what ends all connections. */
export function startReadingMail(): () => void {
  isReading = true;
  const look = () => {
    connectMailboxes();
    for (const connection of connections.values()) connection.look();
  };
  look();
  const timer = setInterval(connectMailboxes, CHECK_MS);
  const forget = whenClockMoves(look);
  return () => {
    isReading = false;
    clearInterval(timer);
    forget();
    for (const { end } of connections.values()) end();
    connections.clear();
  };
}

/** For mailboxes that were just added, or changed. */
export function readWhatIsNew(): void {
  if (isReading) connectMailboxes();
}

/** Those who wait until a mailbox has been looked into, by its id. */
const lookers = new Map<string, PromiseWithResolvers<void>>();

/** Resolves once everything that is there by now has been taken in. Fails as the connection does. */
export async function checkNow(mailboxId: string): Promise<void> {
  readWhatIsNew();
  // Whatever came after the first look had begun is found by the second.
  for (let looks = 0; looks < 2; looks += 1) {
    const connection = connections.get(mailboxId);
    if (!connection) return;
    const looker = lookers.get(mailboxId) ?? Promise.withResolvers<void>();
    lookers.set(mailboxId, looker);
    connection.hurry();
    await looker.promise;
  }
}

function tellLookers(mailboxId: string, error?: unknown): void {
  const looker = lookers.get(mailboxId);
  lookers.delete(mailboxId);
  if (error === undefined) looker?.resolve();
  else looker?.reject(error);
}

type ReadMailbox = Receiver & Pick<Mailbox, 'connection'> & { settings: string; imap: string | null };

/** Mailboxes come, go, and get other servers while this runs. */
function connectMailboxes(): void {
  const mailboxes = all<ReadMailbox>(
    sql`select mailboxes.id, mailboxes.organizationId, address, connection, imap,
          coalesce(imap || mailPasswords.sealed, connection || consentId || consents.at) as settings
        from mailboxes left join mailPasswords on mailboxId = mailboxes.id and way = 'imap'
          left join consents on consents.id = consentId
        where inbound = 'imap' and removedAt is null and status not in ('paused', 'pending_approval')`,
  ).filter((mailbox) => mailbox.settings !== null && serverOf({ ...mailbox, smtp: null }, 'imap'));
  for (const [id, { settings, end }] of connections) {
    if (mailboxes.some((mailbox) => mailbox.id === id && mailbox.settings === settings)) continue;
    end();
    connections.delete(id);
    tellLookers(id);
  }
  for (const { settings, ...mailbox } of mailboxes) {
    if (!connections.has(mailbox.id)) connections.set(mailbox.id, { settings, ...keepConnected(mailbox) });
  }
}

function keepConnected(mailbox: Receiver): Omit<Connection, 'settings'> {
  const ending = new AbortController();
  const bell = makeBell();
  let hurrying = new AbortController();
  ending.signal.addEventListener('abort', bell.ring);
  void (async () => {
    let failures = 0;
    while (!ending.signal.aborted) {
      try {
        await readWhileConnected(mailbox, bell, ending.signal, () => {
          failures = 0;
          tellLookers(mailbox.id);
        });
      } catch (error) {
        if (ending.signal.aborted) return;
        failures += 1;
        const reason = reasonOf(error);
        console.error(`${mailbox.address} could not be read: ${reason}`);
        tellLookers(mailbox.id, error);
        // A connection may break once without anything being wrong.
        if (failures > 1 || reason === 'auth_failed') {
          // Without room, no e-mail could be taken in either.
          await onceThereIsRoom(() => noteState(mailbox, reason)).catch(console.error);
        }
      }
      hurrying = new AbortController();
      const shortened = AbortSignal.any([ending.signal, hurrying.signal]);
      await pause(waitAfter(failures, FIRST_PAUSE_MS, LONGEST_PAUSE_MS), shortened);
    }
  })();
  const hurry = () => {
    bell.ring();
    hurrying.abort();
  };
  return { end: () => ending.abort(), look: bell.ring, hurry };
}

async function readWhileConnected(
  mailbox: Receiver,
  bell: Bell,
  ending: AbortSignal,
  onWorking: () => void,
): Promise<void> {
  const client = await openImap(mailbox.id, ending);
  client.on('exists', bell.ring);
  client.on('close', bell.ring);
  try {
    await client.mailboxOpen('INBOX', { readOnly: true });
    const sent = sentFolder(client, mailbox);
    let quotaAt = steadyInMs();
    while (client.usable) {
      // Whatever came meanwhile is found in the next round.
      await sent.noteOurs();
      await findNewMails(client, mailbox.id, 'inbox');
      const isAnyWaiting = (await takeWaitingMails(client, mailbox, 'inbox')) || (await sent.takeAnswers());
      noteState(mailbox, isAnyWaiting ? 'ingest_failed' : null);
      onWorking();
      if (steadyInMs() >= quotaAt) {
        quotaAt += QUOTA_MS;
        await noteQuota(client, mailbox.id);
      }
      client.idle().catch(() => {});
      await bell.wait(CHECK_MS);
    }
  } finally {
    client.close();
  }
}

/** A single e-mail that could not be saved keeps no others back. */
const canBeRead = (lastError: string | null) => lastError === null || lastError === 'ingest_failed';

function noteState({ id, organizationId }: Receiver, lastError: string | null): void {
  const lastCheckedAt = canBeRead(lastError) ? now() : undefined;
  // It may have been paused meanwhile.
  const mailbox = sql`id = ${id} and status in ('working', 'failing')`;
  const before = get<{ lastError: string | null }>(sql`select lastError from mailboxes where ${mailbox}`);
  write(() => {
    update('mailboxes', { status: lastError ? 'failing' : 'working', lastError, lastCheckedAt }, mailbox);
    if (before && before.lastError !== lastError) emit({ organizationId }, { type: 'settings' });
    if (before && canBeRead(before.lastError) && !canBeRead(lastError)) tellOfTrouble(id);
  });
}
