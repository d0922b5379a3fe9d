/*
 * Shows how a meeting turned out and keeps asking the server until there is nothing more to wait
 * for. While the record is unsettled and nothing has gone wrong, MeetingSavedStep stands in for
 * the result. After that come the notices that apply, the notes if the summary is lacking, and
 * then the summary or a Close button. Changes made below, by a retry or in the summary view, come
 * back through one callback into the same query, so the whole result follows them.
 */
import { useMutation, useQuery } from '@tanstack/react-query';
import { useId } from 'react';
import type { MeetingLive } from '#shared/records/meetings.ts';
import type { ProcessingReason } from '#shared/vocabulary/meetings.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { shortDateTime } from '#web/foundation/format.ts';
import { showAnswer } from '#web/foundation/query-cache.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { meetingLiveQuery, meetingsApi } from '../queries.ts';
import { recorderController } from '../recorder/controller.ts';
import { CountedTitle, FoldList } from '../summary/lists.tsx';
import { useMoments } from '../summary/moments.tsx';
import { MeetingSummaryView } from '../summary/summary-view.tsx';
import { durationClock, recordedSeconds, startOfMeeting } from '../times.ts';
import style from './result.module.css';
import { MeetingSavedStep } from './saved-step.tsx';

const LOOKS_EACH_MS = 4000;
const NOTES_SHOWN = 10;

/**
 * Both parts are needed: a meeting that is still going on may have no summary status either, and
 * that says nothing about its sound.
 */
const endedWithoutSound = ({ meeting: { state, summaryStatus } }: MeetingLive): boolean =>
  state === 'ended' && summaryStatus === 'none';

/**
 * Decides both when the asking stops and when the result replaces the saved step. A failed summary
 * and a deleted transcript count as settled, since waiting would not bring a summary.
 */
const isSettled = (record: MeetingLive): boolean =>
  record.summary !== null ||
  record.meeting.summaryStatus === 'failed' ||
  record.meeting.transcriptDeletedAt !== null ||
  endedWithoutSound(record);

/** What became of a meeting: its summary, or why there is none. */
export function MeetingResult({ meetingId }: { meetingId: string }) {
  const query = meetingLiveQuery(meetingId);
  const { data: record, error } = useQuery({
    ...query,
    // Worked out again from the latest data. Before the first answer it keeps asking, and a record
    // that becomes unsettled again, for instance after a retry, is asked for again.
    refetchInterval: ({ state: { data } }) => (data && isSettled(data) ? false : LOOKS_EACH_MS),
  });
  const notesId = useId();
  // Must stand above the early returns, as hooks have to run in the same order on every render.
  // The flag is true only for a settled record without a summary, the case in which `whole` can be
  // of use below.
  const { whole } = useMoments(meetingId, record !== undefined && isSettled(record) && !record.summary);
  // An error takes over the view only while there is no record. If a later request fails, the last
  // record stays on the screen.
  if (!record) return error ? <ErrorNotice error={error} /> : <Loading />;

  const { meeting, summary, notes } = record;
  const { processing, transcriptDeletedAt, endedBy, summaryStatus } = meeting;
  // One waiting and no failed job give 1, which is enough to leave the saved step. The notice
  // about it then shows although the summary is still to come, and the asking goes on.
  const hasTrouble = processing.waiting.length + processing.failed.length > 0;
  if (!isSettled(record) && !hasTrouble && !transcriptDeletedAt) {
    return <MeetingSavedStep meeting={meeting} sending={false} />;
  }
  const take = (changed: MeetingLive) => void showAnswer(query, changed);
  const points = notes?.points ?? [];
  // Notes fill in for a missing or failed summary. They also stay beside a summary while some work
  // still waits, because that summary may not cover everything yet.
  const isLacking = !summary || summaryStatus === 'failed' || processing.waiting.length > 0;
  return (
    <div className={style.result}>
      {!summary && (
        <p>
          <b>{shortDateTime(startOfMeeting(meeting))}</b>{' '}
          {translate('{time} recorded', { time: durationClock(recordedSeconds(meeting)) })}
        </p>
      )}
      {endedBy === 'silence' && meeting.source === 'in_person' && (
        <Notice kind="info">
          {translate(
            'Sibbo ended this meeting on its own after 15 minutes without sound. The quiet time is not counted.',
          )}
        </Notice>
      )}
      {endedBy === 'max_length' && (
        <Notice kind="info">{translate('Sibbo ended this meeting at its 4-hour limit.')}</Notice>
      )}
      {transcriptDeletedAt && (
        <Notice kind="info">
          {translate(
            'The notes and summary of this meeting were deleted, as your vavado keeps meetings for a set time.',
          )}
        </Notice>
      )}
      <ProcessingNotice record={record} onChanged={take} />
      {endedWithoutSound(record) && !transcriptDeletedAt && (
        <Notice kind="info">
          {translate('Sibbo didn’t receive any sound from this meeting, so there’s no summary.')}
        </Notice>
      )}
      {summaryStatus === 'failed' && (
        <Notice kind="error">
          {points.length > 0
            ? translate('Sibbo could not write this summary. The notes are below; Halvo has been told.')
            : translate('Sibbo could not write this summary, and there are no notes. Halvo has been told.')}
        </Notice>
      )}
      {isLacking && points.length > 0 && (
        <section>
          <CountedTitle id={notesId} n={points.length}>
            {translate('Notes')}
          </CountedTitle>
          <FoldList labelledBy={notesId} keep={NOTES_SHOWN}>
            {points.map((point, place) => (
              // oxlint-disable-next-line react/no-array-index-key -- notes are never put in another order
              <li key={place}>
                <span dir="auto">{point}</span>
              </li>
            ))}
          </FoldList>
        </section>
      )}
      {!summary && whole}
      {summary ? (
        <MeetingSummaryView record={record} onChanged={take} />
      ) : (
        <Button block variant="secondary" onClick={recorderController.close}>
          {translate('Close')}
        </Button>
      )}
    </div>
  );
}

