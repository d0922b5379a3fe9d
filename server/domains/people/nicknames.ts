/** What people call each other. */
import { all, get, sql, update, write } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { ofOrganization, recordOf } from '#server/core/records.ts';
import { Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import type { MyNickname, TeamNickname } from '#shared/records/people.ts';
import { nicknameRequestRule } from '#shared/rules/nicknames.ts';
import { checkNickname, nicknameProblemText } from '#shared/vocabulary/nicknames.ts';

/**
 * Lets the last route below take a colleague from its path; the handler then gets the row and uses
 * its id.
 */
const colleague = recordOf(sql`members`, ofOrganization, 'This person is not on the team any more.');

/**
 * Everyone may change their own nickname, but a colleague's takes varno.manage, the same right
 * that personOf asks for when Sibbo does it.
 */
export const nicknameRoutes = [
  route('GET', '/me/nickname', {}, ({ member }): MyNickname => {
    const row = get<MyNickname>(sql`select nickname from memberships where id = ${member.membershipId}`);
    return row ?? { nickname: null };
  }),
  route('PUT', '/me/nickname', { can: 'everyone', body: nicknameRequestRule }, ({ member, body }) =>
    setNickname(member.organizationId, member.membershipId, body.nickname),
  ),
  route('GET', '/team/nicknames', {}, ({ member }) => ({
    data: all<TeamNickname>(
      sql`select id as membershipId, nickname from memberships
          where organizationId = ${member.organizationId} and nickname is not null`,
    ),
  })),
  route(
    'PUT',
    '/team/:colleague/nickname',
    { can: 'varno.manage', sees: { colleague }, body: nicknameRequestRule },
    ({ member, colleague, body }) => setNickname(member.organizationId, colleague.id, body.nickname),
  ),
];

/**
 * The one place where these routes and Sibbo's action write a nickname. It checks the text itself,
 * so no caller has to have done so; null is checked as empty text.
 */
export function setNickname(organizationId: string, membershipId: string, typed: string | null): MyNickname {
  const checked = checkNickname(typed ?? '');
  if (!checked.ok) throw new Refusal(422, 'invalid', nicknameProblemText(checked.problem), ['nickname']);
  const { nickname } = checked;
  write(() => {
    update('memberships', { nickname }, sql`id = ${membershipId}`);
    emit({ organizationId }, { type: 'people' });
  });
  // Answers with the nickname as checked and stored, which need not be letter for letter what was
  // typed.
  return { nickname };
}
