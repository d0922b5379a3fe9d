/** The words that end an e-mail. A mailbox has one signature for everyone, and each sender's own name in it. */
import { all, get, sql } from '#server/core/database.ts';
import {
  findNameInSignature,
  putNameFieldInSignature,
  SIGNATURE_NAME_FIELD,
} from '#shared/vocabulary/signatures.ts';

export function signatureFor(mailboxId: string, membershipId: string): string {
  const mailbox = get<{ signature: string | null }>(
    sql`select signature from mailboxes where id = ${mailboxId}`,
  );
  const people = all<{ id: string; name: string }>(
    sql`select memberships.id, displayName as name from memberships join users on users.id = userId
        where organizationId = (select organizationId from mailboxes where id = ${mailboxId})`,
  );
  const sender = people.find(({ id }) => id === membershipId)?.name ?? '';
  return signedBy(
    sender,
    mailbox?.signature ?? '',
    people.map(({ name }) => name),
  );
}

/** Nobody signs as the colleague who once typed their own name into the shared signature. */
export function signedBy(sender: string, shared: string, colleagues: readonly string[]): string {
  const typed = findNameInSignature(shared, colleagues);
  const signature = typed ? putNameFieldInSignature(shared, typed) : shared;
  if (!signature.includes(SIGNATURE_NAME_FIELD)) return [sender, signature].filter(Boolean).join('\n');
  return signature.replaceAll(SIGNATURE_NAME_FIELD, () => sender);
}
