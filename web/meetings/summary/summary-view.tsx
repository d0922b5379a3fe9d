import { useMutation, useQuery } from '@tanstack/react-query';
import { CircleCheck, MessageSquareText } from 'lucide-react';
import { type ReactNode, useContext, useEffect, useId, useState } from 'react';
import type { MeetingLive, MeetingSummary, NumberCheck, SummaryBody } from '#shared/records/meetings.ts';
import { mergeNextSteps, type ToDo } from '#shared/vocabulary/meeting-summaries.ts';
import type { MomentKind } from '#shared/vocabulary/meetings.ts';
import { unsentStore } from '#web/foundation/device/unsent.ts';
import { addVoiceWord } from '#web/foundation/dictation/queries.ts';
import { shortTimeText, wholeDayText } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { useMe } from '#web/foundation/me.tsx';
import { useStore } from '#web/foundation/store.ts';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { errorText } from '#web/foundation/ui/errors.ts';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { useFocusBack } from '#web/foundation/ui/use-focus-back.ts';
import { translate } from '#web/foundation/words.ts';
import { meetingsApi, meetingsStatusQuery, meetingTranscriptQuery } from '../queries.ts';
import { dueDayText, minutesUsedLine, recordedSeconds, startOfMeeting } from '../times.ts';
import { TranscriptOpener } from '../transcript/opener.ts';
import { lineOfMoment } from '../transcript/rows.ts';
import { MentionedClients } from './clients.tsx';
import { ClosingBlock } from './closing-block.tsx';
import { EditForm } from './edit-form.tsx';
import { LeftDraft } from './left-draft.tsx';
import { CountedTitle, FoldedOverview, FoldList, SummaryList } from './lists.tsx';
import { changeMentionedClient, type NameFix, replaceClient } from './name-fixes.ts';
import { MeetingPack } from './pack.tsx';
import { SpeakerQuestions } from './speakers.tsx';
import style from './summary.module.css';
import {
  applyNameFixes,
  applyNumberFix,
  isSameBody,
  isSpeakerLabel,
  numberFixState,
  trimSummaryBody,
  unnamedSpeakers,
} from './summary-texts.ts';

type SummaryViewProps = {
  record: MeetingLive;
  /** Everything that changed, as a whole. */
  onChanged: (record: MeetingLive) => void;
};

/** The host checks what Sibbo wrote, corrects and approves it, and posts it. */
export const MeetingSummaryView = ({ record, onChanged }: SummaryViewProps) =>
  record.summary && <Summary record={{ ...record, summary: record.summary }} onChanged={onChanged} />;

type WithSummary = MeetingLive & { summary: MeetingSummary };
type Note = { text: string; place: 'top' | 'bottom' } | null;
type NamedFix = NameFix & { place: 'top' | 'bottom' };
type Kept = { draft: SummaryBody | null; of: string };
const NOT_EDITED: Kept = { draft: null, of: '' };

