/** What apps answer to a command: posted in its conversation, or kept for the person alone. They have half an hour for it. */
import { randomUUID } from 'node:crypto';
import { fromNow, now } from '#server/core/clock.ts';
import { all, get, insert, run, sql, update, write } from '#server/core/database.ts';
import { hashOf } from '#server/core/keys.ts';
import { emit } from '#server/core/live-events.ts';
import { recordOf } from '#server/core/records.ts';
import { forbidden } from '#server/core/refusal.ts';
import { readJson } from '#server/core/requests/bodies.ts';
import { checked, openRoute, route } from '#server/core/routes.ts';
import { nextTurn } from '#server/core/turns.ts';
import { addMessage } from '#server/domains/chat/public/add-message.ts';
import type { LateCommandAnswer } from '#shared/records/apps.ts';
import { type AppAnswer, appAnswerRule } from '#shared/rules/apps.ts';
import { receiverFor } from './receiver.ts';
import { noSuchAddress } from './webhooks.ts';

/** How long the address for late answers works. */
export const LATE_MS = 30 * 60_000;
/**
 * Counted over the whole life of a command, not per minute.
 */
const MOST_LATE_ANSWERS = 5;
/**
 * 262,144 bytes, the bound handed to readJson for the body of a late answer.
 */
export const MOST_BYTES = 256 * 1024;

/** A command that somebody typed, as it is stored. */
export type Run = {
  /**
   * `lateAnswers` is a count here, while the table of that name holds the texts kept for people.
   */
  id: string;
  appId: string;
  organizationId: string;
  conversationId: string;
  parentId: string | null;
  membershipId: string;
  lateAnswers: number;
  answer: string | null;
};

/**
 * The condition on the membership makes somebody else's answer one that cannot be found.
 */
const ownAnswer = recordOf<object>(
  sql`lateAnswers`,
  ({ membershipId }) => sql`membershipId = ${membershipId}`,
);

export const answerRoutes = [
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
    // Looked up twice: first so that a wrong address is refused before its body is read, then
    // again inside the write, because the half hour may end or another answer may arrive while the
    // body comes in. The secret is compared by its hash. A command typed at 12:00 can be answered
    // until just before 12:30.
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
      // The count is read before it is raised: 0 to 4 let an answer through, 5 refuses the sixth.
      if (typed.lateAnswers >= MOST_LATE_ANSWERS) {
        throw forbidden(`A command can be answered ${MOST_LATE_ANSWERS} times.`);
      }
      update('commandRuns', { lateAnswers: typed.lateAnswers + 1 }, sql`id = ${id}`);
      answerLate(typed, answer);
    });
  }),
];

/** What does not say who reads it is for the person alone. */
export const isForAll = ({ visibility, response_type: type }: AppAnswer): boolean =>
  (visibility ?? (type === 'in_channel' ? 'channel' : 'me')) === 'channel';

/** Part of a write. Answers whether the app could post there. */
export function postAs({ appId, conversationId, parentId }: Run, text: string): boolean {
  // The app may have been removed or the conversation archived since the command was typed. The
  // caller gets false and not an error, so it can choose its own refusal.
  const app = get<{ id: string; name: string }>(sql`select id, name from apps where id = ${appId}`);
  const isOpen = get(sql`select 1 from conversations where id = ${conversationId} and not archived`);
  if (!app || !isOpen) return false;
  // `parentId` puts the answer into the thread where the command was typed.
  addMessage(conversationId, { text, parentId, extras: { app } });
  return true;
}

/** Part of a write. */
function answerLate(typed: Run, answer: AppAnswer): void {
  const { appId, organizationId, conversationId, parentId, membershipId } = typed;
  // `visibility` wins over `response_type`: 'me' with 'in_channel' stays private, while
  // 'in_channel' alone goes to the channel.
  if (isForAll(answer)) {
    if (!postAs(typed, answer.text)) throw forbidden('This channel is archived.');
    return;
  }
  const app = receiverFor(appId);
  // Without a receiver nothing is kept and no event goes out, yet the request ends without an
  // error.
  if (!app) return;
  // The app's name is stored as text, so the list above needs no join to show it; `at` gives that
  // list its order.
  insert('lateAnswers', {
    id: randomUUID(),
    organizationId,
    conversationId,
    parentId,
    membershipId,
    app: app.name,
    text: answer.text,
    at: now(),
  });
  emit({ membershipIds: [membershipId] }, { type: 'command_answers' });
}
