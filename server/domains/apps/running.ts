/** Somebody types "/lead bob" in chat, and the app is asked. What it answers is for everyone there, or for the person alone. */

import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { fromNow, now } from '#server/core/clock.ts';
import { get, insert, run, sql, update, write } from '#server/core/database.ts';
import { hashOf, newKey } from '#server/core/keys.ts';
import { note } from '#server/core/no-room.ts';
import { askOutside } from '#server/core/outside.ts';
import { forbidden, notFound, Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { settings } from '#server/core/settings.ts';
import { readableConversation, readableMessages } from '#server/domains/chat/public/access.ts';
import { conversationOf } from '#server/domains/chat/public/conversation.ts';
import { needToWriteIn } from '#server/domains/chat/public/post-text.ts';
import type { CommandAnswer } from '#shared/records/apps.ts';
import { appAnswerRule, type RunCommand, runCommandRule } from '#shared/rules/apps.ts';
import { applyRule } from '#shared/rules/form.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { isForAll, LATE_MS, MOST_BYTES, postAs, type Run } from './answers.ts';
import { receiverFor } from './receiver.ts';

/**
 * How long somebody who typed a command waits for the app.
 */
const PATIENCE_MS = 5000;
/**
 * How long late answers are kept, counted back from the moment of the next command.
 */
const KEPT_MS = 30 * DAY_MS;

export const runningRoutes = [
  route(
    'POST',
    '/chat/conversations/:conversation/commands',
    { can: 'chat.use', sees: { conversation: readableConversation }, body: runCommandRule },
    ({ member, conversation, body }) => runCommand(member, conversation.id, body),
  ),
];

/**
 * What the lookup by name gives: the address is the command's own, not the one where the app hears
 * events.
 */
type Command = { appId: string; app: string; url: string; organization: string };

/** Those whose apps are being asked, by their ids: a command that comes twice waits for the same answer. */
const underway = new Map<string, Promise<CommandAnswer>>();

/**
 * Refuses what cannot run, stores the run, then asks the app. The run has to be stored first: its
 * id and secret are part of the address for late answers, and `askApp` reads the row again once
 * the app has answered.
 */
async function runCommand(member: Member, conversationId: string, typed: RunCommand): Promise<CommandAnswer> {
  const { organizationId, membershipId } = member;
  const { name, parentId, clientKey } = typed;
  // Without a `clientKey` nothing can be recognized as a repeat, and the command runs anew.
  const earlier =
    clientKey &&
    get<Run>(
      sql`select * from commandRuns where membershipId = ${membershipId} and clientKey = ${clientKey}`,
    );
  if (earlier) {
    // The app has been asked, and may answer later what was lost when the server stopped.
    const told = earlier.answer && (JSON.parse(earlier.answer) as CommandAnswer);
    // A stored answer comes first, then the one that is still awaited in this process. With
    // neither, as after a restart, the person gets an empty answer and the app is not asked twice.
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
  // Checked before the app is asked, so that no app acts on a command whose answer would have no
  // thread to go to.
  if (parentId && !isThread(member, conversationId, parentId)) {
    throw notFound('This thread is not here any more.');
  }
  const id = randomUUID();
  // The plain secret goes to the app inside `responseUrl`; the table has just its hash.
  const secret = newKey();
  write(() => {
    // Clearing happens along with each new run, so no timer is needed here. Once a run is cleared,
    // its `clientKey` is forgotten and the same key would ask the app again.
    run(sql`delete from commandRuns where at < ${fromNow(-LATE_MS)}`);
    run(sql`delete from lateAnswers where at < ${fromNow(-KEPT_MS)}`);
    const place = { appId: command.appId, organizationId, conversationId, parentId, membershipId };
    insert('commandRuns', { id, ...place, clientKey, secretHash: hashOf(secret), at: now() });
  });
  const asked = askApp(member, conversationId, typed, command, { id, secret });
  // Nothing is awaited between the search for an earlier run and this line, so a second request
  // with the same key cannot slip in between: it finds both the row and this promise. An `await`
  // added above would break that.
  underway.set(id, asked);
  try {
    return await asked;
  } finally {
    // Also after a failure, or the map would keep growing and hand out old promises.
    underway.delete(id);
  }
}

/**
 * A thread is named by its first message, so a reply, which has a parent itself, does not count.
 */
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
  // Turned into text once, because the signature covers exactly these characters and the same
  // string has to be sent.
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
  // Signed under the id of the run. If the app has been removed in the meantime, there is no
  // secret to sign with and the headers stay empty.
  const headers = receiverFor(appId)?.sign(id, body) ?? {};
  // A connection that fails or takes too long becomes undefined here, and `failureOf` puts it into
  // words.
  const response = await askOutside(url, {
    method: 'POST',
    headers,
    body,
    patienceMs: PATIENCE_MS,
    mostBytes: MOST_BYTES,
  }).catch(() => undefined);
  // A body that is empty or not JSON also becomes undefined, which by itself is no failure: a bare
  // 200 just means there is nothing to tell yet.
  const said: unknown = await response?.json().catch(() => undefined);
  const answer = applyRule(appAnswerRule, said);
  // An answer that breaks the rule counts as a failure only if it has a text that somebody would
  // miss. With status 200, {} passes quietly even if the rule refuses it, while a refused answer
  // with a text is reported.
  const failure = failureOf(response, !answer.ok && hasText(said));
  if (failure) {
    // The same command goes to the app once more, which may have recovered. Until then it can still answer this one.
    await note(() => void update('commandRuns', { clientKey: null }, sql`id = ${id}`));
    throw new Refusal(502, 'app_failed', `${app} ${failure}`);
  }
  // What the person gets when the app had nothing to tell: no note and nothing posted.
  let told: CommandAnswer = { note: null, posted: false };
  await note(() => {
    // Read again, since the run may have been cleared while the app was thinking. Then nothing is
    // posted or stored.
    const typed = get<Run>(sql`select * from commandRuns where id = ${id}`);
    if (!typed || !answer.ok) return;
    // For everyone, the text becomes a message and the person gets no note; otherwise it comes
    // back as a note to them alone.
    told = isForAll(answer.value)
      ? { note: null, posted: postAs(typed, answer.value.text) }
      : { note: answer.value.text, posted: false };
    // Stored so that a repeat with the same `clientKey` gets this answer and does not post a
    // second time.
    update('commandRuns', { answer: JSON.stringify(told) }, sql`id = ${id}`);
  });
  return told;
}

/**
 * The words follow the app's name, as in "CRM did not answer in time." The status is looked at
 * before the content, so a 500 with an unreadable text is reported as an error with its number.
 */
function failureOf(response: Response | undefined, isUnreadable: boolean): string | undefined {
  if (!response) return 'did not answer in time. Try again later.';
  if (!response.ok) return `answered with an error (${response.status}). Try again later.`;
  return isUnreadable ? 'answered with something that cannot be shown here.' : undefined;
}

/** Some apps say "ok", or send an empty object, when they have nothing to tell yet. */
const hasText = (said: unknown): boolean =>
  typeof said === 'object' && said !== null && 'text' in said && Boolean(said.text);