function Summary({ record, onChanged }: { record: WithSummary; onChanged: SummaryViewProps['onChanged'] }) {
  const { meeting, summary } = record;
  const { body, promises, clients, numbers, engine, revision } = summary;
  const isApproved = summary.status === 'approved';
  const { user } = useMe().me;
  const [note, setNote] = useState<Note>(null);
  // What somebody is writing outlives the dialog, which Escape closes.
  const unsaved = unsentStore(`meeting-summary.${meeting.id}`, NOT_EDITED);
  const { draft, of: editedOf } = useStore(unsaved);
  const isEditing = draft !== null && !isApproved;
  const isSaved = draft !== null && isApproved && isSameBody(draft, body);
  useEffect(() => {
    if (isSaved) unsaved.set(NOT_EDITED);
  }, [isSaved, unsaved]);

  const take = (changed: MeetingSummary) =>
    onChanged({ ...record, summary: changed, meeting: { ...meeting, summaryStatus: changed.status } });
  const saving = useMutation({
    mutationFn: (changed: SummaryBody) =>
      meetingsApi.editSummary(meeting.id, { ...trimSummaryBody(changed), revision }),
    onSuccess: (changed, sent) => {
      take(changed);
      // What they wrote since then is not saved yet.
      unsaved.set((kept) =>
        kept.draft && !isSameBody(kept.draft, sent)
          ? { ...kept, of: JSON.stringify(changed.body) }
          : NOT_EDITED,
      );
    },
  });
  const fixing = useMutation({
    mutationFn: (fix: NamedFix) => fixNames(record, fix),
    onSuccess: ({ changed, outcome }, { place }) => {
      if (changed) take(changed);
      setNote({ text: outcome, place });
    },
  });
  const fixNumber = useMutation({
    mutationFn: (check: NumberCheck) =>
      meetingsApi.editSummary(meeting.id, { ...trimSummaryBody(applyNumberFix(check, body)), revision }),
    onSuccess: (changed) => {
      take(changed);
      setNote({ text: translate('Changed in the summary.'), place: 'bottom' });
    },
  });
  const naming = useMutation({
    mutationFn: ({ label, person }: { label: string; person: { membershipId: string; name: string } }) =>
      meetingsApi.nameSpeaker(meeting.id, { label, membershipId: person.membershipId }),
    onSuccess: (changed, { label, person }) => {
      take(changed);
      const named = translate('{label} is now {name} in the summary.', { label, name: person.name });
      setNote({ text: named, place: 'top' });
    },
  });
  // Most of them send the whole summary, so one waits for the other.
  const isChanging = fixing.isPending || fixNumber.isPending || naming.isPending;
  const keepFocus = useFocusBack(isChanging || saving.isPending);
  /** The form goes, or what was left of it. */
  const leaveForm = useFocusBack(draft !== null);
  const begin = (change: () => void) => {
    keepFocus();
    setNote(null);
    change();
  };
  const see = useMoments(meeting.id, isEditing);

  return (
    <section tabIndex={-1} aria-label={translate('Meeting summary')} className={style.summary}>
      <MeetingMeta record={record} />
      <div className={style.status}>
        <Badge tone={isApproved ? 'good' : 'lilac'}>
          {isApproved ? translate('Approved by you') : translate('Draft: only you can see it')}
        </Badge>
        {!isApproved && !isEditing && (
          <Button
            size="sm"
            variant="secondary"
            disabled={isChanging}
            onClick={() => unsaved.set({ draft: body, of: JSON.stringify(body) })}
          >
            {translate('Edit')}
          </Button>
        )}
      </div>
      {engine.sample && (
        <Notice kind="info">
          {translate('Sample summary, not a real one: Sibbo’s notes engine is not connected')}
        </Notice>
      )}
      {draft && isApproved && !isSaved && (
        <LeftDraft
          draft={draft}
          onDiscard={() => {
            leaveForm();
            unsaved.set(NOT_EDITED);
          }}
        />
      )}
      {isEditing && (
        <EditForm
          draft={draft}
          saved={body}
          isOutdated={editedOf !== JSON.stringify(body)}
          isSaving={saving.isPending}
          error={saving.error}
          onChange={(changed) => unsaved.set((kept) => ({ ...kept, draft: changed }))}
          onSave={() => {
            keepFocus();
            saving.mutate(draft);
          }}
          onCancel={() => {
            leaveForm();
            unsaved.set(NOT_EDITED);
            saving.reset();
          }}
        />
      )}
      {!isEditing && (
        <>
          {!isApproved && (
            <SpeakerQuestions
              labels={unnamedSpeakers(body, promises)}
              busy={isChanging}
              onName={(label, person) => begin(() => naming.mutate({ label, person }))}
            />
          )}
          <SummaryNote note={note} place="top" />
          {body.overview && <FoldedOverview>{body.overview}</FoldedOverview>}
          {see.whole}
          <MentionedClients
            clients={clients}
            canChange={!isApproved}
            busy={isChanging}
            see={(index, name) => see.moment('client', index, name)}
            onChange={(index, choice) =>
              begin(() => fixing.mutate({ ...changeMentionedClient(clients, index, choice), place: 'top' }))
            }
          />
          <SummaryList
            title={translate('Decisions')}
            items={body.decisions}
            extra={(item, place) => see.moment('decision', place, item)}
          />
          <ToDoList
            toDos={mergeNextSteps(body.nextSteps, promises)}
            myName={user.displayName}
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
            canFix={!isApproved}
            busy={isChanging}
            onFix={(check) => begin(() => fixNumber.mutate(check))}
            see={(index, said) => see.moment('number', index, said)}
          />
          <SummaryNote note={note} place="bottom" />
          <MeetingPack meetingId={meeting.id} sample={engine.sample} />
          <ClosingBlock
            record={record}
            isChanging={isChanging}
            earlierError={saving.error}
            laterError={fixing.error ?? fixNumber.error ?? naming.error}
            onSummary={take}
            onChanged={onChanged}
            onDone={() => setNote(null)}
            onFixName={async (heard, right) => {
              setNote(null);
              const fix = { ...replaceClient(clients, heard, right), place: 'bottom' } as const;
              return fixing.mutateAsync(fix).then(
                () => true,
                () => false,
              );
            }}
          />
        </>
      )}
    </section>
  );
}

