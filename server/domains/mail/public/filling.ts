/** Sets what mailboxes do not have yet, for all of an organization's at once. */
import { all, get, sql, update } from '#server/core/database.ts';
import { MAILBOX_LIMITS } from '#shared/vocabulary/mailboxes.ts';
import { acknowledgementFrom, changeAcknowledgement } from './automatic-reply.ts';

type Filling = {
  signature: string | null;
  /** The “we got your email” reply. */
  acknowledgement: { text: string; outOfHoursText: string | null } | null;
};

/** Part of a write: answers how many mailboxes got each. */
export function fillMailboxes(
  organizationId: string,
  { signature, acknowledgement }: Filling,
): { signatures: number; acknowledgements: number } {
  const mailboxes = all<{ id: string; signature: string | null; acknowledgement: string | null }>(
    sql`select id, signature, acknowledgement from mailboxes
        where organizationId = ${organizationId} and removedAt is null and status <> 'pending_approval'`,
  );
  const unsigned = signature ? mailboxes.filter((mailbox) => !mailbox.signature) : [];
  for (const { id } of unsigned) {
    update('mailboxes', { signature: signature?.slice(0, MAILBOX_LIMITS.signature) }, sql`id = ${id}`);
  }
  // Whoever has written one and switched it off wants none.
  const silent = acknowledgement
    ? mailboxes.filter((mailbox) => acknowledgementFrom(mailbox.acknowledgement).text === null)
    : [];
  for (const { id } of silent)
    if (acknowledgement) changeAcknowledgement(id, { enabled: true, ...acknowledgement });
  return { signatures: unsigned.length, acknowledgements: silent.length };
}

/** By its name or its address, in any letter case. */
export const mailboxNamed = (organizationId: string, name: string): string | undefined =>
  get<{ id: string }>(
    sql`select id from mailboxes where organizationId = ${organizationId} and removedAt is null
          and ${name.trim().toLowerCase()} in (lower(name), lower(address))`,
  )?.id;
