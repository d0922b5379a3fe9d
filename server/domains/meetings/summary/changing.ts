/** What the host changes in a summary, up to its approval. */
import { isDeepStrictEqual } from 'node:util';
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { get, run, sql, update, write } from '#server/core/database.ts';
import { notFound, Refusal } from '#server/core/refusal.ts';
import { namedMembers, needColleagues } from '#server/domains/people/public/members.ts';
import type { MeetingSummary, SummaryBody } from '#shared/records/meetings.ts';
import type { SpeakerNaming, SummaryApproval, SummaryEdit } from '#shared/rules/meetings.ts';
import { replaceWordEverywhere } from '#shared/texts/whole-words.ts';
import { withTexts } from '#shared/vocabulary/meeting-summaries.ts';
import { MEETING_LIMITS as limits } from '#shared/vocabulary/meetings.ts';
import { type MeetingRow, summaryOf, tellOfMeeting } from '../meetings.ts';
import { type Moments, movedMoments, movedPromises } from './moments.ts';
import { keepPromises } from './promises.ts';
import { draftTasks } from './tasks.ts';

/**
 * Callers in this file also use it after their writes, to return the summary as it is now stored
 * rather than the copy they started from.
 */
export function needSummary(meetingId: string): MeetingSummary {
  const summary = summaryOf(meetingId);
  if (!summary) throw notFound('This meeting has no summary yet.');
  return summary;
}

/**
 * Each change to the text goes through here, which is what keeps an approved summary fixed.
 * `approveSummary` uses `needSummary` instead, because a repeated approval has to succeed.
 */
function needDraft(meetingId: string): MeetingSummary {
  const summary = needSummary(meetingId);
  if (summary.status === 'approved') {
    throw new Refusal(409, 'approved', 'This summary is approved, and stays as it is.');
  }
  return summary;
}

/** Another window has changed it, or it was written anew since the person read it. */
function needRevision(summary: MeetingSummary, read: number | undefined): void {
  // Without a revision from the caller there is nothing to compare, and the change goes ahead.
  if (read === undefined || read === summary.revision) return;
  throw new Refusal(
    409,
    'changed',
    'This summary has changed since you opened it. Look through it once more, then try again.',
  );
}

/**
 * `clients` and `revision` are taken out of the edit, and the rest is the whole new body, not a
 * patch. If `clients` is left out, the stored ones stay.
 */
export const editSummary = (
  meeting: MeetingRow,
  { clients, revision, ...body }: SummaryEdit,
): MeetingSummary =>
  write(() => {
    const before = needDraft(meeting.id);
    // Whoever lost the answer gets it again.
    const isKept = isDeepStrictEqual([before.body, before.clients], [body, clients ?? before.clients]);
    // This stands before the revision check on purpose. An edit sent with revision 3 is stored as
    // 4; sent again with 3 it finds its own content and succeeds, where `needRevision` would
    // refuse it. An unchanged body that the host has not yet saved still goes on, so that it is
    // marked as edited.
    if (isKept && before.editedByHost) return before;
    needRevision(before, revision);
    keepBody(meeting, before, body, clients);
    return needSummary(meeting.id);
  });

/** Part of a write. */
function keepBody(
  meeting: MeetingRow,
  before: MeetingSummary,
  body: SummaryBody,
  clients = before.clients,
  promises = before.promises,
): void {
  // The old body is needed beside the new one: moments and promises are moved along by comparing
  // the two. `before` must therefore be the summary as read before this update.
  const which = sql`meetingId = ${meeting.id}`;
  const kept = get<{ moments: string }>(sql`select moments from meetingSummaries where ${which}`);
  const moments = movedMoments(JSON.parse(kept?.moments ?? '{}') as Moments, before.body, body);
  update(
    'meetingSummaries',
    {
      body: JSON.stringify(body),
      moments: JSON.stringify(moments),
      clients: JSON.stringify(clients),
      promises: JSON.stringify(movedPromises(promises, before.body, body)),
      editedByHost: true,
      revision: before.revision + 1,
    },
    which,
  );
  // Even while it was being written anew: from now on it is the host's.
  update('meetings', { summaryStatus: 'draft' }, sql`id = ${meeting.id}`);
  // The tasks are drafted after the new body is stored, and a sample summary leaves none.
  if (!before.engine.sample) draftTasks(meeting.id);
  tellOfMeeting(meeting);
}

/** Whoever lost the answer gets it again. */
export const approveSummary = (meeting: MeetingRow, { revision }: SummaryApproval): MeetingSummary =>
  write(() => {
    const summary = needSummary(meeting.id);
    // A second approval returns before the revision check and before the writes, so the time of
    // approval and the promises are not written twice.
    if (summary.status === 'approved') return summary;
    needRevision(summary, revision);
    if (summary.engine.sample) {
      throw new Refusal(409, 'sample', 'A sample summary is never approved or posted: it is not a real one.');
    }
    // The status is kept in two tables, on the summary and on the meeting. Both change in the same
    // write, so they cannot drift apart here.
    update('meetingSummaries', { status: 'approved', approvedAt: now() }, sql`meetingId = ${meeting.id}`);
    update('meetings', { summaryStatus: 'approved' }, sql`id = ${meeting.id}`);
    keepPromises(meeting);
    tellOfMeeting(meeting);
    return needSummary(meeting.id);
  });

/** The summary and the transcript have their name from now on. */
export const nameSpeaker = (
  { organizationId }: Member,
  meeting: MeetingRow,
  { label: typed, membershipId }: SpeakerNaming,
): MeetingSummary =>
  write(() => {
    // The name is put into the body and the owners of promises, and the person's id into the
    // transcript lines. All of it happens in one write, so a refusal on the way leaves no
    // half-named meeting.
    const before = needDraft(meeting.id);
    needColleagues(organizationId, [membershipId], 'membershipId');
    const [person] = namedMembers(organizationId, [membershipId]);
    // Only the first run of digits counts: 'speaker 2' and 'Speaker 2' both become 'Speaker 2'.
    // The query below compares in lower case for the same reason.
    const label = `Speaker ${/\d+/.exec(typed)?.[0]}`;
    const named = (text: string) => replaceWordEverywhere(text, label, person?.name ?? label);
    const isThem = sql`meetingId = ${meeting.id} and lower(label) = ${label.toLowerCase()}`;
    run(sql`update meetingLines set personId = ${membershipId} where ${isThem}`);
    // Owners are cut to their limit after the replacement, since the name may be longer than the
    // label. A null owner stays null.
    const promises = before.promises.map((promise) => ({
      ...promise,
      owner: promise.owner && named(promise.owner).slice(0, limits.owner).toWellFormed(),
    }));
    // `keepBody` raises the revision, so an editor that was open before the naming is told to look
    // again.
    keepBody(meeting, before, withinLimits(withTexts(before.body, named)), before.clients, promises);
    return needSummary(meeting.id);
  });

/** A long name may take more room than "Speaker 2". */
function withinLimits(body: SummaryBody): SummaryBody {
  // `slice` counts UTF-16 units and can split a character such as an emoji. `toWellFormed`
  // replaces the leftover half, so the stored text stays valid.
  const cut = (text: string, most: number) => text.slice(0, most).toWellFormed();
  return {
    overview: cut(body.overview, limits.overview),
    decisions: body.decisions.map((text) => cut(text, limits.item)),
    nextSteps: body.nextSteps.map(({ owner, text }) => ({
      owner: owner && cut(owner, limits.owner),
      text: cut(text, limits.item),
    })),
    openQuestions: body.openQuestions.map((text) => cut(text, limits.item)),
  };
}