/** An approved summary stays as it is; then Sibbo only learns the spelling. */
async function fixNames({ meeting, summary }: WithSummary, { pairs, clients, memory }: NamedFix) {
  const isDraft = summary.status === 'draft';
  const changed = isDraft
    ? await meetingsApi.editSummary(meeting.id, {
        ...trimSummaryBody(applyNameFixes(summary.body, pairs)),
        clients,
        revision: summary.revision,
      })
    : null;
  if (!memory) return { changed, outcome: translate('Changed in the summary.') };
  try {
    await addVoiceWord({ text: memory.right, soundsLike: memory.heard, scope: 'mine' });
    const outcome = isDraft
      ? translate('Changed in the summary. Sibbo will write “{heard}” as “{right}” from now on.', memory)
      : translate(
          'The approved summary stays as it is. Sibbo will write “{heard}” as “{right}” from now on.',
          memory,
        );
    return { changed, outcome };
  } catch (error) {
    const why = errorText(error);
    const outcome = isDraft
      ? translate('Changed in the summary, but not saved to Sibbo’s memory: {why}', { why })
      : translate('Not saved to Sibbo’s memory: {why}', { why });
    return { changed, outcome };
  }
}

const SummaryNote = ({ note, place }: { note: Note; place: 'top' | 'bottom' }) =>
  note?.place === place && <Notice kind="ok">{note.text}</Notice>;

function MeetingMeta({ record: { meeting } }: { record: WithSummary }) {
  const { data: status } = useQuery({ ...meetingsStatusQuery, refetchOnMount: 'always' });
  const start = startOfMeeting(meeting);
  const minutes = Math.max(1, Math.round(recordedSeconds(meeting) / 60));
  const { billedMinutes: n } = meeting;
  const used = status?.minutes
    ? minutesUsedLine(status.minutes)
    : n !== null && (n === 1 ? translate('1 Sibbo minute') : translate('{n} Sibbo minutes', { n }));
  return (
    <div className={style.meta}>
      <p>
        <b>{wholeDayText(start)}</b> <time dateTime={start}>{shortTimeText(start)}</time>
        {' · '}
        {translate('{n} min', { n: minutes })}
      </p>
      {used && <p>{used}</p>}
    </div>
  );
}

const LONGEST_NAME = 80;

