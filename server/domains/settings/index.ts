/** What the organization has set up for everyone in it. */
import { sql } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { route } from '#server/core/routes.ts';
import { vavadoSettingsRule } from '#shared/rules/vavado-settings.ts';
import { categoryRoutes, categoryTables } from './public/categories.ts';
import { sortingRuleRoutes, sortingRuleTables, sortTo } from './public/sorting-rules.ts';
import { changeSettings, settingsFor, shareWith } from './public/vavado-settings.ts';
import { savedReplyRoutes, savedReplyTables } from './saved-replies.ts';
import { starterSetRoute } from './starter-sets.ts';

/**
 * The tables, routes and hand-over steps of categories, rules and replies are defined in their own
 * modules and only joined here. A new list in this area has to be added to each part that concerns
 * it.
 */
export const domain: Domain = {
  name: 'settings',
  tables: {
    'changed settings': `
    create table vavadoSettings (
      organizationId text primary key references organizations on delete cascade,
      changed text not null             -- the settings that were changed, as JSON
    ) strict, without rowid;`,
    ...categoryTables,
    ...sortingRuleTables,
    ...savedReplyTables,
  },
  // Both steps get the same hand-over, with the leaver and the successor. They run inside its
  // write.
  atHandOver: (over) => {
    shareWith(over);
    sortTo(over);
  },
  exports: {
    // An export is a query, not its rows. `json_each` turns the one stored object into a row for
    // each key: `{"a":1,"b":2}` gives two. Settings that nobody changed are not in it.
    Settings: ({ organizationId }) =>
      sql`select key as setting, value from vavadoSettings, json_each(changed) where organizationId = ${organizationId}`,
    // In the order people chose, like the list on the page.
    Categories: ({ organizationId }) =>
      sql`select name, color from categories where organizationId = ${organizationId} order by position`,
    'Sorting rules': ({ organizationId }) =>
      sql`select name, enabled, conditions, actions from sortingRules
          where organizationId = ${organizationId} order by position`,
    // The team's. What people keep for themselves stays theirs.
    'Saved replies': ({ organizationId }) =>
      sql`select name, text from savedReplies
          where organizationId = ${organizationId} and membershipId is null order by name`,
  },
  routes: [
    route('GET', '/varno-settings', {}, ({ member }) => settingsFor(member)),
    route(
      'PATCH',
      '/varno-settings',
      { can: 'varno.manage', body: vavadoSettingsRule },
      ({ member, body }) => {
        // Saved first and then read anew, so the answer also holds the settings that the body did
        // not mention.
        changeSettings(member, body);
        return settingsFor(member);
      },
    ),
    ...categoryRoutes,
    ...sortingRuleRoutes,
    starterSetRoute,
    ...savedReplyRoutes,
  ],
};
