/*
 * Shows one action that Sibbo proposes, in whatever state it is, and lets the person confirm,
 * edit, dismiss or undo it. The outer card picks its content by `status`, and the proposed and
 * done parts each hold the requests that fit their state. Answers are handed up through
 * `onChanged`; the card itself moves on once the parent passes the changed action back down.
 * Unticked tickets and words being edited live in stores found by the action's id, not in the
 * state of these components.
 */
import { useQuery } from '@tanstack/react-query';
import { CircleAlert, CircleCheck, ExternalLink, LockKeyhole, Paperclip } from 'lucide-react';
import { type ReactNode, useEffect, useEffectEvent, useId } from 'react';
import { Link } from 'react-router';
import type { ActionCard as Card, SibboAction, SkippedByAction } from '#shared/records/sibbo.ts';
import { CrmLinkTo } from '#web/crm/public/crm-link-to.tsx';
import { useSecondsUntil } from '#web/foundation/countdown.tsx';
import { classes } from '#web/foundation/look/classes.ts';
import { useMe } from '#web/foundation/me.tsx';
import { momentHere } from '#web/foundation/server-clock.ts';
import { useStore } from '#web/foundation/store.ts';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Button, buttonLook } from '#web/foundation/ui/button.tsx';
import { TextArea } from '#web/foundation/ui/fields.tsx';
import { ErrorNotice, Notice } from '#web/foundation/ui/notice.tsx';
import { translate, translateSaid } from '#web/foundation/words.ts';
import { actionOnItsWayQuery, confirmAction, dismissAction, editAction } from '../queries.ts';
import style from './actions.module.css';
import { ActionCardBody } from './card-body.tsx';
import { SaveWordsButtons, useSaveWords } from './edit-words.tsx';
import { UnsentWords, UnusedWords, unsavedWords, useUnusedWords } from './left-words.tsx';
import { untickedOn } from './unticked.ts';
import {
  type OnChanged,
  useActionDoneToast,
  useCardRequest,
  useGiveBack,
  useTellUndone,
  useUndo,
} from './use-actions.tsx';
import {
  actionButtonWord,
  actionDoneWords,
  actionEditableField,
  actionFailureText,
  actionPermissionLine,
  actionTitle,
  cardFile,
  editOf,
} from './words.ts';

type ActionCardProps = {
  action: SibboAction;
  onChanged: OnChanged;
  /** The person goes to another screen. */
  onLeave: () => void;
  /** Sibbo is at work, and cannot be asked. */
  busy?: boolean;
  /** Has the words on the card written anew. Missing where one cannot ask. */
  onRewrite?: ((action: SibboAction) => void) | undefined;
  /** Says who sees what it does. */
  lock: boolean;
};

/** One thing that Sibbo proposes. Nothing happens until the person presses its main button. */
export function ActionCard({ action, ...card }: ActionCardProps) {
  const titleId = useId();
  const { status } = action;
  const unused = useUnusedWords(action);
  // An expired action usually leaves no card. It stays, with its title, as long as there are
  // unused words to show, which would otherwise vanish with it.
  if (status === 'expired' && unused === null) return null;
  return (
    <section
      tabIndex={-1}
      aria-labelledby={titleId}
      className={classes(style.card, status !== 'proposed' && style.settled)}
    >
      {status === 'proposed' && <ProposedCard {...card} action={action} titleId={titleId} />}
      {status === 'done' && <DoneCard {...card} action={action} titleId={titleId} />}
      {status === 'undone' && (
        <>
          <Title id={titleId} card={action.card} />
          <Which card={action.card} />
          <p role="status" className={style.status}>
            {translate('Undone')}
          </p>
          {action.result?.keptAsDraft && <p>{translate('Not sent. It is in Inbox, Drafts.')}</p>}
          <SkippedList skipped={action.result?.leftAlone} />
          {action.result?.leftAlone?.length ? <CrmLink url={action.result.crmUrl} /> : null}
          <UnsentWords action={action} onLeave={card.onLeave} />
        </>
      )}
      {status === 'failed' && (
        <>
          <Title id={titleId} card={action.card} />
          <Which card={action.card} />
          <p role="alert" className={style.failure}>
            {actionFailureText(action.failure, action.card)}
          </p>
          <SkippedList skipped={action.result?.skipped} />
          <UnsentWords action={action} onLeave={card.onLeave} />
        </>
      )}
      {status === 'expired' && <Title id={titleId} card={action.card} />}
      {unused !== null && <UnusedWords actionId={action.id}>{unused}</UnusedWords>}
    </section>
  );
}

