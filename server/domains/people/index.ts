import { type Account, memberOf } from '#server/core/accounts.ts';
import { all, get, run, sql, write } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { notFound } from '#server/core/refusal.ts';
import { accountRoute, route } from '#server/core/routes.ts';
import { accountPage } from '#server/outside/halvo-account/index.ts';
import type { Me, MyLanguage, Organization } from '#shared/records/me.ts';
import type { Person } from '#shared/records/people.ts';
import { activeOrganizationRule, myLanguageBody, preferencesRule } from '#shared/rules/me.ts';
import { writeDemoPeople } from './demo.ts';

export const people: Domain = {
  name: 'people',
  demo: writeDemoPeople,
  routes: [
    accountRoute('GET', '/me', {}, ({ account }) => meOf(account)),
    accountRoute('GET', '/me/language', {}, ({ account }): MyLanguage => {
      return (
        get<MyLanguage>(sql`select language from users where id = ${account.userId}`) ?? { language: null }
      );
    }),
    accountRoute('PUT', '/me/language', { body: myLanguageBody }, ({ account, body }) => {
      const { language, followsDevice } = body;
      const change = followsDevice ? sql`deviceLanguage = ${language}` : sql`language = ${language}`;
      write(() => run(sql`update users set ${change} where id = ${account.userId}`));
    }),
    accountRoute('PUT', '/me/preferences', { body: preferencesRule }, ({ account, body }) => {
      const appearance = JSON.stringify(body.appearance);
      write(() => run(sql`update users set appearance = ${appearance} where id = ${account.userId}`));
    }),
    accountRoute('POST', '/me/active-organization', { body: activeOrganizationRule }, ({ account, body }) => {
      const { organizationId } = body;
      if (!memberOf({ ...account, organizationId })) throw notFound('You are not in that organization.');
      write(() =>
        run(sql`update sessions set organizationId = ${organizationId} where id = ${account.sessionId}`),
      );
    }),
    route('GET', '/people', {}, ({ member }) => ({ data: peopleOf(member.organizationId) })),
  ],
};

function meOf(account: Account): Me {
  const { userId, sessionId, organizationId } = account;
  const user = get<{ displayName: string; email: string; appearance: string | null }>(
    sql`select displayName, email, appearance from users where id = ${userId}`,
  );
  const session = get<{ recentAuthUntil: string | null }>(
    sql`select recentAuthUntil from sessions where id = ${sessionId}`,
  );
  if (!user || !session) throw notFound();
  const organizations = all<Organization>(
    sql`select organizations.id, name, role from memberships join organizations on organizations.id = organizationId
        where userId = ${userId} order by memberships.createdAt, memberships.rowid`,
  );
  const member = memberOf(account);
  return {
    user: { id: userId, displayName: user.displayName, email: user.email },
    membership: member && {
      id: member.membershipId,
      role: member.role,
      permissions: [...member.permissions],
    },
    organization: organizations.find(({ id }) => id === organizationId) ?? null,
    organizations,
    authenticatorRequired: false,
    preferences: { appearance: user.appearance === null ? null : JSON.parse(user.appearance) },
    session: { id: sessionId, recentAuthUntil: session.recentAuthUntil },
    accountUrl: accountPage,
    varnoGuest: member?.guest ?? false,
  };
}

function peopleOf(organizationId: string): Person[] {
  const rows = all<{ membershipId: string; name: string; guest: number }>(
    sql`select memberships.id as membershipId, displayName as name, guest
        from memberships join users on users.id = userId
        where organizationId = ${organizationId} order by displayName collate nocase`,
  );
  return rows.map((row) => ({ ...row, guest: row.guest === 1 }));
}
