/**
 * The signed-in person with their choices, and the people around them.
 *
 * me.ts                  the person, as every page reads them; pictures.ts, nicknames.ts
 * places.ts              in which of their organizations a link leads somewhere
 * new-organization.ts    an organization that somebody founds
 * public/                who is on the team (members.ts), how people come (join-organization.ts) and go (end-membership.ts), and
 *                        what they leave behind (left-work.ts)
 */
import { type Member, memberOf, moveSession } from '#server/core/accounts.ts';
import { all, get, run, sql, write } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { closeStreamsOf } from '#server/core/event-streams.ts';
import { notFound } from '#server/core/refusal.ts';
import { accountRoute, bearerToken, route } from '#server/core/routes.ts';
import type { MyLanguage } from '#shared/records/me.ts';
import type { Person } from '#shared/records/people.ts';
import { activeOrganizationRule, myLanguageBody, placeQuery, preferencesRule } from '#shared/rules/me.ts';
import { emailTextSizeRule } from '#shared/rules/signatures.ts';
import { DEFAULT_EMAIL_TEXT_SIZE, type EmailTextSize } from '#shared/vocabulary/signatures.ts';
import { givingNickname } from './by-sibbo.ts';
import { writeDemoPeople } from './demo.ts';
import { meOf } from './me.ts';
import { newOrganizationRoutes, organizationTables } from './new-organization.ts';
import { nicknameRoutes } from './nicknames.ts';
import { isKnownTo, pictureRoutes, pictureTables } from './pictures.ts';
import { organizationBehind } from './places.ts';
import { leftWorkTables } from './public/left-work.ts';
import { membersWho } from './public/members.ts';

/**
 * The tables are spread into one object, so each key must be unique across the modules: a later
 * one would silently replace an earlier one of the same name.
 */
export const domain: Domain = {
  name: 'people',
  tables: {
    'text size of e-mails': 'alter table users add column emailTextSize text;',
    ...pictureTables,
    ...organizationTables,
    ...leftWorkTables,
  },
  demo: writeDemoPeople,
  sibboActions: { 'team.nickname': givingNickname },
  exports: {
    // The left join keeps an organization that has no row of details, as those of the demo data;
    // its address, phone, email and website are then null.
    Organization: ({ organizationId }) =>
      sql`select name, timezone, address, phone, email, website, createdAt
          from organizations left join organizationDetails using (id) where id = ${organizationId}`,
    // Reads memberships without a condition on leftAt, so people who have left are exported too,
    // and the column tells when they went.
    Team: ({ organizationId }) =>
      sql`select memberships.id, displayName as name, email, role, guest, nickname, memberships.createdAt as joinedAt, leftAt
          from memberships join users on users.id = userId
          where organizationId = ${organizationId} order by memberships.createdAt`,
  },
  notExported: ['profilePictures', 'leftWork'],
  routes: [
    accountRoute('GET', '/me', { key: 'read', side: 'share' }, ({ account, request }) =>
      meOf(account, request.url),
    ),
    accountRoute('GET', '/me/place', { query: placeQuery }, ({ account, query }) => ({
      organizationId: organizationBehind(query.path, account),
    })),
    accountRoute('GET', '/me/language', {}, ({ account }): MyLanguage => {
      // Only the chosen language is read, never deviceLanguage. Somebody who just follows their
      // device therefore gets null, the same as when no row is found.
      return (
        get<MyLanguage>(sql`select language from users where id = ${account.userId}`) ?? { language: null }
      );
    }),
    accountRoute('PUT', '/me/language', { body: myLanguageBody }, ({ account, body }) => {
      const { language, followsDevice } = body;
      // Two columns keep the device's language apart from the person's choice. After a choice of
      // "fr", a device that reports "de" changes deviceLanguage only, and the answer above stays
      // "fr".
      const change = followsDevice ? sql`deviceLanguage = ${language}` : sql`language = ${language}`;
      write(() => run(sql`update users set ${change} where id = ${account.userId}`));
    }),
    accountRoute('PUT', '/me/preferences', { body: preferencesRule }, ({ account, body }) => {
      // Kept as JSON text in one column; meOf parses it again, so whatever is written here must
      // remain valid JSON.
      const appearance = JSON.stringify(body.appearance);
      write(() => run(sql`update users set appearance = ${appearance} where id = ${account.userId}`));
    }),
    accountRoute('GET', '/me/text-size', {}, ({ account }) => {
      const row = get<{ size: EmailTextSize | null }>(
        sql`select emailTextSize as size from users where id = ${account.userId}`,
      );
      // The size is null until somebody chooses one, so the default is applied on reading and is
      // not stored. Changing the default changes it for everybody who has not chosen.
      return { size: row?.size ?? DEFAULT_EMAIL_TEXT_SIZE };
    }),
    accountRoute('PUT', '/me/text-size', { body: emailTextSizeRule }, ({ account, body }) => {
      write(() => run(sql`update users set emailTextSize = ${body.size} where id = ${account.userId}`));
    }),
    accountRoute(
      'POST',
      '/me/active-organization',
      { body: activeOrganizationRule },
      ({ account, body, request }) => {
        const { organizationId } = body;
        // Asks for the membership as if the account already worked in the wanted organization.
        // This has to come before the session is moved, or a session could point to an
        // organization its owner is not in.
        if (!memberOf({ ...account, organizationId })) throw notFound('You are not in that organization.');
        // Apps keep the token of the organization they work in, and register there for notifications.
        const access_token = write(() => moveSession(account, organizationId, bearerToken(request)));
        // They were opened for the other organization. Pages that are still there connect again by themselves.
        closeStreamsOf(account.sessionId);
        // The answer has an access_token only if moving the session gave one; otherwise the empty
        // result is passed on as it is.
        return access_token && { access_token };
      },
    ),

    route('GET', '/people', { guests: true, key: 'read', side: 'share' }, ({ member }) => ({
      data: peopleKnownTo(member),
    })),
    ...pictureRoutes,
    ...nicknameRoutes,
    ...newOrganizationRoutes,
  ],
};

/** Everyone in the organization; for a guest, those they share a conversation with. */
function peopleKnownTo(member: Member): Person[] {
  // One query serves everybody: isKnownTo adds the condition that narrows it for a guest. "collate
  // nocase" sorts names without regard to case; otherwise "Zoe" would come before "ann".
  const rows = all<{ membershipId: string; name: string; guest: number; works: number }>(
    sql`select members.id as membershipId, displayName as name, guest, ${membersWho('ticket.work')} as works
        from members join users on users.id = userId
        where organizationId = ${member.organizationId} and ${isKnownTo(member, sql`members.id`)}
        order by displayName collate nocase`,
  );
  // SQLite has no booleans, so guest and works arrive as 0 or 1. They are taken out of the row and
  // put back as true or false; membershipId and name pass through unchanged.
  return rows.map(({ guest, works, ...person }) => ({
    ...person,
    guest: guest === 1,
    worksWithTickets: works === 1,
  }));
}
