/** Commands that apps answer: who gives them, and which there are. */
import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { all, get, insert, run, sql, write } from '#server/core/database.ts';
import { needOutside } from '#server/core/outside.ts';
import { recordOf } from '#server/core/records.ts';
import { Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { isOwnCommand } from '#server/domains/chat/public/own-commands.ts';
import type { ChatCommand } from '#shared/records/chat.ts';
import { newCommandRule } from '#shared/rules/apps.ts';
import { appFor, tellOfApps } from './apps.ts';

const commandOf = recordOf<{ name: string }>(
  sql`appCommands`,
  (_, { app }) => sql`appId = ${app}`,
  'This command is not here any more.',
);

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
        const { name, description, usageHint, url } = body;
        needOutside(url, 'url');
        const isTaken =
          isOwnCommand(name) ||
          get(sql`select 1 from appCommands where organizationId = ${organizationId} and name = ${name}`);
        if (isTaken) throw new Refusal(409, 'name_taken', `There is a command /${name} already.`, ['name']);
        const id = randomUUID();
        const columns = { name, description, usageHint: usageHint || null, url };
        insert('appCommands', { id, appId: app.id, organizationId, ...columns });
        tellOfApps(member);
        return { id, ...columns };
      }),
  ),
  route(
    'DELETE',
    '/apps/:app/commands/:command',
    { can: 'varno.manage', sees: { app: appFor, command: commandOf } },
    ({ member, command }) =>
      write(() => {
        run(sql`delete from appCommands where id = ${command.id}`);
        tellOfApps(member);
      }),
  ),
];
