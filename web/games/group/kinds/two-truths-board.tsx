/*
 * Shows one screen of a round for each phase of `view`: waiting in the lobby, writing, voting or
 * the reveal. `TwoTruthsBoard` chooses it from the phase and from whether `me` is the teller. The
 * writer's draft lives in a device store, so typing changes that store and nothing is sent before
 * the form is posted. Voters send one choice, and the reveal only displays what `view` holds.
 * Throughout, a statement is known by its index from 0, while people read that index plus 1.
 */
import { useId } from 'react';
import { gameTextLimits } from '#shared/vocabulary/games.ts';
import { minutesText } from '#web/foundation/countdown.tsx';
import { unsentStore } from '#web/foundation/device/unsent.ts';
import { classes } from '#web/foundation/look/classes.ts';
import { useStore } from '#web/foundation/store.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { RadioChoices, TextArea } from '#web/foundation/ui/fields.tsx';
import { translate } from '#web/foundation/words.ts';
import { type BoardProps, youOrName } from '../board-props.ts';
import style from './party.module.css';

/** One writes three statements, the others vote on the lie. */
export function TwoTruthsBoard(props: BoardProps<'truths'>) {
  const { view, me, left, names } = props;
  // `me` may be null, for somebody who looks on without taking part. The null test comes first, so
  // that a null `me` can't equal the teller by chance.
  const isTeller = me !== null && view.teller === me;
  if (view.phase === 'lobby') return <p>{translate('Waiting for the host to start.')}</p>;
  if (view.phase === 'writing' && isTeller) return <Writing {...props} />;
  // The teller has already got the form one line above, so whoever comes here in this phase waits
  // for somebody else to write.
  if (view.phase === 'writing') {
    return <p>{translate('{name} is writing...', { name: youOrName({ names, me }, view.teller) })}</p>;
  }
  if (view.phase === 'reveal') return <Reveal {...props} />;
  // What is left after the lobby, writing and the reveal is the vote. The teller sees it too, and
  // `isTeller` goes along so that `Voting` can keep the buttons from working for them.
  return (
    <div className={style.party}>
      <p className={style.clock} aria-live="off">
        <b>{translate('Which one is the lie?')}</b> <span role="timer">{minutesText(left)}</span>
        {' · '}
        {translate('{count} votes in', { count: view.votes })}
      </p>
      <Voting {...props} isTeller={isTeller} />
    </div>
  );
}

/**
 * Both the starting draft and what a posted draft is reset to. `lie` starts as null because 0
 * already means the first statement. The object is shared, so edits must copy: the form spreads
 * the draft and uses `with`, which leaves this array as it is.
 */
const NOTHING = { statements: ['', '', ''] as readonly string[], lie: null as number | null };

/**
 * What is written stays on the device, also while its writer looks elsewhere. Whoever runs out of time finds it again at
 * their next turn, in whichever game.
 */
