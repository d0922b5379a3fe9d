/**
 * E-mails that are read behind a password. What reaches the customer's mailbox is only a link; the words stay on the
 * ticket's message, and whoever has both the link and the password reads them until its last day is over
 * everywhere.
 */

import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';
import { now } from '#server/core/clock.ts';
import { all, get, insert, run, type Sql, sql, update, write } from '#server/core/database.ts';
import { dayOverEverywhere, onDayAfter } from '#server/core/days.ts';
import { emit } from '#server/core/live-events.ts';
import { notFound, Refusal } from '#server/core/refusal.ts';
import { MAX_STRANGER_BYTES, readJson } from '#server/core/requests/bodies.ts';
import { checked, openRoute, refuseOtherSites } from '#server/core/routes.ts';
import { settings } from '#server/core/settings.ts';
import { atMost } from '#shared/at-most.ts';
import type { LockedEmailDoor, UnlockedEmail } from '#shared/records/emails.ts';
import type { TicketMessage } from '#shared/records/messages.ts';
import { unlockRule } from '#shared/rules/emails.ts';
import { chosenPeople } from './access.ts';

/** Enough for somebody who mistypes, and for nobody who guesses. */
const MOST_WRONG = 10;

type Row = {
  ticketMessageId: string;
  key: string;
  subject: string;
  password: string;
  days: number;
  expiresAt: string;
  withdrawn: number;
  wrong: number;
  openedAt: string | null;
};

/** Making a hash takes long on purpose, and memory. One at a time leaves the server free for everything else. */
const inTurn = atMost(1);
const derive = promisify<string, Buffer, number, Buffer>(scrypt);
const hashed = (password: string, salt: Buffer) => inTurn(() => derive(password.normalize('NFKC'), salt, 32));

export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16);
  return `${salt.toString('base64url')}.${(await hashed(password, salt)).toString('base64url')}`;
}

export async function isPassword(password: string, kept: string): Promise<boolean> {
  const [salt = '', hash = ''] = kept.split('.').map((part) => Buffer.from(part, 'base64url'));
  return timingSafeEqual(await hashed(password, Buffer.from(salt)), Buffer.from(hash));
}

/** Part of a write: the message is a protected one, whose real subject is this. */
export function lockEmail(
  ticketMessageId: string,
  { subject, password, days }: { subject: string; password: string; days: number },
): void {
  const key = randomBytes(24).toString('base64url');
  insert('lockedEmails', {
    ticketMessageId,
    key,
    subject,
    password,
    days,
    expiresAt: onDayAfter(days),
  });
}

/** Part of a write: the e-mail goes now, perhaps once more, and its days begin. Nothing for any other e-mail. */
export function startLock(ticketMessageId: string): { url: string; expiresAt: string } | undefined {
  const row = get<Row>(sql`select * from lockedEmails where ticketMessageId = ${ticketMessageId}`);
  if (!row) return undefined;
  const expiresAt = onDayAfter(row.days);
  update('lockedEmails', { expiresAt }, sql`ticketMessageId = ${ticketMessageId}`);
  return { url: `${settings.url}/locked-emails/${row.key}`, expiresAt };
}

/** Part of a write. Answers whether there was one. */
export const withdrawLock = (ticketMessageId: string): boolean =>
  update('lockedEmails', { withdrawn: true }, sql`ticketMessageId = ${ticketMessageId}`) > 0;

/** Part of the write in which somebody deletes the organization. */
export function withdrawLocksOf(organizationId: string): void {
  const isTheirs = sql`exists (select 1 from ticketMessages where id = ticketMessageId and organizationId = ${organizationId})`;
  update('lockedEmails', { withdrawn: true }, isTheirs);
}

/** By the ids of their messages. */
export function locksOf(messageIds: Sql): Map<string, NonNullable<TicketMessage['locked']>> {
  const rows = all<Row>(sql`select * from lockedEmails where ticketMessageId in ${messageIds}`);
  return new Map(
    rows.map((row) => {
      const { ticketMessageId, expiresAt, openedAt } = row;
      const door = stateOf(row);
      const state = door === 'open' || (door === 'expired' && openedAt) ? openedOrNot(openedAt) : door;
      return [ticketMessageId, { state, expiresAt, openedAt }];
    }),
  );
}

const openedOrNot = (openedAt: string | null) => (openedAt ? 'opened' : 'waiting');

function stateOf({ withdrawn, expiresAt, wrong }: Row): LockedEmailDoor['state'] {
  if (withdrawn) return 'withdrawn';
  if (expiresAt.slice(0, 10) <= dayOverEverywhere()) return 'expired';
  return wrong >= MOST_WRONG ? 'locked' : 'open';
}

type Found = Row & {
  business: string;
  html: string;
  at: string;
  writer: string | null;
  organizationId: string;
  ticketId: string;
  mailboxId: string | null;
  address: string | null;
};

function lockWith(key: string): Found {
  const found = get<Found>(
    sql`select lockedEmails.*, organizations.name as business, ticketMessages.html, ticketMessages.at, ticketId,
          ticketMessages.organizationId, mailboxId, mailboxes.address, displayName as writer
        from lockedEmails join ticketMessages on ticketMessages.id = ticketMessageId
          join tickets on tickets.id = ticketId left join mailboxes on mailboxes.id = mailboxId
          join organizations on organizations.id = ticketMessages.organizationId
          left join memberships on memberships.id = authorId left join users on users.id = userId
        where key = ${key}`,
  );
  if (!found) throw notFound('This link does not lead anywhere.');
  return found;
}

export const lockedEmailRoutes = [
  openRoute('GET', '/api/v1/locked-emails/:key', (_, { key }): LockedEmailDoor => {
    const found = lockWith(key);
    const { business, writer, address, expiresAt } = found;
    return { from: business, writer, address, expiresAt, state: stateOf(found) };
  }),
  openRoute('POST', '/api/v1/locked-emails/:key', async (request, { key }): Promise<UnlockedEmail> => {
    refuseOtherSites(request);
    const { password } = checked(unlockRule, await readJson(request, MAX_STRANGER_BYTES));
    const found = lockWith(key);
    // It counts as wrong until it has proved right: many guesses at once are as many as one after the other.
    const isCounted = write(() =>
      run(
        sql`update lockedEmails set wrong = wrong + 1 where key = ${key} and wrong < ${MOST_WRONG}
              and not withdrawn and substr(expiresAt, 1, 10) > ${dayOverEverywhere()}`,
      ),
    );
    if (!isCounted) throw closed(found);
    if (!(await isPassword(password, found.password))) {
      throw new Refusal(403, 'wrong_password', 'That is not the password. Check it and try again.');
    }
    write(() => {
      // It may have been withdrawn while the password was checked.
      const opened = run(
        sql`update lockedEmails set wrong = 0, openedAt = coalesce(openedAt, ${now()})
            where key = ${key} and not withdrawn`,
      );
      if (!opened) throw closed(found);
      const people = chosenPeople(found.mailboxId);
      const audience = people ? { membershipIds: people } : { organizationId: found.organizationId };
      emit(audience, { type: 'ticket', ticketId: found.ticketId });
    });
    const { subject, html, writer, at } = found;
    return { subject, html, writer, at };
  }),
];

const closed = ({ business }: Found) =>
  new Refusal(410, 'closed', `This email can no longer be opened. Ask ${business} to send it again.`);
