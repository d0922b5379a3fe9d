/**
 * Commands that apps answer: somebody types "/lead bob" in chat, and the app is asked. It answers at once or, at an address that
 * works for a while, later; everyone in the conversation reads that, or the person alone.
 */
import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { fromNow, now } from '#server/core/clock.ts';
import { all, get, insert, run, sql, update, write } from '#server/core/database.ts';
import { hashOf, newKey } from '#server/core/keys.ts';
import { emit } from '#server/core/live-events.ts';
import { note } from '#server/core/no-room.ts';
import { askOutside, needOutside } from '#server/core/outside.ts';
import { recordOf } from '#server/core/records.ts';
import { forbidden, notFound, Refusal } from '#server/core/refusal.ts';
import { readJson } from '#server/core/requests/bodies.ts';
import { checked, openRoute, route } from '#server/core/routes.ts';
import { settings } from '#server/core/settings.ts';
import { nextTurn } from '#server/core/turns.ts';
import { readableConversation, readableMessages } from '#server/domains/chat/public/access.ts';
import { addMessage } from '#server/domains/chat/public/add-message.ts';
import { conversationOf } from '#server/domains/chat/public/conversation.ts';
import { isOwnCommand } from '#server/domains/chat/public/own-commands.ts';
import { needToWriteIn } from '#server/domains/chat/public/post-text.ts';
import type { CommandAnswer, LateCommandAnswer } from '#shared/records/apps.ts';
import type { ChatCommand } from '#shared/records/chat.ts';
import {
  type AppAnswer,
  appAnswerRule,
  newCommandRule,
  type RunCommand,
  runCommandRule,
} from '#shared/rules/apps.ts';
import { applyRule } from '#shared/rules/form.ts';
import { appFor, tellOfApps } from './apps.ts';
import { receiverFor } from './receiver.ts';
import { noSuchAddress } from './webhooks.ts';

const PATIENCE_MS = 5000;
const LATE_MS = 30 * 60_000;
const MOST_LATE_ANSWERS = 5;
const MOST_BYTES = 256 * 1024;
const KEPT_MS = 30 * 24 * 60 * 60_000;

const commandOf = recordOf<{ name: string }>(
  sql`appCommands`,
  (_, { app }) => sql`appId = ${app}`,
  'This command is not here any more.',
);

const ownAnswer = recordOf<object>(
  sql`lateAnswers`,
  ({ membershipId }) => sql`membershipId = ${membershipId}`,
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
  route(
    'POST',
    '/chat/conversations/:conversation/commands',
    { can: 'chat.use', sees: { conversation: readableConversation }, body: runCommandRule },
    ({ member, conversation, body }) => runCommand(member, conversation.id, body),
  ),
  route('GET', '/chat/command-answers', {}, ({ member: { membershipId } }) => ({
    data: all<LateCommandAnswer>(
      sql`select id, conversationId, parentId, app, text from lateAnswers
          where membershipId = ${membershipId} order by at`,
    ),
  })),
  route(
    'DELETE',
    '/chat/command-answers/:answer',
    { can: 'everyone', sees: { answer: ownAnswer } },
    ({ member: { membershipId }, answer }) =>
      write(() => {
        run(sql`delete from lateAnswers where id = ${answer.id}`);
        emit({ membershipIds: [membershipId] }, { type: 'command_answers' });
      }),
  ),
  openRoute('POST', '/api/hooks/answers/:run/:secret', async (request, { run: id, secret }) => {
    await nextTurn();
    const find = () =>
      get<Run>(
        sql`select * from commandRuns
            where id = ${id} and secretHash = ${hashOf(secret)} and at > ${fromNow(-LATE_MS)}`,
      );
    if (!find()) throw noSuchAddress(request);
    const answer = checked(appAnswerRule, await readJson(request, MOST_BYTES));
    write(() => {
      const typed = find();
      if (!typed) throw noSuchAddress(request);
      if (typed.lateAnswers >= MOST_LATE_ANSWERS) {
        throw forbidden(`A command can be answered ${MOST_LATE_ANSWERS} times.`);
      }
      update('commandRuns', { lateAnswers: typed.lateAnswers + 1 }, sql`id = ${id}`);
      answerLate(typed, answer);
    });
  }),
];

type Run = {
  id: string;
  appId: string;
  organizationId: string;
  conversationId: string;
  parentId: string | null;
  membershipId: string;
  lateAnswers: number;
  answer: string | null;
};

type Command = { appId: string; app: string; url: string; organization: string };

/** Those whose apps are being asked, by their ids: a command that comes twice waits for the same answer. */
const underway = new Map<string, Promise<CommandAnswer>>();

