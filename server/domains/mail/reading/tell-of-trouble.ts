import { fromNow } from '#server/core/clock.ts';
import { get, sql } from '#server/core/database.ts';
import { dueJob, schedule } from '#server/core/jobs.ts';
import { notify } from '#server/core/notify.ts';
import { everyoneWho } from '#server/domains/people/public/members.ts';
import { MINUTE_MS } from '#shared/vocabulary/durations.ts';

/** Most servers are back by then. */
const PATIENCE_MS = 10 * MINUTE_MS;

/** Part of the write that notes that a mailbox cannot be read: whoever can mend it hears of it, unless it works again soon. */
export const tellOfTrouble = (mailboxId: string): void =>
  schedule(isStillBroken, fromNow(PATIENCE_MS), { mailboxId });

const isStillBroken = dueJob('tell-of-broken-mailbox', ({ mailboxId }: { mailboxId: string }) => {
  // One that worked in between has told its trouble anew.
  const mailbox = get<{ organizationId: string }>(
    sql`select organizationId from mailboxes where id = ${mailboxId} and status = 'failing' and removedAt is null
          and coalesce(lastCheckedAt, '') <= ${fromNow(-PATIENCE_MS)}`,
  );
  if (!mailbox) return;
  const { organizationId } = mailbox;
  notify({ organizationId, mailboxId, to: { mailbox_failing: everyoneWho('varno.manage', organizationId) } });
});
