/*
 * Shows one ticket of a run together with its drafted reply, and moves the run on once the person
 * has dealt with it. SprintCard picks the reply action out of the draft and hands it to Reply,
 * which can send, change or dismiss it. What a request makes of the action comes back through
 * onChanged into SprintCard's state and from then on wins over the draft. A skip goes through both
 * onSkip and onAdvance, while a finished send calls onAdvance alone.
 */
import { useEffect, useId, useRef, useState } from 'react';
import { Link } from 'react-router';
import type { InboxSprint, SibboAction } from '#shared/records/sibbo.ts';
import { sibboAgentLimits as limits } from '#shared/vocabulary/sibbo.ts';
import text from '#web/foundation/look/text.module.css';
import { useStore } from '#web/foundation/store.ts';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Button, buttonLook } from '#web/foundation/ui/button.tsx';
import { TextArea } from '#web/foundation/ui/fields.tsx';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate, translateLines } from '#web/foundation/words.ts';
import actions from '../actions/actions.module.css';
import { SaveWordsButtons, useSaveWords } from '../actions/edit-words.tsx';
import { UnsentWords, UnusedWords, unsavedWords, useUnusedWords } from '../actions/left-words.tsx';
import { useActionDoneToast, useCardRequest, useGiveBack } from '../actions/use-actions.tsx';
import { actionFailureText } from '../actions/words.ts';
import { SampleBadge } from '../answer/answer-words.tsx';
import { confirmAction, dismissAction } from '../queries.ts';
import { type Draft, isReply } from './sprint.ts';
import style from './task-screens.module.css';

type SprintCardProps = {
  ticket: InboxSprint['tickets'][number];
  /** Missing while Sibbo is at work on it. */
  draft: Draft | undefined;
  isFirst: boolean;
  onSkip: () => void;
  onAdvance: () => void;
  onLeave: () => void;
};

/** One ticket with its reply: send it, change it, or leave it for later. */
export function SprintCard({ ticket, draft, isFirst, onSkip, onAdvance, onLeave }: SprintCardProps) {
  const { id, customer, category, preview } = ticket;
  const titleId = useId();
  const card = useRef<HTMLElement>(null);
  // The button that was pressed has gone with the card before.
  useEffect(() => {
    // The first card leaves the focus where it was. Later ones take it, as the focus would
    // otherwise drop to the page body and keyboard users would have to start over. The section can
    // be focused only because of its tabIndex of -1.
    if (!isFirst) card.current?.focus({ preventScroll: true });
  }, [isFirst]);
  // The action as the last request left it. The draft prop still holds the older state, so without
  // this a reply that failed to send would go on looking proposed. Nothing here clears it when the
  // ticket changes, so it is good for one ticket per mount.
  const [replacement, setReplacement] = useState<SibboAction | null>(null);
  // A draft is undefined, 'failed' or an object, and only the object has an answer to read.
  const answer = draft && draft !== 'failed' ? draft.answer : null;
  // Takes the first reply that is neither expired nor undone. One that is 'done' or 'failed' still
  // counts, so that Reply can show how it ended. A replacement is taken whatever its status.
  const reply =
    replacement ??
    answer?.actions.find(
      (action) => isReply(action) && action.status !== 'expired' && action.status !== 'undone',
    );
  // For a card without a reply, also while the draft is still on its way. There is no action to
  // dismiss, so it moves on without waiting for a request.
  const skip = () => {
    onSkip();
    onAdvance();
  };
  return (
    <section ref={card} tabIndex={-1} aria-labelledby={titleId} className={actions.card}>
      <header className={actions.head}>
        <h4 id={titleId} dir="auto" className={style.customer}>
          {customer ?? translate('A customer')}
        </h4>
        {category && <Badge>{category}</Badge>}
      </header>
      {preview && (
        <p className={text.soft} dir="auto">
          {translate('“{text}”', { text: preview })}
        </p>
      )}
      {!draft && <Loading label={translate('Sibbo is drafting…')} />}
      {draft === 'failed' && (
        <p role="status">{translate('Sibbo could not look at this one. You can skip it.')}</p>
      )}
      {answer?.answer.sample && <SampleBadge />}
      {answer?.answer.text && (
        <div>
          <h4>{translate('Sibbo checked')}</h4>
          <p dir="auto" className={actions.written}>
            {translateLines(answer.answer.text)}
          </p>
        </div>
      )}
      {reply ? (
        <Reply {...{ reply, onSkip, onAdvance, onLeave }} onChanged={setReplacement} />
      ) : (
        <div className={actions.buttons}>
          <Button size="sm" variant="secondary" onClick={skip}>
            {translate('Skip')}
          </Button>
          <Link
            to={`/app/tickets/${id}`}
            onClick={onLeave}
            className={buttonLook({ variant: 'ghost', size: 'sm' })}
          >
            {translate('Open ticket')}
          </Link>
        </div>
      )}
    </section>
  );
}

