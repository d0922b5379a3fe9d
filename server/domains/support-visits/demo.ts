/*
 * Writes one finished support visit and its events into the demo data. It first looks up the
 * visitor and returns with nothing written when there is none; then it inserts the visit and
 * records its events in the order of the clock.
 */
import { randomUUID } from 'node:crypto';
import { get, insert, sql } from '#server/core/database.ts';
import { demoTeam, MARLOW_FINCH, workday } from '#server/core/demo.ts';
import { settings } from '#server/core/settings.ts';
import { recordEvent } from './record.ts';

/** One of the people of Halvo Support was here last week. */
export function writeDemoVisit(): void {
  const rep = get<{ id: string }>(
    sql`select users.id from members join users on users.id = userId
        where organizationId = ${settings.supportOrganization} and displayName = 'Ines Okafor'`,
  );
  // Another organization may stand in its place.
  if (!rep) return;
  const { organizationId, idOf } = demoTeam(MARLOW_FINCH);
  const id = randomUUID();
  // The visit could have lasted an hour, until 11:12, but ended after 19 minutes. The first and
  // last events below repeat 10:12 and 10:31, so change them together with these.
  const times = {
    openedAt: workday(5, '10:12'),
    expiresAt: workday(5, '11:12'),
    endedAt: workday(5, '10:31'),
  };
  const visit = { id, organizationId, repUserId: rep.id, repFirstName: 'Ines', mode: 'fix', ...times };
  insert('supportVisits', { ...visit, endedBy: 'customer' });
  const at = (clock: string) => workday(5, clock);
  recordEvent(visit, { kind: 'opened', what: 'code', at: at('10:12') });
  recordEvent(visit, { kind: 'viewed', what: 'overview', at: at('10:12') });
  recordEvent(visit, { kind: 'viewed', what: 'mailboxes', at: at('10:14') });
  recordEvent(visit, { kind: 'change', what: 'mailbox_sync', at: at('10:19') });
  recordEvent(visit, { kind: 'viewed', what: 'tickets', at: at('10:21') });
  recordEvent(visit, { kind: 'ended', what: 'customer', byId: idOf('Nora'), at: at('10:31') });
}