/**
 * The section around it is labelled by this id, so each state of the card has to render one Title
 * with it, or the section has no name for screen readers.
 */
const Title = ({ id, card, children }: { id: string; card: Card; children?: ReactNode }) => (
  <header className={style.head}>
    <h3 id={id}>{actionTitle(card)}</h3>
    {children}
  </header>
);

/** All cards for tasks have one title, and several may stand below each other. */
const Which = ({ card }: { card: Card }) => card.kind === 'crm.task' && <p dir="auto">{card.title}</p>;

type PartProps = ActionCardProps & { titleId: string };

/**
 * Has two modes, told apart by `text` in the unsaved store. While it is null, the card shows its
 * content and the buttons to confirm, edit or dismiss. Once it is a string and the card can be
 * edited, a text area and the buttons for saving take their place.
 */
function ProposedCard({ action, onChanged, busy, onRewrite, lock, titleId }: PartProps) {
  const { id, kind, card, mayBeDone } = action;
  const me = useMe().me.membership?.id;
  // This lookup and the one for unsaved words run on every render, so they have to return the same
  // store for the same id. Otherwise a tick set in one render would be gone in the next.
  const unticked = untickedOn(id);
  const out = useStore(unticked);
  const unsaved = unsavedWords(id);
  const { text } = useStore(unsaved);
  const editable = actionEditableField(card);
  const file = cardFile(card);
  // Null for other kinds of card, so that a card without any tickets to tick is told apart from
  // one on which all are unticked, where this is an empty list.
  const left = card.kind === 'ticket.update' ? card.tickets.filter((ticket) => !out.has(ticket.id)) : null;

  const tellDone = useActionDoneToast(onChanged);
  const giveBack = useGiveBack();
  const confirming = useCardRequest(
    [action],
    onChanged,
    async () => {
      // Has to come before confirming: confirmAction gets nothing but the id, so the unticked
      // tickets can be taken off only through this edit. If the edit fails, the throw skips the
      // confirmation. The edited action is reported at once, so the card is up to date even when
      // confirming then fails.
      if (out.size > 0) onChanged(await editAction(id, { dropTicketIds: [...out] }));
      return await confirmAction(id);
    },
    (answer) => {
      onChanged(answer);
      // A request that went through can still bring back a status other than done, such as failed.
      // No success is announced then, and giveBack gets the answer.
      if (answer.status === 'done') tellDone(answer);
      else giveBack(answer);
    },
  );
  // As a hook it has to be called on every render, also for a card without editable text, for
  // which the edit is an empty object.
  const editing = useSaveWords(action, onChanged, (words) => (editable ? editOf(editable, words) : {}));
  // The new state is made here from the action at hand and not taken from an answer. With
  // `expired` the outer card shows nothing more, unless unused words are left.
  const dismissing = useCardRequest(
    [action],
    onChanged,
    () => dismissAction(id),
    () => onChanged({ ...action, status: 'expired' }),
  );
  // One running request disables the buttons for all, so that a card cannot be confirmed while it
  // is being dismissed, or the other way round.
  const isBusy = confirming.isPending || editing.isPending || dismissing.isPending;
  // Shows a single error at a time, and that of confirming goes first.
  const error = confirming.error ?? editing.error ?? dismissing.error;

  const toggle = (ticketId: string) => {
    // `delete` tells whether the id was in the set: if so, the ticket is ticked again by that
    // alone, and if not, it is added as unticked. The work is done on a copy, so the store gets a
    // new Set and the one being rendered stays as it is.
    const next = new Set(out);
    if (!next.delete(ticketId)) next.add(ticketId);
    unticked.set(next);
  };
  // Used for the words on the main button alone: of five tickets with two unticked, it names what
  // happens to three. The body still gets the full card, because an unticked ticket has to stay
  // visible to be ticked again.
  const shown: Card = card.kind === 'ticket.update' && left?.length ? { ...card, tickets: left } : card;
  // For cards without tickets `left` is null and this is false, so their main button is not
  // blocked.
  const hasNone = left?.length === 0;
  return (
    <>
      <Title id={titleId} card={card}>
        {editable && editable.field !== 'title' && <Badge tone="lilac">{translate('Draft')}</Badge>}
      </Title>
      {file && (
        <p className={style.small}>
          <Paperclip />
          {file.gone
            ? translate('This file is no longer there.')
            : translate('Attached: {file}', { file: file.name })}
        </p>
      )}
      {editable && text !== null ? (
        <TextArea
          autoFocus
          label={translate('Your words')}
          rows={5}
          maxLength={editable.most}
          value={text}
          onChange={({ target }) => unsaved.set({ text: target.value })}
        />
      ) : (
        <ActionCardBody card={card} meId={me} out={out} onToggle={toggle} />
      )}
      {lock && <PermissionLine card={card} />}
      <ErrorNotice error={error} />
      {mayBeDone && !error && !isBusy && (
        <Notice kind="warn">
          {translate('No answer came, so this may be done already. Press it again: it happens once.')}
        </Notice>
      )}
      {editable && text !== null ? (
        <SaveWordsButtons actionId={id} words={text} saving={editing} />
      ) : (
        <div className={style.buttons}>
          <Button
            size="sm"
            busy={confirming.isPending}
            disabled={isBusy || hasNone || file?.gone}
            onClick={() => confirming.mutate()}
          >
            {hasNone ? translate('Tick at least one') : actionButtonWord(shown)}
          </Button>
          {/* What may be done already, nobody changes or puts away. */}
          {editable && !mayBeDone && (
            <Button
              size="sm"
              variant="secondary"
              disabled={isBusy}
              onClick={() => {
                // Putting a string into the store is what opens the text area, and it starts from
                // the words now on the card.
                unsaved.set({ text: editable.text });
              }}
            >
              {translate('Edit')}
            </Button>
          )}
          {onRewrite && !mayBeDone && (kind === 'ticket.reply' || kind === 'email.new') && (
            <Button size="sm" variant="secondary" disabled={isBusy || busy} onClick={() => onRewrite(action)}>
              {translate('Shorter')}
            </Button>
          )}
          {!mayBeDone && (
            <Button
              size="sm"
              variant="ghost"
              busy={dismissing.isPending}
              disabled={isBusy}
              onClick={() => dismissing.mutate()}
            >
              {translate('Not now')}
            </Button>
          )}
        </div>
      )}
    </>
  );
}

