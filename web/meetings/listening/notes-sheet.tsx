/*
 * Shows the live notes of Sibbo in a call or a presentation, and gives whoever has `mine` set the
 * buttons to steer it. The sheet gets its data as props and holds no copy, so the list grows when
 * the parent passes a newer `sibbo`. One set of actions, made for the target, serves both the
 * footer buttons and the error notice. The only local state is whether the question about removal
 * is open.
 */
import { useState } from 'react';
import type { SibboInCall } from '#shared/records/listening.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { CallSheet } from '#web/calls/public/call-sheet.tsx';
import { shortTimeText } from '#web/foundation/format.ts';
import { classes } from '#web/foundation/look/classes.ts';
import text from '#web/foundation/look/text.module.css';
import { Button } from '#web/foundation/ui/button.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { useSibboActions } from './actions.ts';
import style from './listening.module.css';
import type { SibboTarget } from './queries.ts';

type Note = SibboInCall['notes'][number];

/**
 * `Record` over the label type makes a label without a word here a type error. The words are
 * translated only when a note is drawn.
 */
const sibboNoteLabels: Record<Note['label'], Word> = {
  decision: wordKey('Decision'),
  action: wordKey('Action'),
  question: wordKey('Question'),
  risk: wordKey('Risk'),
  number: wordKey('Number'),
  check: wordKey('Check'),
  marked: wordKey('★ Marked'),
  note: wordKey('Note'),
};

type SibboNotesSheetProps = { sibbo: SibboInCall; target: SibboTarget; onClose: () => void };

export function SibboNotesSheet({ sibbo, target, onClose }: SibboNotesSheetProps) {
  const { mine, notes, host } = sibbo;
  const actions = useSibboActions(target);
  const { pause, resume, mark, end } = actions;
  // Without `mine` the footer is `false`, which draws nothing, and a line names the host instead.
  // One error shows at a time, the first found in the order pause, resume, mark, end.
  return (
    <CallSheet
      title={translate('Sibbo · notes')}
      onClose={onClose}
      footer={mine && <HostButtons {...{ sibbo, target, actions, onClose }} />}
    >
      <section className={style.notes}>
        <header>
          <h3>{translate('Live notes')}</h3>
          {mine && <p className={text.muted}>{translate('only you see the flags')}</p>}
        </header>
        {notes.length === 0 ? (
          <p className={text.soft}>
            {translate("Sibbo will note decisions, actions and numbers as they're said.")}
          </p>
        ) : (
          <NoteList notes={notes} />
        )}
        {!mine && (
          <p className={text.soft}>
            {translate('{name} added Sibbo. Only they can pause it.', { name: host.name })}
          </p>
        )}
        <ErrorNotice error={pause.error ?? resume.error ?? mark.error ?? end.error} />
      </section>
    </CallSheet>
  );
}

/**
 * React calls this with null when the element goes, hence the `?.`. It stands outside the
 * component so that it stays the same function: one made in each render would be called, and
 * scroll, each time.
 */
const showEnd = (end: HTMLLIElement | null) => end?.scrollIntoView({ block: 'nearest' });

/** The latest is in sight. */
function NoteList({ notes }: { notes: readonly Note[] }) {
  // The empty last item is keyed by the number of notes. From 3 notes to 4 its key changes, React
  // mounts a new one, and its ref scrolls there. A render with the same count leaves the reader's
  // place alone.
  return (
    <ul aria-label={translate('Live notes')}>
      {notes.map(({ n, at, label, text: words }) => (
        <li key={n} className={classes(label === 'check' && style.check)}>
          <time dateTime={at}>{shortTimeText(at)}</time> <b>{translate(sibboNoteLabels[label])}</b>{' '}
          <span dir="auto">{words}</span>
        </li>
      ))}
      <li key={`end of ${notes.length}`} ref={showEnd} aria-hidden="true" className={style.end} />
    </ul>
  );
}

/**
 * `actions` comes from the sheet, so that its notice can tell of what fails here.
 */
type HostButtonsProps = SibboNotesSheetProps & { actions: ReturnType<typeof useSibboActions> };

function HostButtons({ sibbo, target, actions, onClose }: HostButtonsProps) {
  const [isRemoving, setRemoving] = useState(false);
  const { pause, resume, mark, end } = actions;
  const isPaused = sibbo.state === 'paused';
  // The question takes the place of the other buttons, with focus on keeping Sibbo, so a stray
  // Enter removes nothing.
  if (isRemoving) {
    return (
      <div role="group" aria-label={translate('Remove Sibbo')} className={style.question}>
        <p>
          {target.kind === 'call'
            ? translate('Remove Sibbo from this call? The notes so far are kept and the summary is written.')
            : translate(
                'Remove Sibbo from this presentation? The notes so far are kept and the summary is written.',
              )}
        </p>
        <Button
          variant="danger-solid"
          busy={end.isPending}
          onClick={() =>
            end.mutate(undefined, {
              onSuccess: onClose,
              // Brings back the usual buttons while the sheet shows the error. Only success closes
              // the sheet.
              onError: () => setRemoving(false),
            })
          }
        >
          {translate('Remove')}
        </Button>
        <Button variant="secondary" autoFocus disabled={end.isPending} onClick={() => setRemoving(false)}>
          {translate('Keep')}
        </Button>
      </div>
    );
  }
  // Pause and resume share a key, so React keeps one button as the state changes. Marking is off
  // while paused or still joining.
  return (
    <>
      {isPaused ? (
        <Button key="pause" busy={resume.isPending} onClick={() => resume.mutate()}>
          {translate('Resume Sibbo')}
        </Button>
      ) : (
        <Button key="pause" busy={pause.isPending} onClick={() => pause.mutate()}>
          {translate('Pause Sibbo')}
        </Button>
      )}
      <Button
        variant="secondary"
        disabled={isPaused || sibbo.state === 'joining'}
        busy={mark.isPending}
        onClick={() => mark.mutate()}
      >
        {translate('★ Mark')}
      </Button>
      <Button variant="danger" onClick={() => setRemoving(true)}>
        {translate('Remove Sibbo')}
      </Button>
    </>
  );
}
