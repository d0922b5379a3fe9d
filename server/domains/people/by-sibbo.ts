/*
 * Changes a nickname on Sibbo's proposal in steps that share one card. Proposing checks the text
 * and puts the new nickname on the card beside the present one. Carrying out and undoing look the
 * person up again and go on only while the nickname is still the one the card leads them to
 * expect, then write through setNickname. In all three, personOf settles who is meant and whether
 * the member may do this.
 */
import type { Member } from '#server/core/accounts.ts';
import { sibboAction, undoForADay } from '#server/core/assistant.ts';
import { get, sql } from '#server/core/database.ts';
import { forbidden, notFound, Refusal } from '#server/core/refusal.ts';
import type { ActionPayload } from '#shared/rules/sibbo-actions.ts';
import { checkNickname, nicknameProblemText } from '#shared/vocabulary/nicknames.ts';
import { setNickname } from './nicknames.ts';

/** What people call somebody, as Sibbo proposes it: one's own, or with the right to it a colleague's. */
export const givingNickname = sibboAction('team.nickname', {
  propose: (member, { who, nickname }) => {
    const { id, name, current } = personOf(member, who);
    const checked = checkNickname(nickname ?? '');
    if (!checked.ok) throw new Refusal(422, 'invalid', nicknameProblemText(checked.problem));
    const shown = id === member.membershipId ? { kind: 'me' as const } : { kind: 'teammate' as const, name };
    return { card: { who: shown, nickname: checked.nickname, current }, seen: null };
  },
  carryOut: (member, { payload: { who }, card }) => {
    const { id, current } = personOf(member, who);
    // If the card showed "Al" and the nickname is "Bo" by now, this keeps "Bo" from being
    // overwritten.
    if (current !== card.current) throw new Refusal(409, 'changed', 'They are called something else by now.');
    setNickname(member.organizationId, id, card.nickname);
    return { result: {}, undo: undoForADay(null) };
  },
  undo: (member, { payload: { who }, card }) => {
    const { id, current } = personOf(member, who);
    // The comparison is with what carryOut wrote; only then may the nickname from before, possibly
    // null, come back.
    if (current !== card.nickname) throw new Refusal(409, 'changed', 'Somebody has changed it since.');
    setNickname(member.organizationId, id, card.current);
    return {};
  },
});

function personOf(member: Member, who: ActionPayload<'team.nickname'>['who']) {
  const id = who.kind === 'me' ? member.membershipId : who.id;
  const isOther = id !== member.membershipId;
  // One's own nickname needs no permission. This comes before the query, so without the right
  // every other id gets the same answer, whether it exists or not.
  if (isOther && !member.permissions.includes('varno.manage')) throw forbidden();
  const person = get<{ id: string; name: string; current: string | null }>(
    sql`select members.id, displayName as name, nickname as current from members join users on users.id = userId
        where members.id = ${id} and organizationId = ${member.organizationId}`,
  );
  if (!person) throw notFound('This person is not on the team any more.');
  return person;
}
