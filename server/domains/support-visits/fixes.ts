/** What a visitor may put right. They read first what it will do; the team finds it in the record of the visit. */
import { randomUUID } from 'node:crypto';
import { fromNow, now } from '#server/core/clock.ts';
import { get, insert, sql, update, write } from '#server/core/database.ts';
import { forbidden, notFound, Refusal } from '#server/core/refusal.ts';
import { readAgain } from '#server/domains/mail/public/read-again.ts';
import { leave } from '#server/domains/sign-in/public/leave.ts';
import { deleteTicket, restoreTicket } from '#server/domains/tickets/public/trash.ts';
import type { FixDone, FixPreview } from '#shared/records/support-visits.ts';
import type { FixToPreview } from '#shared/rules/support-visits.ts';
import { SUPPORT_FIX_LEVEL, type SupportFix } from '#shared/vocabulary/support-visits.ts';
import { DELETED_DAYS } from '#shared/vocabulary/tickets.ts';
import { firstNameOf, withoutAddresses } from './panes/harmless.ts';
import { atWorkIn } from './panes/people.ts';
import { recordEvent } from './record.ts';
import type { Rep } from './staff.ts';
import type { VisitRow } from './tables.ts';
import { tellOfVisit } from './visits.ts';

/** In the history of tickets, whoever of them it was. */
const DOER = { name: 'Halvo Support' };

/** `look` tells what the fix will do as things stand now, or refuses; so it is asked again before anything is done. */
type Fix = {
  /**
   * `words` is what the visitor reads before confirming and is kept with the preview; `done` is
   * the answer once it has happened. A fix that isn't possible now is refused by throwing.
   */
  look: (organizationId: string, targetId: string) => { words: string; done: string };
  /** What takes its time comes before the write. */
  before?: (targetId: string) => Promise<void>;
  /** Part of a write. */
  carryOut: (targetId: string) => void;
};

const otherwiseNow = (message: string) => new Refusal(409, 'changed', message);

/**
 * The organization is part of the condition, so the id of another organization's ticket gives the
 * same refusal as one that doesn't exist. A set `deletedAt` means the ticket is in Trash.
 */
function ticketIn(organizationId: string, id: string) {
  const ticket = get<{ number: number; deletedAt: string | null }>(
    sql`select number, deletedAt from tickets where id = ${id} and organizationId = ${organizationId}`,
  );
  if (!ticket) throw notFound('This ticket is not here any more.');
  return ticket;
}

/**
 * Typed by `SupportFix`, so a new kind of fix doesn't compile until it has an entry here.
 */
const fixes: Record<SupportFix, Fix> = {
  ticket_trash: {
    look: (organizationId, id) => {
      const { number, deletedAt } = ticketIn(organizationId, id);
      if (deletedAt) throw otherwiseNow(`Ticket #${number} is in Trash already.`);
      return {
        words: `Ticket #${number} leaves the inbox and goes to Trash. Anyone on their team can restore it there for ${DELETED_DAYS} days.`,
        done: `Ticket #${number} is in Trash.`,
      };
    },
    carryOut: (id) => void deleteTicket(id, DOER),
  },
  ticket_restore: {
    look: (organizationId, id) => {
      const { number, deletedAt } = ticketIn(organizationId, id);
      if (!deletedAt) throw otherwiseNow(`Ticket #${number} is not in Trash any more.`);
      return {
        words: `Ticket #${number} comes back from Trash, to where it was before.`,
        done: `Ticket #${number} is back.`,
      };
    },
    carryOut: (id) => void restoreTicket(id, DOER),
  },
  mailbox_sync: {
    look: (organizationId, id) => {
      const mailbox = get<{ name: string; status: string; inbound: string }>(
        sql`select name, status, inbound from mailboxes
            where id = ${id} and organizationId = ${organizationId} and removedAt is null`,
      );
      if (!mailbox) throw notFound('This mailbox is not in use any more.');
      // The mailbox's name goes through this before it is used in any refusal or preview, and the
      // preview's words are stored too.
      const name = withoutAddresses(mailbox.name);
      if (mailbox.status === 'paused')
        throw otherwiseNow(`${name} is paused. Only their team can resume it.`);
      if (mailbox.status === 'pending_approval') throw otherwiseNow(`${name} waits for their approval.`);
      if (mailbox.inbound !== 'imap') {
        throw otherwiseNow(`Email is forwarded to ${name}, so there is nothing to read again.`);
      }
      return {
        words: `Halvo Varno looks into ${name} now, and takes in what is new there. Nothing is changed on their mail server.`,
        done: `${name} was read again.`,
      };
    },
    // Reading mail has to be awaited, which the write can't do, so the work happens here and
    // `carryOut` is empty. The write that follows still stores the answer and records the change.
    before: (id) => readAgain({ id, status: 'working' }),
    carryOut: () => {},
  },
  device_sign_out: {
    look: (organizationId, id) => {
      const device = get<{ device: string | null; person: string }>(
        sql`select device, displayName as person from sessions join users on users.id = userId
            where sessions.id = ${id} and ${atWorkIn(organizationId)}`,
      );
      if (!device) throw notFound('This device is signed out already.');
      const person = firstNameOf(device.person);
      // `||` rather than `??`, so that an empty device name also reads as one device.
      const name = device.device || 'one device';
      return {
        words: `${person} is signed out on ${name} and has to sign in there again. Other devices stay signed in.`,
        done: `${person} is signed out on ${name}.`,
      };
    },
    carryOut: leave,
  },
};