async function runCommand(member: Member, conversationId: string, typed: RunCommand): Promise<CommandAnswer> {
  const { organizationId, membershipId } = member;
  const { name, parentId, clientKey } = typed;
  const earlier =
    clientKey &&
    get<Run>(
      sql`select * from commandRuns where membershipId = ${membershipId} and clientKey = ${clientKey}`,
    );
  if (earlier) {
    // The app has been asked, and may answer later what was lost when the server stopped.
    const told = earlier.answer && (JSON.parse(earlier.answer) as CommandAnswer);
    return told || (underway.get(earlier.id) ?? { note: null, posted: false });
  }

  const command = get<Command>(
    sql`select appId, apps.name as app, url, organizations.name as organization
        from appCommands join apps on apps.id = appId join organizations on organizations.id = apps.organizationId
        where appCommands.organizationId = ${organizationId} and appCommands.name = ${name}`,
  );
  if (!command) throw notFound(`There is no command /${name} any more.`);
  if (conversationOf(member, conversationId).kind === 'ticket') {
    throw forbidden(`/${name} can’t be used here.`);
  }
  needToWriteIn(member, conversationId);
  if (parentId && !isThread(member, conversationId, parentId)) {
    throw notFound('This thread is not here any more.');
  }
  const id = randomUUID();
  const secret = newKey();
  write(() => {
    run(sql`delete from commandRuns where at < ${fromNow(-LATE_MS)}`);
    run(sql`delete from lateAnswers where at < ${fromNow(-KEPT_MS)}`);
    const place = { appId: command.appId, organizationId, conversationId, parentId, membershipId };
    insert('commandRuns', { id, ...place, clientKey, secretHash: hashOf(secret), at: now() });
  });
  const asked = askApp(member, conversationId, typed, command, { id, secret });
  underway.set(id, asked);
  try {
    return await asked;
  } finally {
    underway.delete(id);
  }
}

const isThread = (member: Member, conversationId: string, messageId: string) =>
  get(
    sql`select 1 from messages where id = ${messageId} and conversationId = ${conversationId} and parentId is null
          and ${readableMessages(member)}`,
  );

async function askApp(
  member: Member,
  conversationId: string,
  { name, text, parentId }: RunCommand,
  { appId, app, url, organization }: Command,
  { id, secret }: { id: string; secret: string },
): Promise<CommandAnswer> {
  const { kind, title } = conversationOf(member, conversationId);
  const user = get<{ name: string; email: string }>(
    sql`select displayName as name, email from users where id = ${member.userId}`,
  );
  const body = JSON.stringify({
    type: 'command',
    command: name,
    text,
    user: { membershipId: member.membershipId, ...user },
    conversation: { id: conversationId, kind, title },
    threadId: parentId ?? null,
    organization: { id: member.organizationId, name: organization },
    responseUrl: `${settings.url}/api/hooks/answers/${id}/${secret}`,
  });
  const headers = receiverFor(appId)?.sign(id, body) ?? {};
  const response = await askOutside(url, {
    method: 'POST',
    headers,
    body,
    patienceMs: PATIENCE_MS,
    mostBytes: MOST_BYTES,
  }).catch(() => undefined);
  if (!response?.ok) {
    // Asked again, the app may have recovered.
    await note(() => void run(sql`delete from commandRuns where id = ${id}`));
    const why = response ? `answered with an error (${response.status})` : 'did not answer in time';
    throw new Refusal(502, 'app_failed', `${app} ${why}. Try again later.`);
  }
  const answer = applyRule(appAnswerRule, await response.json().catch(() => undefined));
  let told: CommandAnswer = { note: null, posted: false };
  await note(() => {
    const typed = get<Run>(sql`select * from commandRuns where id = ${id}`);
    if (!typed || !answer.ok) return;
    told = isForAll(answer.value)
      ? { note: null, posted: postAs(typed, answer.value.text) }
      : { note: answer.value.text, posted: false };
    update('commandRuns', { answer: JSON.stringify(told) }, sql`id = ${id}`);
  });
  return told;
}

/** What does not say who reads it is for the person alone. */
const isForAll = ({ visibility, response_type: type }: AppAnswer): boolean =>
  (visibility ?? (type === 'in_channel' ? 'channel' : 'me')) === 'channel';

/** Part of a write. */
function postAs({ appId, conversationId, parentId }: Run, text: string): boolean {
  const app = get<{ id: string; name: string }>(sql`select id, name from apps where id = ${appId}`);
  const isOpen = get(sql`select 1 from conversations where id = ${conversationId} and not archived`);
  if (!app || !isOpen) return false;
  addMessage(conversationId, { text, parentId, extras: { app } });
  return true;
}

/** Part of a write. */
function answerLate(typed: Run, answer: AppAnswer): void {
  const { appId, organizationId, conversationId, parentId, membershipId } = typed;
  if (isForAll(answer)) {
    if (!postAs(typed, answer.text)) throw forbidden('This channel is archived.');
    return;
  }
  insert('lateAnswers', {
    id: randomUUID(),
    organizationId,
    conversationId,
    parentId,
    membershipId,
    app: receiverFor(appId)?.name,
    text: answer.text,
    at: now(),
  });
  emit({ membershipIds: [membershipId] }, { type: 'command_answers' });
}
