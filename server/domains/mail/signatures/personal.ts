/** People's own signatures, which take the place of the mailbox's on what they send. */
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { anyOf, get, run, sql, write } from '#server/core/database.ts';
import { route } from '#server/core/routes.ts';
import type { PersonalSignature } from '#shared/records/signatures.ts';
import { type Signature, signatureRule } from '#shared/rules/signatures.ts';
import { KNOWN_PROVIDERS } from '../connecting/discovery/known-providers.ts';
import { logoOf } from './logo.ts';

/**
 * Each handler goes by the membership of whoever asks, so nobody can read or change a colleague's
 * signature here. Reading needs no permission, while saving and deleting need `ticket.work`.
 */
export const signatureRoutes = [
  route('GET', '/me/signature', {}, ({ member }) => signatureFor(member)),
  route('PUT', '/me/signature', { can: 'ticket.work', body: signatureRule }, ({ member, body }) => {
    const { membershipId, organizationId } = member;
    const fields = JSON.stringify(body);
    // `membershipId` is the primary key, so saving again replaces the row instead of adding one.
    // `at` has to move along: `suggestedFor` takes the latest website and phone by it.
    write(() =>
      run(
        sql`insert into signatures (membershipId, organizationId, fields, at)
            values (${membershipId}, ${organizationId}, ${fields}, ${now()})
            on conflict do update set fields = excluded.fields, at = excluded.at`,
      ),
    );
    // Read again after the write, so the suggestions may already contain the website and phone
    // that were just saved.
    return signatureFor(member);
  }),
  route('DELETE', '/me/signature', { can: 'ticket.work' }, ({ member }) => {
    write(() => run(sql`delete from signatures where membershipId = ${member.membershipId}`));
  }),
];

/**
 * Null where the person has none. The JSON is not checked again here: `signatureRule` did that
 * when it was saved, so a row keeps the shape that the rule had then.
 */
export function ownSignature(membershipId: string): Signature | null {
  const row = get<{ fields: string }>(
    sql`select fields from signatures where membershipId = ${membershipId}`,
  );
  return row ? (JSON.parse(row.fields) as Signature) : null;
}

/**
 * Both GET and PUT answer with this. Of the logo it passes on only the id and the size; the
 * picture has a route of its own.
 */
function signatureFor(member: Member): PersonalSignature {
  const { organizationId, membershipId, permissions } = member;
  const logo = logoOf(organizationId);
  return {
    signature: ownSignature(membershipId),
    suggested: suggestedFor(member),
    logo: logo && { v: logo.id, width: logo.width, height: logo.height },
    canChangeLogo: permissions.includes('varno.manage'),
  };
}

/** A colleague's mailbox there says nothing about anybody else's. */
const everybodysDomains = KNOWN_PROVIDERS.flatMap(({ domains }) => domains);

/** The company's website and number are those that a colleague gave last. */
function suggestedFor({ organizationId, membershipId }: Member): PersonalSignature['suggested'] {
  const person = get<{ name: string; email: string; businessName: string; isWorkAddress: number }>(
    sql`select displayName as name, email, organizations.name as businessName, exists
          (select 1 from mailboxes where mailboxes.organizationId = organizations.id
            and status <> 'pending_approval' and (address = lower(email)
              or (lower(email) like '%' || substr(address, instr(address, '@'))
                and substr(address, instr(address, '@') + 1) not in ${anyOf(everybodysDomains)}))) as isWorkAddress
        from memberships join users on users.id = userId join organizations on organizations.id = organizationId
        where memberships.id = ${membershipId}`,
  );
  // `->>` gives null where the JSON lacks the field, and such rows are passed over. The website
  // and the phone are looked up apart, so they can come from two different colleagues.
  const colleague = (field: 'website' | 'phone') =>
    get<{ value: string }>(
      sql`select fields ->> ${field} as value from signatures
          where organizationId = ${organizationId} and fields ->> ${field} is not null order by at desc limit 1`,
    )?.value;
  const [website, phone] = [colleague('website'), colleague('phone')];
  // Spreading undefined or 0 adds nothing, so a suggestion that is not there leaves its key out
  // altogether.
  return {
    name: person?.name,
    // Nobody's private address goes to customers by itself.
    ...(person?.isWorkAddress && { email: person.email }),
    ...(website && { website }),
    ...(phone && { phone }),
    businessName: person?.businessName ?? '',
  };
}