/** Pages know both, and say so before anybody asks. */
function needAllowed({ mode }: VisitRow, { level }: Rep): void {
  if (mode !== 'fix') throw forbidden('This is a Look only visit. Ask the vavado for a Look and fix code.');
  if (level < SUPPORT_FIX_LEVEL) throw forbidden(`Needs staff level ${SUPPORT_FIX_LEVEL}.`);
}

type Visit = VisitRow & { rep: Rep };

/**
 * Looks before it inserts, so a refused fix leaves no row. The row holds the kind and target, and
 * confirming sends only the id of the preview: what is carried out is what was previewed.
 */
export function previewFix(visit: Visit, { kind, targetId }: FixToPreview): FixPreview {
  needAllowed(visit, visit.rep);
  const { id: visitId, organizationId } = visit;
  const { words } = fixes[kind].look(organizationId, targetId);
  const previewId = randomUUID();
  write(() =>
    insert('supportFixes', { id: previewId, organizationId, visitId, kind, targetId, words, at: now() }),
  );
  return { previewId, kind, words };
}

type FixRow = { id: string; kind: SupportFix; targetId: string; at: string; doneWords: string | null };

/** Things change meanwhile, and so may what somebody reads and then confirms. */
const PREVIEW_MS = 10 * 60_000;

/** A confirmation that comes again while the first is at work waits for the same answer. */
const underway = new Map<string, Promise<FixDone>>();

export function confirmFix(visit: Visit, previewId: string): Promise<FixDone> {
  needAllowed(visit, visit.rep);
  const key = `${visit.id} ${previewId}`;
  // The promise is stored before `finally` can run, so the entry is removed only after it was set.
  // After a failure the next confirmation starts anew; after a success it finds `doneWords`.
  const doing = underway.get(key) ?? fixOnce(visit, previewId).finally(() => underway.delete(key));
  underway.set(key, doing);
  return doing;
}

async function fixOnce(visit: Visit, previewId: string): Promise<FixDone> {
  const fix = get<FixRow>(sql`select * from supportFixes where id = ${previewId} and visitId = ${visit.id}`);
  if (!fix) throw notFound('This fix is not here any more. Choose it again.');
  // Comes before the check of age, so a finished fix gives its answer again even an hour later.
  if (fix.doneWords !== null) return { words: fix.doneWords };
  // Compares the times as text. A preview from 12:00 can still be confirmed at 12:09, but not at
  // 12:11.
  if (fix.at < fromNow(-PREVIEW_MS)) throw otherwiseNow('This was a while ago. Choose the fix again.');
  const { kind, targetId } = fix;
  const { look, before, carryOut } = fixes[kind];
  if (before) {
    // Refuses before the slow part starts. The write looks once more, because the mailbox may have
    // been paused or removed during the wait.
    look(visit.organizationId, targetId);
    await before(targetId);
  }
  return write(() => {
    // Has to come before `carryOut`: once a ticket is in Trash, `look` would refuse it as being
    // there already. The fix, its answer and its record belong to one write, so `doneWords` is set
    // only together with the change.
    const { done } = look(visit.organizationId, targetId);
    carryOut(targetId);
    update('supportFixes', { doneWords: done }, sql`id = ${previewId}`);
    recordEvent(visit, { kind: 'change', what: kind });
    tellOfVisit(visit);
    return { words: done };
  });
}