/**
 * The result decides which buttons appear: undo while there is time, and links to the CRM or the
 * board where the result names one.
 */
function DoneCard({ action, onChanged, onLeave, titleId }: PartProps) {
  const { id, card, result, undoUntil } = action;
  const undo = useUndo(onChanged);
  // useTellUndone is a hook, so it is called on every render, here among the arguments. The
  // function it returns is what handles the answer.
  const undoing = useCardRequest([action], onChanged, () => undo(id), useTellUndone());
  useOnItsWay(action, onChanged);
  // The button goes away by itself when the countdown reaches zero. The second argument switches
  // the countdown on only where there is a deadline.
  const isUndoable = useSecondsUntil(momentHere(undoUntil), undoUntil !== null) > 0;
  return (
    <>
      <Title id={titleId} card={card} />
      <Which card={card} />
      <DoneLine action={action} />
      <SkippedList skipped={result?.skipped} />
      <ErrorNotice error={undoing.error} />
      <div className={style.buttons}>
        {isUndoable && (
          <Button size="sm" variant="secondary" busy={undoing.isPending} onClick={() => undoing.mutate()}>
            {translate('Undo')}
          </Button>
        )}
        <CrmLink url={result?.crmUrl} />
        {result?.boardId && (
          <Link
            to={`/app/lumra/${result.boardId}`}
            onClick={onLeave}
            className={buttonLook({ variant: 'secondary', size: 'sm' })}
          >
            {translate('Open the board')}
          </Link>
        )}
      </div>
    </>
  );
}