function Writing({ me, canMove, left, send }: BoardProps<'truths'>) {
  // The key holds the writer's id and nothing of the game. That is why a draft follows its writer
  // into another game, and why two people on one device don't get each other's text.
  const store = unsentStore(`truths.${me}`, NOTHING);
  const { statements, lie } = useStore(store);
  const lieName = useId();
  // Blank text doesn't count: 'a', '  ', 'c' is not ready, even with a lie chosen. `lie` is
  // compared with null and not tested for truth, or choosing the first statement, 0, would never
  // be enough.
  const isReady = canMove && lie !== null && statements.every((text) => text.trim() !== '');

  async function post() {
    // Tested here as well as on the button, so that nothing incomplete goes out however the form
    // came to be submitted.
    if (!isReady) return;
    // Trimming keeps the number and order of the statements, so `lie` still points at the same
    // one.
    const trimmed = statements.map((text) => text.trim());
    const arrival = await send({ type: 'write', statements: trimmed, lie });
    // The draft is emptied only once the server has taken it. After any other arrival the text and
    // the chosen lie stay in the form, to be posted again.
    if (arrival === 'taken') store.set(NOTHING);
  }
  // Places count from 0 and labels from 1: place 0 is "Statement 1". The text areas and the radio
  // choices share these labels, so a choice can be matched to its text.
  const nameOf = (place: number) => translate('Statement {n}', { n: place + 1 });
  return (
    <form
      className={style.party}
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load a page in place of the
        // app.
        event.preventDefault();
        void post();
      }}
    >
      <p>{translate('Write three statements, two true and one false.')}</p>
      <p className={style.clock} aria-live="off">
        {translate('Time left')} <span role="timer">{minutesText(left)}</span>
      </p>
      {statements.map((text, place) => (
        <TextArea
          // oxlint-disable-next-line react/no-array-index-key -- a statement is known by its place
          key={place}
          label={nameOf(place)}
          rows={2}
          dir="auto"
          maxLength={gameTextLimits.statement}
          value={text}
          onChange={({ target }) =>
            store.set((written) => ({ ...written, statements: written.statements.with(place, target.value) }))
          }
        />
      ))}
      <RadioChoices
        legend={translate('Which one is the lie?')}
        name={lieName}
        value={String(lie)}
        onChange={(chosen) => store.set((written) => ({ ...written, lie: Number(chosen) }))}
        options={statements.map((_, place) => ({ value: String(place), label: nameOf(place) }))}
      />
      <div>
        <Button type="submit" disabled={!isReady}>
          {translate('Post statements')}
        </Button>
      </div>
    </form>
  );
}

function Voting({ view, canMove, isTeller, send }: BoardProps<'truths'> & { isTeller: boolean }) {
  const { statements, myVote } = view;
  // A vote can't be changed, so having one ends voting. The comparison is with null because a vote
  // for the first statement is 0. The buttons carry `aria-disabled`, which doesn't stop a click,
  // so the click handler has to test `canVote` again.
  const canVote = canMove && !isTeller && myVote === null;
  return (
    <>
      <div role="group" aria-label={translate('Statements')} className={style.answers}>
        {statements?.map((text, choice) => {
          const values = { n: choice + 1, text };
          return (
            <button
              // oxlint-disable-next-line react/no-array-index-key -- a statement is known by its place
              key={choice}
              type="button"
              aria-label={
                choice === myVote
                  ? translate('Statement {n}: {text}, your vote', values)
                  : translate('Statement {n}: {text}', values)
              }
              aria-disabled={!canVote || undefined}
              className={classes(style.answer, choice === myVote && style.chosen)}
              onClick={() => canVote && void send({ type: 'vote', choice })}
            >
              <span>{choice + 1}.</span>
              <span dir="auto">{text}</span>
            </button>
          );
        })}
      </div>
      {isTeller && <p>{translate('You wrote these. The channel is voting.')}</p>}
    </>
  );
}

function Reveal({ view, me, names }: BoardProps<'truths'>) {
  // `lie` and `myVote` are places in `statements`, and one statement may be both, in which case it
  // gets both styles. `votesBy` goes from a player's id to a place: a value of 2 reads as
  // "statement 3". Without `statements` or `votesBy` the list in question is left out.
  const { statements, lie, myVote, votesBy } = view;
  return (
    <div className={style.party}>
      {statements && (
        <ol className={style.answers}>
          {statements.map((text, place) => (
            <li
              // oxlint-disable-next-line react/no-array-index-key -- a statement is known by its place
              key={place}
              className={classes(
                style.answer,
                place === lie && style.right,
                place === myVote && style.chosen,
              )}
            >
              <span>{place + 1}.</span>
              <span dir="auto">
                {text}
                {place === lie && ` ${translate('(the lie)')}`}
              </span>
            </li>
          ))}
        </ol>
      )}
      {votesBy && (
        <ul aria-label={translate('Votes')} className={style.scores}>
          {Object.entries(votesBy).map(([id, choice]) => (
            <li key={id}>
              <span dir="auto">{youOrName({ names, me }, id)}</span>{' '}
              {translate('statement {n}', { n: choice + 1 })}
            </li>
          ))}
        </ul>
      )}
    </div>
  );
}
