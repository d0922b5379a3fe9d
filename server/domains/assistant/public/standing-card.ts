/** Cards that stand somewhere else than in a chat with Sibbo, such as under a meeting's summary. */
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { get, sql } from '#server/core/database.ts';
import type { SibboAction } from '#shared/records/sibbo.ts';
import type { Proposed } from '#shared/rules/sibbo-actions.ts';
import { actionFor, addAction, drawCard } from '../actions.ts';

/** Part of a write: the person's card for this, which waits to be pressed. */
export function standingCard(member: Member, proposed: Proposed): SibboAction {
  const since = now();
  const drawn = drawCard(member, proposed, { since });
  const same = sql`membershipId = ${member.membershipId} and turnId is null and kind = ${proposed.kind}
      and payload = ${drawn.payload} and status = 'proposed'`;
  const find = () => get<{ id: string }>(sql`select id from sibboActions where ${same}`);
  if (!find()) addAction(member, proposed.kind, drawn, { turnId: null, position: 0, batchId: null, since });
  return actionFor(member, find()?.id ?? '');
}
