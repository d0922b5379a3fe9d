/**
 * E-mail that was on the mail server before the mailbox was connected: how much there is, and how far it has been brought
 * in. `count-older.ts` and `bring-in.ts` do the work, for as long as the rows here say so.
 */
import { all, get, run, sql, update, write } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { Refusal } from '#server/core/refusal.ts';
import type { OlderMail } from '#shared/records/mailboxes.ts';
import type { MailError } from '#shared/records/messages.ts';
import type { HistoryAction } from '#shared/vocabulary/mailboxes.ts';
import type { MailboxRow } from '../mailbox-row.ts';
import type { Folder } from '../reading/places.ts';
import { isLockedOut, isReachable } from './settings.ts';
import { tellWorkers } from './work.ts';

type State = OlderMail['history']['state'];

export type OlderRow = {
  measuring: number | boolean;
  error: MailError | null;
  count: number | null;
  sentCount: number | null;
  bytes: number | null;
  sentBytes: number | null;
  storeBytes: number | null;
  sentStoreBytes: number | null;
  state: State;
  done: number;
  total: number | null;
  folder: Folder | null;
  historyError: MailError | null;
};

type Mailbox = { id: string; organizationId: string };

/** Nothing for mailboxes whose mail server is out of reach. */
export function olderMailFrom(mailbox: MailboxRow): OlderMail | null {
  if (!isReachable(mailbox)) return null;
  const row = olderRow(mailbox.id);
  const isMeasuring = row?.measuring === 1;
  // It goes on once the mailbox is connected again.
  const isStuck = isMeasuring && isLockedOut(mailbox);
  return {
    measuring: isMeasuring && !isStuck,
    error: (isStuck ? mailbox.lastError : row?.error) ?? null,
    count: row?.count ?? null,
    sentCount: row?.sentCount ?? null,
    bytes: row?.bytes ?? null,
    sentBytes: row?.sentBytes ?? null,
    storeBytes: row?.storeBytes ?? null,
    sentStoreBytes: row?.sentStoreBytes ?? null,
    history: {
      state: row?.state ?? 'none',
      done: row?.done ?? 0,
      total: row?.total ?? null,
      folder: row?.folder === 'sent' ? 'sent' : null,
      error: row?.historyError ?? null,
    },
  };
}

export const olderRow = (mailboxId: string): OlderRow | undefined =>
  get<OlderRow>(sql`select * from olderMail where mailboxId = ${mailboxId}`);

const isUnderway = sql`(measuring or state = 'running')`;

export const mailboxesWithOlderWork = (): string[] =>
  all<{ mailboxId: string }>(sql`select mailboxId from olderMail where ${isUnderway}`).map(
    ({ mailboxId }) => mailboxId,
  );

export const hasOlderWork = (mailboxId: string): boolean =>
  get(sql`select 1 from olderMail where mailboxId = ${mailboxId} and ${isUnderway}`) !== undefined;

/** Part of a write. Open pages ask by themselves how far it is; they hear when it begins and ends. */
export function noteOlder({ id, organizationId }: Mailbox, changes: Partial<OlderRow>): void {
  run(sql`insert into olderMail (mailboxId) values (${id}) on conflict do nothing`);
  update('olderMail', changes, sql`mailboxId = ${id}`);
  if ('measuring' in changes || 'state' in changes) emit({ organizationId }, { type: 'settings' });
}

/** Part of a write. */
export function measureOlder(mailbox: Mailbox): void {
  noteOlder(mailbox, { measuring: true, error: null });
  tellWorkers();
}

const STEPS: Record<HistoryAction, { from: readonly State[]; to: State }> = {
  start: { from: ['none', 'done', 'failed'], to: 'running' },
  pause: { from: ['running'], to: 'paused' },
  resume: { from: ['paused', 'storage_full'], to: 'running' },
  stop: { from: ['running', 'paused', 'storage_full'], to: 'done' },
};

/** Part of a write. What has been done already, by a request whose answer was lost or by a colleague, stays so. */
export function changeHistory(mailbox: Mailbox, action: HistoryAction): void {
  const state = olderRow(mailbox.id)?.state ?? 'none';
  const { from, to } = STEPS[action];
  if (state === to && !(action === 'start' && from.includes(state))) return;
  if (!from.includes(state)) {
    throw new Refusal(409, 'changed', 'Somebody has changed this meanwhile. Look at how far it is.');
  }
  noteOlder(mailbox, { state: to, historyError: null, ...(to !== 'running' && { folder: null }) });
  tellWorkers();
}

/** For when its mail server cannot be reached: whoever asked for something waits for no answer any more. */
export function giveUpOlderMail(
  mailbox: Mailbox,
  reason: MailError,
  { counting, bringingIn }: { counting: boolean; bringingIn: boolean },
): void {
  write(() => {
    const row = olderRow(mailbox.id);
    if (counting && row?.measuring) noteOlder(mailbox, { measuring: false, error: reason });
    if (bringingIn && row?.state === 'running') {
      noteOlder(mailbox, { state: 'failed', historyError: reason, folder: null });
    }
  });
}