/**
 * The Record type asks for a text for each reason, so a new ProcessingReason fails the type check
 * until it has one. The entries are keys that are translated when drawn.
 */
const processingFailureTexts: Record<ProcessingReason, Word> = {
  halvo_qimo_spending_limit: wordKey(
    'Your vavado’s Halvo Qimo spending limit stayed reached for 7 days. An Owner can raise it, then try again.',
  ),
  meeting_too_long: wordKey('This meeting was too long for one summary.'),
  audio_unreadable: wordKey(
    'A piece of the recording could not be read, so a part of the meeting may be missing.',
  ),
};

type ProcessingNoticeProps = { record: MeetingLive; onChanged: (record: MeetingLive) => void };

/**
 * Waiting and failed work are told apart, and both can show at once. Only failed work gets a
 * button, as the waiting kind is tried again without the person.
 */
function ProcessingNotice({ record, onChanged }: ProcessingNoticeProps) {
  const { waiting, failed } = record.meeting.processing;
  const retrying = useMutation({
    mutationFn: () => meetingsApi.retry(record.meeting.id),
    // The answer is laid over the record, so fields that it leaves out, such as notes, keep what
    // they had.
    onSuccess: (changed) => onChanged({ ...record, ...changed }),
  });
  // Each reason is told once, and failures without a reason drop out: two `audio_unreadable` and
  // one without a reason give a single sentence. The general text appears only if no failure names
  // a reason.
  const reasons = [...new Set(failed.flatMap(({ reason }) => reason ?? []))];
  return (
    <>
      {waiting.length > 0 && (
        <Notice kind="warn">
          {translate(
            'Summary waiting: Halvo Qimo spending limit reached. Sibbo tries again every few hours, for up to 7 days; an Owner can raise the limit in Settings, Halvo Qimo.',
          )}
        </Notice>
      )}
      {failed.length > 0 && (
        <>
          <Notice kind="error">
            {reasons.length > 0
              ? reasons.map((reason) => translate(processingFailureTexts[reason])).join(' ')
              : translate('Some of Sibbo’s work on this meeting stopped after several tries.')}
          </Notice>
          <ErrorNotice error={retrying.error} />
          <Button variant="secondary" busy={retrying.isPending} onClick={() => retrying.mutate()}>
            {translate('Try again')}
          </Button>
        </>
      )}
    </>
  );
}
