/** Cards that stand somewhere else than in a chat with Sibbo, such as under a meeting's summary. */
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { get, sql, write } from '#server/core/database.ts';
import type { SibboAction } from '#shared/records/sibbo.ts';
import type { Proposed } from '#shared/rules/sibbo-actions.ts';
import { drawCard, findFor } from '../actions/doors.ts';
import { actionFor, addAction } from '../actions/stored.ts';

/** As it stands now, whatever became of it. */
export { actionFor } from '../actions/stored.ts';

/** The person's card for this, which waits to be pressed. */
export async function standingCard(member: Member, proposed: Proposed): Promise<SibboAction> {
  const since = now();
  const found = await findFor(member, proposed);
  return write(() => {
    const drawn = drawCard(member, proposed, { since, found });
    const same = sql`membershipId = ${member.membershipId} and turnId is null and kind = ${proposed.kind}
        and payload = ${drawn.payload} and status = 'proposed'`;
    const find = () => get<{ id: string }>(sql`select id from sibboActions where ${same}`);
    if (!find()) addAction(member, proposed.kind, drawn, { turnId: null, position: 0, batchId: null, since });
    return actionFor(member, find()?.id ?? '');
  });
}