type ReplyProps = Pick<SprintCardProps, 'onSkip' | 'onAdvance' | 'onLeave'> & {
  reply: SibboAction;
  onChanged: (reply: SibboAction) => void;
};

function Reply({ reply, onChanged, onSkip, onAdvance, onLeave }: ReplyProps) {
  const { id, card, status } = reply;
  // The type allows other kinds of action, so these fall back to an empty body and no recipient
  // instead of failing.
  const body = card.kind === 'ticket.reply' ? card.body : '';
  const to = card.kind === 'ticket.reply' ? card.to : null;
  // The device keeps what somebody is writing, also when the sheet closes.
  const unsaved = unsavedWords(id);
  const { text: words } = useStore(unsaved);
  const unused = useUnusedWords(reply);
  const tellDone = useActionDoneToast(onChanged);
  const giveBack = useGiveBack();
  const sending = useCardRequest(
    [reply],
    onChanged,
    () => confirmAction(id),
    (answer) => {
      // A request can succeed and still answer with another status than 'done'. Then the card
      // stays, shows the new state, and giveBack gets the answer. The run moves on only after a
      // 'done'.
      if (answer.status !== 'done') {
        onChanged(answer);
        giveBack(answer);
        return;
      }
      tellDone(answer);
      onAdvance();
    },
  );
  const saving = useSaveWords(reply, onChanged, (written) => ({ body: written }));
  // Moves on once the dismissal is answered, without looking at the status as sending does. If the
  // request fails, the card stays and the error shows below the reply.
  const skipping = useCardRequest([reply], onChanged, () => dismissAction(id), onAdvance);
  // One flag for all three requests, so that a reply cannot be sent while it is being saved or
  // dismissed.
  const isBusy = sending.isPending || saving.isPending || skipping.isPending;
  const isWaiting = status === 'proposed';
  // Null means that nobody is editing, while an empty string still does, so clearing the field
  // does not close it. Words kept from an earlier visit open the field again, but only as long as
  // the action is proposed.
  const isEditing = isWaiting && words !== null;
  return (
    <>
      {status === 'failed' && (
        <p role="alert" className={actions.failure}>
          {actionFailureText(reply.failure, card)}
        </p>
      )}
      {status === 'done' && <p role="status">{translate('Reply sent')}</p>}
      <UnsentWords action={reply} onLeave={onLeave} />
      {unused !== null && <UnusedWords actionId={id}>{unused}</UnusedWords>}
      {isEditing && (
        <TextArea
          autoFocus
          label={translate('Your words')}
          rows={5}
          dir="auto"
          maxLength={limits.body}
          value={words}
          onChange={({ target }) => unsaved.set({ text: target.value })}
        />
      )}
      {isWaiting && !isEditing && (
        <div className={style.reply}>
          <h4>{translate('Proposed reply')}</h4>
          {to && (
            <p className={`${text.small} ${text.muted}`} dir="auto">
              {to}
            </p>
          )}
          <p className={actions.written} dir="auto">
            {body}
          </p>
        </div>
      )}
      <ErrorNotice error={sending.error ?? saving.error ?? skipping.error} />
      {isEditing ? (
        <SaveWordsButtons actionId={id} words={words} saving={saving} />
      ) : (
        <div className={actions.buttons}>
          {isWaiting && (
            <>
              <Button size="sm" busy={sending.isPending} disabled={isBusy} onClick={() => sending.mutate()}>
                {translate('Send ✓')}
              </Button>
              <Button
                size="sm"
                variant="secondary"
                disabled={isBusy}
                onClick={() => {
                  // Putting the drafted body into the store is what opens the field: words is no
                  // longer null, so isEditing turns true.
                  unsaved.set({ text: body });
                }}
              >
                {translate('Edit')}
              </Button>
            </>
          )}
          <Button
            size="sm"
            variant="ghost"
            busy={skipping.isPending}
            disabled={isBusy}
            onClick={() => {
              // Noted at once, before the dismissal is answered. The card itself waits for that
              // answer if the reply was still proposed.
              onSkip();
              // What was pressed already has nothing left to put away.
              if (isWaiting) skipping.mutate();
              else onAdvance();
            }}
          >
            {translate('Skip')}
          </Button>
        </div>
      )}
    </>
  );
}