/**
 * Renders nothing without a url, so callers can pass on an optional result as it is.
 */
const CrmLink = ({ url }: { url: string | undefined }) =>
  url && (
    <CrmLinkTo href={url} className={buttonLook({ variant: 'ghost', size: 'sm' })}>
      {translate('Open in Halvo CRM')}
      <ExternalLink />
    </CrmLinkTo>
  );

/** Until an e-mail has gone, somebody may take it back. */
function useOnItsWay(action: SibboAction, onChanged: OnChanged): void {
  // Asks only while the e-mail is waiting. Once the action handed up comes back with another
  // e-mail state, `enabled` turns false and the asking stops.
  const { data } = useQuery({ ...actionOnItsWayQuery(action), enabled: action.result?.email === 'waiting' });
  // As an effect event it always calls the latest `onChanged` without being a dependency. If it
  // were one, a parent that passes a new function on each render would have the same data reported
  // again and again.
  const tell = useEffectEvent(onChanged);
  useEffect(() => {
    // There is no data before the first answer, and then nothing is reported.
    if (data) tell(data);
  }, [data]);
}

/**
 * Words the outcome by how its e-mail stands. Without an e-mail, or in any state not handled here,
 * the plain done words are shown. An appointment gets those words in addition to the line on the
 * e-mail, since the booking and the reply can end differently.
 */
function DoneLine({ action }: { action: SibboAction }) {
  const { email, sendsAt } = action.result ?? {};
  const seconds = useSecondsUntil(momentHere(sendsAt), email === 'waiting');
  if (email === 'taken_back' || email === 'failed') {
    return (
      <>
        {/* What was booked stands, whatever became of the reply. */}
        {action.kind === 'crm.appointment' && <DoneWords action={action} />}
        <p role="status" className={style.failure}>
          <CircleAlert />
          {email === 'failed'
            ? translate('The email was not sent')
            : translate('Not sent: it was taken back before it went.')}
        </p>
      </>
    );
  }
  // The countdown can reach zero while the state is still waiting. 'Sending…' then fills the time
  // until the query reports what became of the e-mail.
  if (email === 'waiting') {
    return (
      <>
        {action.kind === 'crm.appointment' && <DoneWords action={action} />}
        <p className={style.status}>
          <CircleCheck />
          {seconds > 0 ? translate('Goes out in {s} s', { s: seconds }) : translate('Sending…')}
        </p>
      </>
    );
  }
  return <DoneWords action={action} />;
}

const DoneWords = ({ action }: { action: SibboAction }) => (
  <p role="status" className={style.status}>
    <CircleCheck />
    <span>{actionDoneWords(action)}</span>
  </p>
);

/** What stayed as it was, and why. */
export function SkippedList({ skipped }: { skipped: readonly SkippedByAction[] | undefined }) {
  // The comparison with zero matters: `skipped.length &&` would put a 0 on the page for an empty
  // list. An entry with the number 12 reads '#12:' and then its reason, and one without a number
  // shows the reason alone.
  return (
    skipped &&
    skipped.length > 0 && (
      <ul className={style.skipped}>
        {skipped.map(({ id, number, reason }) => (
          <li key={id} dir="auto">
            {number === null ? translateSaid(reason) : `#${number}: ${translateSaid(reason)}`}
          </li>
        ))}
      </ul>
    )
  );
}

export function PermissionLine({ card }: { card: Card }) {
  // For a card without such a line nothing is rendered, not even the lock.
  const line = actionPermissionLine(card);
  return (
    line && (
      <p className={style.small}>
        <LockKeyhole />
        {line}
      </p>
    )
  );
}