/** What leads into the transcript, where there is one. */
function useMoments(meetingId: string, isEditing: boolean) {
  const open = useContext(TranscriptOpener);
  const { data: view } = useQuery({
    ...meetingTranscriptQuery(meetingId),
    enabled: open !== null && !isEditing,
  });
  const button = (words: string, name: string | undefined, seq: number | null) =>
    open && (
      <button
        type="button"
        aria-label={name}
        className={classes(text.link, text.small, style.see)}
        onClick={() => open(seq)}
      >
        {words}
      </button>
    );
  return {
    whole: view && view.lines.length > 0 && (
      <p className={style.whole}>
        <MessageSquareText />
        {button(translate('Read the whole meeting'), undefined, null)}
      </p>
    ),
    moment: (kind: MomentKind, index: number, item: string): ReactNode => {
      const seq = view ? lineOfMoment(view.moments, kind, index) : null;
      if (seq === null) return null;
      const cut = item.slice(0, LONGEST_NAME).toWellFormed();
      return button(
        translate('See the moment'),
        translate('See the moment for “{text}”', { text: cut }),
        seq,
      );
    },
  };
}

type ToDoListProps = {
  toDos: readonly ToDo[];
  myName: string;
  see: (index: number, item: string) => ReactNode;
};

function ToDoList({ toDos, myName, see }: ToDoListProps) {
  const id = useId();
  const isMine = ({ owner }: ToDo) => {
    const named = owner?.trim().toLowerCase();
    return named === 'you' || (named !== undefined && named === myName.trim().toLowerCase());
  };
  const placed = toDos.map((toDo, index) => ({ toDo, index, mine: isMine(toDo) }));
  // Their own come first, and each keeps its place for the transcript.
  const ordered = [...placed.filter(({ mine }) => mine), ...placed.filter(({ mine }) => !mine)];
  if (toDos.length === 0) return null;
  return (
    <section>
      <CountedTitle id={id} n={toDos.length}>
        {translate('To do')}
      </CountedTitle>
      <FoldList labelledBy={id}>
        {ordered.map(({ toDo: { owner, text: words, due }, index, mine }) => (
          <li key={index}>
            <span dir="auto">
              {owner && (
                <>
                  <b className={isSpeakerLabel(owner) ? style.unnamed : undefined}>
                    {mine ? translate('You') : owner}
                  </b>
                  {' · '}
                </>
              )}
              {words}
              {due && <small>{translate('by {date}', { date: dueDayText(due) })}</small>}
            </span>
            {see(index, words)}
          </li>
        ))}
      </FoldList>
    </section>
  );
}

type NumberChecksProps = {
  numbers: readonly NumberCheck[];
  body: SummaryBody;
  canFix: boolean;
  busy: boolean;
  onFix: (check: NumberCheck) => void;
  see: (index: number, said: string) => ReactNode;
};

function NumberChecks({ numbers, body, canFix, busy, onFix, see }: NumberChecksProps) {
  const id = useId();
  if (numbers.length === 0) return null;
  return (
    <section>
      <CountedTitle id={id} n={numbers.length}>
        {translate('Number check')}
      </CountedTitle>
      <FoldList labelledBy={id}>
        {numbers.map((check, index) => {
          const { said, working, answer } = check;
          const state = numberFixState(check, body);
          return (
            // oxlint-disable-next-line react/no-array-index-key -- the same sum may have been said twice
            <li key={index}>
              {state === 'right' ? (
                <>
                  <CircleCheck className={style.right} />
                  <span>{translate('Checked: {said}.', { said })}</span>
                </>
              ) : (
                <div className={style.wrong}>
                  <p>{translate('Said: {said}', { said })}</p>
                  <p>
                    <b>
                      {working
                        ? translate('Correct: {answer} ({working})', { answer, working })
                        : translate('Correct: {answer}', { answer })}
                    </b>
                  </p>
                  {state === 'fixable' && canFix ? (
                    <Button size="sm" variant="secondary" disabled={busy} onClick={() => onFix(check)}>
                      {translate('Sibbo worked this out exactly. Tap to use {answer} in the summary.', {
                        answer,
                      })}
                    </Button>
                  ) : (
                    <p className={text.muted}>
                      {state === 'used'
                        ? translate('The summary now says {answer}.', { answer })
                        : translate('Sibbo worked this out exactly.')}
                    </p>
                  )}
                </div>
              )}
              {see(index, said)}
            </li>
          );
        })}
      </FoldList>
    </section>
  );
}
