/** The organization's own questions for Vavado Trivia. Only those who are in charge see them: others would know the answers. */
import { randomUUID } from 'node:crypto';
import { now } from '#server/core/clock.ts';
import { all, anyOf, insert, run, sql, update, write } from '#server/core/database.ts';
import { ofOrganization, recordOf } from '#server/core/records.ts';
import { route } from '#server/core/routes.ts';
import type { TriviaQuestion } from '#shared/records/group-games.ts';
import { newTriviaQuestionRule, triviaQuestionChangeRule } from '#shared/rules/games.ts';

const question = recordOf(sql`triviaQuestions`, ofOrganization, 'This question is not here any more.');

/**
 * Answers are stored as JSON text and parsed here. The rowid settles the order of questions with
 * the same time of creation.
 */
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
    { can: 'varno.manage', body: newTriviaQuestionRule },
    ({ member, body }) =>
      write(() => {
        const { organizationId } = member;
        // `insteadOf` holds the keys of earlier attempts and is kept out of the columns. The key
        // of this attempt stays in them: if k1 was saved and k2 comes with `insteadOf` [k1], the
        // row of k1 is rewritten and now carries k2, so that a further attempt can find it.
        const { insteadOf = [], ...written } = body;
        const columns = { ...written, answers: JSON.stringify(body.answers) };
        // The answer to a first attempt was lost, and its writer may have changed the words since.
        const isThere = update(
          'triviaQuestions',
          columns,
          sql`organizationId = ${organizationId} and clientKey in ${anyOf([body.clientKey ?? '', ...insteadOf])}`,
        );
        // Without this return, a repeated attempt would add the same question a second time.
        if (isThere) return;
        insert('triviaQuestions', { ...columns, id: randomUUID(), organizationId, createdAt: now() });
      }),
  ),
  route(
    'PATCH',
    '/recess/trivia-questions/:question',
    { can: 'varno.manage', sees: { question }, body: triviaQuestionChangeRule },
    ({ question, body }) =>
      write(() => {
        const answers = body.answers && JSON.stringify(body.answers);
        // The text has to come after the spread, so that it replaces the list of answers from the
        // body. The condition names only the id: that the question belongs to the organization
        // rests on `sees` above.
        update('triviaQuestions', { ...body, answers }, sql`id = ${question.id}`);
      }),
  ),
  route(
    'DELETE',
    '/recess/trivia-questions/:question',
    { can: 'varno.manage', sees: { question } },
    ({ question }) =>
      write(() => {
        // Here too the row is found by id alone, from the question that `sees` has let through.
        run(sql`delete from triviaQuestions where id = ${question.id}`);
      }),
  ),
];
