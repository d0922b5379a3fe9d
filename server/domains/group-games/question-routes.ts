/** The vavado's own questions for Vavado Trivia. Only those who are in charge see them: others would know the answers. */
import { randomUUID } from 'node:crypto';
import { now } from '#server/core/clock.ts';
import { all, insert, run, sql, update, write } from '#server/core/database.ts';
import { ofOrganization, recordOf } from '#server/core/records.ts';
import { route } from '#server/core/routes.ts';
import type { TriviaQuestion } from '#shared/records/group-games.ts';
import { triviaQuestionChangeRule, triviaQuestionRule } from '#shared/rules/games.ts';

const question = recordOf(sql`triviaQuestions`, ofOrganization, 'This question is not here any more.');

const questionsOf = (organizationId: string): TriviaQuestion[] =>
  all<Omit<TriviaQuestion, 'answers'> & { answers: string }>(
    sql`select id, question, answers, correct from triviaQuestions
        where organizationId = ${organizationId} order by createdAt, rowid`,
  ).map((row) => ({ ...row, answers: JSON.parse(row.answers) as string[] }));

export const questionRoutes = [
  route('GET', '/recess/trivia-questions', { can: 'varno.manage' }, ({ member }) => ({
    data: questionsOf(member.organizationId),
  })),
  route(
    'POST',
    '/recess/trivia-questions',
    { can: 'varno.manage', body: triviaQuestionRule },
    ({ member, body }) =>
      write(() => {
        const answers = JSON.stringify(body.answers);
        const { organizationId } = member;
        insert('triviaQuestions', { ...body, id: randomUUID(), organizationId, answers, createdAt: now() });
      }),
  ),
  route(
    'PATCH',
    '/recess/trivia-questions/:question',
    { can: 'varno.manage', sees: { question }, body: triviaQuestionChangeRule },
    ({ question, body }) =>
      write(() => {
        const answers = body.answers && JSON.stringify(body.answers);
        update('triviaQuestions', { ...body, answers }, sql`id = ${question.id}`);
      }),
  ),
  route(
    'DELETE',
    '/recess/trivia-questions/:question',
    { can: 'varno.manage', sees: { question } },
    ({ question }) =>
      write(() => {
        run(sql`delete from triviaQuestions where id = ${question.id}`);
      }),
  ),
];
