/** What a meeting leaves to do: tasks for the team, as drafts that only the host sees until they are posted. */

import { createHash } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { get, sql, update, write } from '#server/core/database.ts';
import { notFound } from '#server/core/refusal.ts';
import { membersCalled } from '#server/domains/people/public/members.ts';
import {
  addMeetingStep,
  countDrafts,
  draftMeetingTasks,
  dropDrafts,
  type MeetingTask,
  meetingTasksFor,
} from '#server/domains/work/public/meeting-tasks.ts';
import { partsOf } from '#shared/parts-of.ts';
import type { MeetingPromise, ReadyPack, SummaryBody } from '#shared/records/meetings.ts';
import { mergeNextSteps, type ToDo } from '#shared/vocabulary/meeting-summaries.ts';
import { taskLimits } from '#shared/vocabulary/tasks.ts';
import { type MeetingRow, rowOf, summaryOf } from '../meetings.ts';
import { boardOf } from './board.ts';
import { crmTasksFor, hasCrmTasks } from './crm-tasks.ts';

type Row = { body: string; promises: string; taken: string; tasksMade: number };
const rowWith = (meetingId: string) =>
  get<Row>(sql`select body, promises, taken, tasksMade from meetingSummaries where meetingId = ${meetingId}`);

const toDosOf = ({ body, promises }: Row): ToDo[] =>
  mergeNextSteps((JSON.parse(body) as SummaryBody).nextSteps, JSON.parse(promises) as MeetingPromise[]);

export const hasDraftTasks = (meetingId: string): boolean => countDrafts(meetingId).all > 0;

/**
 * Part of a write: the summary is new, or has changed. As long as the host has not touched the tasks, they follow it; after that,
 * what is new waits to be added to one of them.
 */
export function draftTasks(meetingId: string): void {
  const row = rowWith(meetingId);
  if (!row) return;
  const drafts = countDrafts(meetingId);
  if (drafts.posted > 0 || drafts.untouched !== row.tasksMade) return;
  const meeting = rowOf(meetingId);
  if (drafts.all === 0 && hasCrmTasks(meeting)) return;
  const toDos = toDosOf(row);
  const tasks = tasksFrom(toDos, meeting);
  dropDrafts(meetingId);
  draftMeetingTasks({ ...meeting, at: meeting.announcedAt }, tasks);
  update(
    'meetingSummaries',
    { tasksMade: tasks.length, taken: JSON.stringify(toDos.map(({ text }) => text)) },
    sql`meetingId = ${meetingId}`,
  );
}

/** One task for each thing to do, or of several that one person has to do, lists of steps. */
function tasksFrom(toDos: readonly ToDo[], { organizationId, hostId }: MeetingRow): MeetingTask[] {
  const people = membersCalled(
    organizationId,
    toDos.flatMap(({ owner }) => owner ?? []),
  );
  const personOf = ({ owner }: ToDo) =>
    owner?.toLowerCase() === 'you' ? hostId : people.get(owner?.toLowerCase() ?? '');
  const groups = Map.groupBy(toDos, personOf);
  return [...groups].flatMap(([assigneeId, theirs]) => {
    const steps = theirs.map(({ owner, text, due }) => ({
      // Whoever is not on the team is named in words.
      text: shortened(owner && !assigneeId ? `${owner}: ${text}` : text),
      ...(due && { dueOn: due }),
    }));
    const [only] = steps;
    if (steps.length === 1 && only && !only.dueOn) return [{ title: only.text, assigneeId }];
    return partsOf(steps, taskLimits.draftSteps).map((some, part) => ({
      title: `Follow-ups from the meeting${part > 0 ? ` (${part + 1})` : ''}`,
      assigneeId,
      steps: some,
    }));
  });
}

const shortened = (text: string): string =>
  text.length <= taskLimits.step
    ? text
    : `${text
        .slice(0, taskLimits.step - 1)
        .toWellFormed()
        .trimEnd()}…`;

/** By its words: the list may have changed since the page was drawn. */
const idOf = ({ text }: ToDo) => createHash('sha256').update(text).digest('hex').slice(0, 16);

function leftOf(row: Row): { id: string; text: string }[] {
  const taken = new Set(JSON.parse(row.taken) as string[]);
  return toDosOf(row)
    .filter(({ text }) => !taken.has(text))
    .map((toDo) => ({ id: idOf(toDo), text: toDo.text }));
}

/** A next step that became no task becomes a step of one. */
export function addLeft(member: Member, { id }: MeetingRow, leftId: string, taskId: string): void {
  write(() => {
    const row = rowWith(id);
    const left = row && leftOf(row).find((one) => one.id === leftId);
    if (!row || !left) throw notFound('This next step is not here any more.');
    addMeetingStep(member, { meetingId: id, taskId }, shortened(left.text));
    const taken = [...(JSON.parse(row.taken) as string[]), left.text];
    update('meetingSummaries', { taken: JSON.stringify(taken) }, sql`meetingId = ${id}`);
  });
}

export async function packFor(member: Member, { id, postedAt }: MeetingRow): Promise<ReadyPack> {
  const summary = summaryOf(id);
  const row = rowWith(id);
  if (!summary || !row) throw notFound('This meeting has no summary yet.');
  const { decisions, openQuestions } = summary.body;
  const { sample } = summary.engine;
  const tasks = sample ? [] : meetingTasksFor(member, id);
  const areInCrm = !sample && tasks.length === 0 && hasCrmTasks(member);
  const left = sample || areInCrm ? [] : leftOf(row);
  const isDraft = tasks.some(({ status }) => status === 'draft') || tasks.length === 0;
  return {
    summary: {
      decisions: decisions.length,
      actions: toDosOf(row).length,
      questions: openQuestions.length,
      sample,
    },
    board: await boardOf(member, { id }),
    tasks: areInCrm ? await crmTasksFor(member, id) : [],
    meetingTasks:
      tasks.length + left.length === 0
        ? null
        : {
            state: isDraft ? 'draft' : 'posted',
            postNow: postedAt !== null && hasDraftTasks(id),
            tasks,
            left,
          },
  };
}
