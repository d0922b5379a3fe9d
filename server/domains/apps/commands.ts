/** Commands that apps answer: who gives them, and which there are. */
import type { Member } from '#server/core/accounts.ts';
import { put, withId } from '#server/core/attempts.ts';
import { all, get, run, sql, write } from '#server/core/database.ts';
import { needOutside } from '#server/core/outside.ts';
import { recordOf } from '#server/core/records.ts';
import { Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { isOwnCommand } from '#server/domains/chat/public/own-commands.ts';
import type { ChatCommand } from '#shared/records/chat.ts';
import { newCommandRule } from '#shared/rules/apps.ts';
import { appFor, tellOfApps } from './apps.ts';

/**
 * A command is looked for under the app in the path, so the id of another app's command is not
 * found there, even within the same organization.
 */
const commandOf = recordOf<{ name: string }>(
  sql`appCommands`,
  (_, { app }) => sql`appId = ${app}`,
  'This command is not here any more.',
);

/**
 * Covers the commands of every app in the organization. The query gives the app's name as a flat
 * column, which is folded into `app: { name }` as chat expects it.
 */
export const appCommands = ({ organizationId }: Member): ChatCommand[] =>
  all<Omit<ChatCommand, 'app'> & { app: string }>(
    sql`select appCommands.name, appCommands.description, usageHint, apps.name as app
        from appCommands join apps on apps.id = appId
        where appCommands.organizationId = ${organizationId} order by appCommands.name`,
  ).map(({ app, ...command }) => ({ ...command, app: { name: app } }));

export const commandRoutes = [
  route(
    'POST',
    '/apps/:app/commands',
    { can: 'varno.manage', sees: { app: appFor }, body: newCommandRule },
    ({ member, app, body }) =>
      write(() => {
        const { organizationId } = member;
        const { id, name, description, usageHint, url } = withId(member, body);
        // Checked before anything is stored, because `runCommand` later sends what people type to
        // this address.
        needOutside(url, 'url');
        // The row with this same id is left out, so that a request repeated under the same id is
        // not refused because of the command that it made itself the first time.
        const others = sql`organizationId = ${organizationId} and id <> ${id}`;
        // A name has to be unique in the whole organization, not just in one app: `runCommand`
        // finds a command by organization and name alone and takes one row. With /lead in one app,
        // a second app cannot have /lead, and names that chat has itself are taken too.
        const isTaken =
          isOwnCommand(name) || get(sql`select 1 from appCommands where ${others} and name = ${name}`);
        if (isTaken) throw new Refusal(409, 'name_taken', `There is a command /${name} already.`, ['name']);
        // This object is both stored and answered, so an empty hint is null in both.
        const command = { id, name, description, usageHint: usageHint || null, url };
        put('appCommands', command, { appId: app.id, organizationId });
        tellOfApps(member);
        return command;
      }),
  ),
  route(
    'DELETE',
    '/apps/:app/commands/:command',
    { can: 'varno.manage', sees: { app: appFor, command: commandOf } },
    ({ member, command }) =>
      write(() => {
        // `commandOf` has already tied this id to the app in the path, so the id is enough here.
        run(sql`delete from appCommands where id = ${command.id}`);
        tellOfApps(member);
      }),
  ),
];
