/**
 * What ends an e-mail: the sender's own signature, or else the mailbox's, which is one for everyone with each sender's own
 * name in it.
 */
import { all, get, sql } from '#server/core/database.ts';
import { buildEmailSignature } from '#shared/texts/email-signature.ts';
import {
  findNameInSignature,
  linesToHtml,
  type MailBody,
  putNameFieldInSignature,
  SIGNATURE_NAME_FIELD,
} from '#shared/vocabulary/signatures.ts';
import { logoName, logoOf } from '../signatures/logo.ts';
import { ownSignature } from '../signatures/personal.ts';

export function signatureFor(mailboxId: string, membershipId: string): MailBody {
  const own = ownSignature(membershipId);
  if (!own) return mailboxSignature(mailboxId, nameOf(membershipId));
  const business = get<{ id: string; name: string }>(
    sql`select organizations.id, name from memberships join organizations on organizations.id = organizationId
        where memberships.id = ${membershipId}`,
  );
  const logo = own.showLogo && business ? logoOf(business.id) : null;
  return buildEmailSignature(
    own,
    { name: business?.name ?? '' },
    logo && { src: `cid:${logoName(logo)}`, width: logo.width, height: logo.height },
  );
}

const nameOf = (membershipId: string): string =>
  get<{ name: string }>(
    sql`select displayName as name from memberships join users on users.id = userId
        where memberships.id = ${membershipId}`,
  )?.name ?? '';

/** `sender`: whose name it has, where nobody wrote the e-mail that of the mailbox. */
export function mailboxSignature(mailboxId: string, sender: string): MailBody {
  const mailbox = get<{ signature: string | null }>(
    sql`select signature from mailboxes where id = ${mailboxId}`,
  );
  const people = all<{ name: string }>(
    sql`select displayName as name from memberships join users on users.id = userId
        where organizationId = (select organizationId from mailboxes where id = ${mailboxId})`,
  );
  const names = people.map(({ name }) => name);
  const text = signedBy(sender, mailbox?.signature ?? '', names);
  return { text, html: linesToHtml(text) };
}

/** Nobody signs as the colleague who once typed their own name into the shared signature. */
function signedBy(sender: string, shared: string, colleagues: readonly string[]): string {
  const typed = findNameInSignature(shared, colleagues);
  const signature = typed ? putNameFieldInSignature(shared, typed) : shared;
  if (!signature.includes(SIGNATURE_NAME_FIELD)) return [sender, signature].filter(Boolean).join('\n');
  return signature.replaceAll(SIGNATURE_NAME_FIELD, () => sender);
}
