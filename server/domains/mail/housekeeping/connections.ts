/**
 * Works on mail servers, over a connection of its own for each mailbox: the one that reads stays read-only. It is there
 * only while there is something to do. What waits for it is in the tables `serverWork` and `olderMail`.
 */
import { whenClockMoves } from '#server/core/clock.ts';
import { all, anyOf, sql } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { waitAfter } from '#shared/wait-after.ts';
import { type Bell, makeBell, pause } from '../connecting/bell.ts';
import { reasonOf } from '../connecting/mail-server-error.ts';
import { openImap } from '../connecting/sign-in.ts';
import type { MailboxRow } from '../mailbox-row.ts';
import type { Receiver } from '../public/incoming-mail.ts';
import { olderMailBringer } from './bring-in.ts';
import { countOlderMail } from './count-older.ts';
import { doDueWork } from './do-work.ts';
import { giveUpOlderMail, hasOlderWork, mailboxesWithOlderWork } from './older-mail.ts';
import { isAtWork, isReachable } from './settings.ts';
import { hasDueWork, mailboxesWithDueWork, onServerWork } from './work.ts';

const LOOK_MS = 15_000;
/** The next e-mail may come soon, and a new connection takes longer than all of the work. */
const LINGER_MS = 10_000;
const FIRST_PAUSE_MS = 1000;
const LONGEST_PAUSE_MS = 5 * 60_000;
/** Somebody waits to hear how much there is, and is told after so many failures in a row. */
const FAILURES_TO_COUNT = 4;
/** Bringing it in takes hours anyway, and outlasts a mail server that is away for one. */
const FAILURES_TO_BRING_IN = 20;

const MANY = 20;

type Worker = { bell: Bell; ending: AbortController };
const workers = new Map<string, Worker>();

/** Returns what ends all of it. */
export function startServerWork(): () => void {
  look();
  onServerWork(look);
  const timer = setInterval(look, LOOK_MS);
  const forget = whenClockMoves(look);
  return () => {
    onServerWork(() => {});
    clearInterval(timer);
    forget();
    for (const { ending } of workers.values()) ending.abort();
    workers.clear();
  };
}

function look(): void {
  for (const mailbox of reachable([...mailboxesWithDueWork(), ...mailboxesWithOlderWork()])) {
    const worker = workers.get(mailbox.id);
    if (worker) worker.bell.ring();
    else void employ(mailbox).catch(console.error);
  }
}

/** Those of the mailboxes whose mail server we may work on now. */
function reachable(mailboxIds: readonly string[]): MailboxRow[] {
  if (mailboxIds.length === 0) return [];
  return all<MailboxRow>(
    sql`select * from mailboxes where id in ${anyOf(mailboxIds)} and ${isAtWork}`,
  ).filter(isReachable);
}

const hasWork = ({ id }: Receiver): boolean =>
  (hasDueWork(id) || hasOlderWork(id)) && reachable([id]).length > 0;

async function employ(mailbox: Receiver): Promise<void> {
  const worker = { bell: makeBell(), ending: new AbortController() };
  workers.set(mailbox.id, worker);
  worker.ending.signal.addEventListener('abort', worker.bell.ring);
  try {
    await workOn(mailbox, worker);
  } finally {
    if (workers.get(mailbox.id) === worker) workers.delete(mailbox.id);
  }
}

async function workOn(mailbox: Receiver, worker: Worker): Promise<void> {
  const { signal } = worker.ending;
  let failures = 0;
  while (!signal.aborted && hasWork(mailbox)) {
    try {
      await workWhileConnected(mailbox, worker, () => {
        failures = 0;
      });
    } catch (error) {
      if (signal.aborted) return;
      failures += 1;
      const reason = reasonOf(error);
      console.error(`The work on the mail server of ${mailbox.address} broke off: ${reason}`);
      giveUpOlderMail(mailbox, reason, {
        counting: failures >= FAILURES_TO_COUNT,
        bringingIn: failures >= FAILURES_TO_BRING_IN,
      });
    }
    if (hasWork(mailbox)) await pause(waitAfter(failures, FIRST_PAUSE_MS, LONGEST_PAUSE_MS), signal);
  }
}

async function workWhileConnected(
  mailbox: Receiver,
  { bell, ending }: Worker,
  onWorking: () => void,
): Promise<void> {
  const client = await openImap(mailbox.id, ending.signal);
  client.on('close', bell.ring);
  const bringInNext = olderMailBringer(client, mailbox);
  let untold = 0;
  /** Answers how long there is nothing more to do, in ms. */
  const doNext = async () => {
    // It may have been paused, or removed.
    const isWanted = hasWork(mailbox);
    const done = isWanted ? await doDueWork(client, mailbox.id) : 0;
    untold += done;
    if (done > 0) return 0;
    // The mailbox tells how much is to do. Single e-mails come and go too fast for that.
    if (untold >= MANY) emit({ organizationId: mailbox.organizationId }, { type: 'settings' });
    untold = 0;
    if (!isWanted) return Number.POSITIVE_INFINITY;
    if (await countOlderMail(client, mailbox)) return 0;
    return bringInNext();
  };
  try {
    while (client.usable) {
      const rest = await doNext();
      onWorking();
      if (rest > 0) await bell.wait(Math.min(rest, LINGER_MS));
      if (rest > LINGER_MS && !hasWork(mailbox)) return;
    }
  } finally {
    client.close();
  }
}
