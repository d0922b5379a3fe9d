/*
 * Maps the web requests about a meeting's summary, transcript, speakers, board, tasks and promises
 * to the functions that do the work. A route states the right, the records and the body or query
 * it needs, and its handler passes them on with hardly any logic of its own. Handlers that change
 * something and then answer with the pack make the change first and read the meeting again
 * afterwards.
 */
import { z } from 'zod';
import { write } from '#server/core/database.ts';
import { route } from '#server/core/routes.ts';
import { id, trimmedText } from '#shared/rules/form.ts';
import {
  placeChangeRule,
  promiseChangeRule,
  promisesQuery,
  speakerNamingRule,
  summaryApprovalRule,
  summaryEditRule,
} from '#shared/rules/meetings.ts';
import { MEETING_LIMITS } from '#shared/vocabulary/meetings.ts';
import { ownMeeting } from '../meetings.ts';
import { shareBoard } from './board.ts';
import { approveSummary, editSummary, nameSpeaker } from './changing.ts';
import { searchClients } from './clients.ts';
import { postSummary, postTasks } from './posting.ts';
import { changePromise, ownPromise, promisesFor } from './promises.ts';
import { addLeft, packFor } from './tasks.ts';
import { transcriptFor } from './transcript.ts';

/**
 * Shared by the routes with `:meeting` in their path: the handler gets the row that `ownMeeting`
 * found, not the bare id.
 */
const sees = { meeting: ownMeeting };
const can = 'everyone';

/**
 * Posting, sharing and adding a left step ask for `chat.use`, unlike edits of the summary itself,
 * which take `can`.
 */
export const summaryRoutes = [
  route('GET', '/sibbo/promises', { query: promisesQuery }, ({ member, query }) => ({
    data: promisesFor(member, query),
  })),
  route(
    'PATCH',
    '/sibbo/promises/:promise',
    { can, sees: { promise: ownPromise }, body: promiseChangeRule },
    ({ member, promise, body }) => write(() => changePromise(member, promise, body)),
  ),
  route('GET', '/sibbo/meetings/:meeting/transcript', { sees }, ({ member, meeting }) =>
    transcriptFor(member, meeting),
  ),
  route(
    'PUT',
    '/sibbo/meetings/:meeting/summary',
    { can, sees, body: summaryEditRule },
    ({ meeting, body }) => editSummary(meeting, body),
  ),
  route(
    'POST',
    '/sibbo/meetings/:meeting/summary/approve',
    { can, sees, body: summaryApprovalRule },
    ({ meeting, body }) => approveSummary(meeting, body),
  ),
  route(
    'PUT',
    '/sibbo/meetings/:meeting/speakers',
    { can, sees, body: speakerNamingRule },
    ({ member, meeting, body }) => nameSpeaker(member, meeting, body),
  ),
  route(
    'POST',
    '/sibbo/meetings/:meeting/post',
    { can: 'chat.use', sees, body: placeChangeRule },
    ({ member, meeting, body }) => postSummary(member, meeting, body.place),
  ),
  route('POST', '/sibbo/meetings/:meeting/pack', { can, sees }, ({ member, meeting }) =>
    write(() => packFor(member, meeting)),
  ),
  route(
    'POST',
    '/sibbo/meetings/:meeting/board/share',
    { can: 'chat.use', sees, body: placeChangeRule },
    ({ member, meeting, body }) => {
      shareBoard(member, meeting, body.place);
      // `meeting` was read before the board was shared, so the row is fetched anew for the pack.
      return write(() => packFor(member, ownMeeting(meeting.id, member)));
    },
  ),
  route('POST', '/sibbo/meetings/:meeting/tasks/post', { can: 'chat.use', sees }, ({ member, meeting }) => {
    postTasks(member, meeting);
    // `packFor` works out `postNow` from the row's `postedAt`; the row from before the posting
    // could give an outdated answer.
    return write(() => packFor(member, ownMeeting(meeting.id, member)));
  }),
  route(
    'POST',
    '/sibbo/meetings/:meeting/tasks/left/:left',
    { can: 'chat.use', sees: { ...sees, left: String }, body: z.object({ taskId: id }) },
    ({ member, meeting, left, body }) => {
      // `left` is only a string from the path. `addLeft` looks it up among the steps still left
      // and refuses with not found if it is gone, so a repeated request adds nothing twice.
      addLeft(member, meeting, left, body.taskId);
      return write(() => packFor(member, ownMeeting(meeting.id, member)));
    },
  ),
  route(
    'GET',
    '/sibbo/meetings/clients',
    { query: z.object({ q: trimmedText(1, MEETING_LIMITS.clientName) }) },
    ({ member, query }) => searchClients(member, query.q),
  ),
];
