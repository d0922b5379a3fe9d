/**
 * The host checks what Sibbo wrote, corrects and approves it, and posts it.
 *
 * meta · speakers · clients · to-do-list · number-checks · pack · closing-block   the parts of the screen, from its top to its end
 * editing, edit-form   the summary as a form
 * corrections          what a press or two puts right
 * moments              what leads from each point into the transcript
 */
import type { MeetingLive, MeetingSummary } from '#shared/records/meetings.ts';
import { mergeNextSteps } from '#shared/vocabulary/meeting-summaries.ts';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { MentionedClients } from './clients.tsx';
import { ClosingBlock } from './closing-block.tsx';
import { type Note, useCorrections } from './corrections.ts';
import { EditForm } from './edit-form.tsx';
import { useEditing } from './editing.ts';
import { LeftDraft } from './left-draft.tsx';
import { FoldedOverview, SummaryList } from './lists.tsx';
import { MeetingMeta } from './meta.tsx';
import { useMoments } from './moments.tsx';
import { changeMentionedClient, replaceClient } from './name-fixes.ts';
import { NumberChecks } from './number-checks.tsx';
import { MeetingPack } from './pack.tsx';
import { SpeakerQuestions } from './speakers.tsx';
import style from './summary.module.css';
import { unnamedSpeakers } from './summary-texts.ts';
import { ToDoList } from './to-do-list.tsx';

type SummaryViewProps = {
  record: MeetingLive;
  /** Everything that changed, as a whole. */
  onChanged: (record: MeetingLive) => void;
};

/**
 * Shows nothing while there is no summary. The record is put together again with the checked
 * summary, so that the types below know it is there and need no further checks.
 */
export const MeetingSummaryView = ({ record, onChanged }: SummaryViewProps) =>
  record.summary && <Summary record={{ ...record, summary: record.summary }} onChanged={onChanged} />;

type SummaryProps = SummaryViewProps & { record: { summary: MeetingSummary } };

/**
 * Holds the screen together and switches between reading and the form. While there is a draft, the
 * findings, the pack and the closing block are not rendered, so no correction can be started from
 * them in the middle of editing. The other way round, Edit is disabled while a correction is under
 * way. Neither changes the record itself: each result goes up through `onChanged` and comes back
 * as a new `record`.
 */
function Summary({ record, onChanged }: SummaryProps) {
  const { meeting, summary } = record;
  const isApproved = summary.status === 'approved';
  // The status stands in two places, in the summary and in the meeting. Both are set here in one
  // go, so a summary that turns `approved` cannot leave the meeting saying `draft`. All else is
  // carried over, since the parent expects the whole record.
  const take = (changed: MeetingSummary) =>
    onChanged({ ...record, summary: changed, meeting: { ...meeting, summaryStatus: changed.status } });
  // Editing and corrections share `take`, so a saved form and a quick fix reach the parent in the
  // same way.
  const editing = useEditing(meeting.id, summary, take);
  const corrections = useCorrections(meeting.id, summary, take);
  // `draft` decides whether the form shows. `leftDraft` is shown apart from it, above whatever
  // else is on the screen, until it is discarded.
  const { draft, leftDraft } = editing;
  // The form has no links into the transcript, so the transcript is not asked for while a draft is
  // open.
  const see = useMoments(meeting.id, !draft);

  return (
    <section tabIndex={-1} aria-label={translate('Meeting summary')} className={style.summary}>
      <MeetingMeta meeting={meeting} />
      <div className={style.status}>
        <Badge tone={isApproved ? 'good' : 'lilac'}>
          {isApproved ? translate('Approved by you') : translate('Draft: only you can see it')}
        </Badge>
        {!isApproved && !draft && (
          <Button size="sm" variant="secondary" disabled={corrections.isChanging} onClick={editing.begin}>
            {translate('Edit')}
          </Button>
        )}
      </div>
      {summary.engine.sample && (
        <Notice kind="info">
          {translate('Sample summary, not a real one: Sibbo’s notes engine is not connected')}
        </Notice>
      )}
      {leftDraft && <LeftDraft draft={leftDraft} onDiscard={editing.discard} />}
      {draft ? (
        <EditForm
          draft={draft}
          saved={summary.body}
          isOutdated={editing.isOutdated}
          isSaving={editing.isSaving}
          error={editing.error}
          onChange={editing.change}
          onSave={editing.save}
          onCancel={editing.discard}
        />
      ) : (
        <>
          <Findings summary={summary} corrections={corrections} see={see} />
          <MeetingPack meetingId={meeting.id} sample={summary.engine.sample} />
          <ClosingBlock
            record={record}
            isChanging={corrections.isChanging}
            earlierError={editing.error}
            laterError={corrections.error}
            onSummary={take}
            onChanged={onChanged}
            onDone={corrections.clearNote}
            onFixName={(heard, right) => corrections.fixName(replaceClient(summary.clients, heard, right))}
          />
        </>
      )}
    </section>
  );
}

/**
 * The types of `corrections` and `see` are taken from the hooks themselves, so a change in what a
 * hook returns shows up here when types are checked.
 */
type FindingsProps = {
  summary: MeetingSummary;
  corrections: ReturnType<typeof useCorrections>;
  see: ReturnType<typeof useMoments>;
};

/** What came out of the meeting, with all that can be put right in it. */
function Findings({ summary, corrections, see }: FindingsProps) {
  // The lists go on in the order in which they are stored. `see.moment` looks a point up by its
  // kind and its place, so sorting or filtering one of them here would lead to the wrong line of
  // the transcript. The promises stay apart from the body: they are merged with its next steps
  // only for showing, and nothing is written back.
  const { body, promises, clients, numbers, status } = summary;
  const { note, isChanging } = corrections;
  // Speakers, clients and numbers can be corrected only in a draft. Once approved, the questions
  // about speakers are gone, while clients and number checks remain to be read.
  const isDraft = status === 'draft';
  return (
    <>
      {isDraft && (
        <SpeakerQuestions
          labels={unnamedSpeakers(body, promises)}
          busy={isChanging}
          onName={corrections.nameSpeaker}
        />
      )}
      <SummaryNote note={note} place="top" />
      {body.overview && <FoldedOverview>{body.overview}</FoldedOverview>}
      {see.whole}
      <MentionedClients
        clients={clients}
        canChange={isDraft}
        busy={isChanging}
        see={(index, name) => see.moment('client', index, name)}
        onChange={(index, choice) => corrections.changeClient(changeMentionedClient(clients, index, choice))}
      />
      <SummaryList
        title={translate('Decisions')}
        items={body.decisions}
        extra={(item, place) => see.moment('decision', place, item)}
      />
      <ToDoList
        toDos={mergeNextSteps(body.nextSteps, promises)}
        see={(index, item) => see.moment('todo', index, item)}
      />
      <SummaryList
        title={translate('Open questions')}
        items={body.openQuestions}
        extra={(item, place) => see.moment('question', place, item)}
      />
      <NumberChecks
        numbers={numbers}
        body={body}
        canFix={isDraft}
        busy={isChanging}
        onFix={corrections.fixNumber}
        see={(index, said) => see.moment('number', index, said)}
      />
      <SummaryNote note={note} place="bottom" />
    </>
  );
}

/**
 * The note is offered to two spots, above and below the findings, and shows only where its `place`
 * says, so it never appears twice. Without a note both stay empty.
 */
const SummaryNote = ({ note, place }: { note: Note; place: 'top' | 'bottom' }) =>
  note?.place === place && <Notice kind="ok">{note.text}</Notice>;
