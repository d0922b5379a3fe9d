/** The mailbox that the settings name. It is there for as long as they name it; its tickets stay. */
import { randomUUID } from 'node:crypto';
import { now } from '#server/core/clock.ts';
import { get, insert, run, sql, update, write } from '#server/core/database.ts';
import { canSignIn } from '#server/core/demo.ts';
import { settings } from '#server/core/settings.ts';
import { saveMailServer } from './mail-servers.ts';
import { type MailWay, serverFrom } from './server-from.ts';

/**
 * Can run again at any time with the same outcome: it first brings the named mailbox up to date,
 * then clears whatever else came from the settings.
 */
export function setUpOwnMailbox(): void {
  const { address, imap, password } = settings.mailbox;
  // The outgoing server is not needed; without one the mailbox only receives.
  const isGiven = address !== '' && imap !== '' && password !== '';
  write(() => {
    const kept = isGiven ? keepMailbox(address) : null;
    // With null for `kept`, `id is not null` holds for each row, so all mailboxes from the
    // settings go. A plain `<>` would match none.
    const gone = sql`(select id from mailboxes where fromSettings and id is not ${kept})`;
    run(sql`delete from mailPasswords where mailboxId in ${gone}`);
    // When they name it again, it begins with what comes then.
    run(sql`delete from mailPlaces where mailboxId in ${gone}`);
    run(sql`delete from waitingMails where mailboxId in ${gone}`);
    // Rows removed earlier are left out, so they keep the time at which they went.
    update(
      'mailboxes',
      { removedAt: now(), imap: null, smtp: null },
      sql`fromSettings and removedAt is null and id is not ${kept}`,
    );
  });
}

/** Nothing while there is no company that it could belong to, with somebody who reads it. */
function keepMailbox(address: string): string | null {
  // The oldest company wins, and rowid decides between two of the same time, so each run picks the
  // same one.
  const organization = get<{ id: string }>(
    sql`select id from organizations where deletedAt is null
          and exists (select 1 from members where organizationId = organizations.id and ${canSignIn(sql`userId`)})
        order by createdAt, rowid limit 1`,
  );
  if (!organization) return null;
  const organizationId = organization.id;
  // A mailbox that is still there sorts before a removed one with the same address, since the
  // expression is 0 for it.
  const known = get<{ id: string }>(
    sql`select id from mailboxes where organizationId = ${organizationId} and address = ${address}
        order by removedAt is not null limit 1`,
  );
  const id = known?.id ?? randomUUID();
  const how = { inbound: 'imap', connection: 'password', consentId: null, forwardTo: null };
  // It may have been brought by consent or forwarding before, so these columns are set back too.
  // Its id and name stay.
  if (known) update('mailboxes', { removedAt: null, fromSettings: true, ...how }, sql`id = ${id}`);
  else {
    const name = address.split('@')[0] ?? address;
    insert('mailboxes', { id, organizationId, name, address, fromSettings: true, createdAt: now() });
  }
  // Saved anew on each run, so a changed password or key takes effect, and an earlier refusal goes
  // with the old row.
  saveMailServer(id, 'imap', loginOf('imap'));
  saveMailServer(id, 'smtp', settings.mailbox.smtp === '' ? null : loginOf('smtp'));
  return id;
}

function loginOf(way: MailWay) {
  const { address, user, password, ...servers } = settings.mailbox;
  // An empty user falls back to the address.
  return { ...serverFrom(servers[way], way), username: user || address, password };
}
