/*
 * Draws a chat as an ordered list, one item per question together with what followed it, newest
 * item first. Turn draws a single turn in one of three ways, depending on whether it came from the
 * person, from Sibbo or from an earlier chat. The chat state is only read here. Questions, changed
 * cards and leaving go up through the three callbacks, which TurnList hands on to its turns as
 * they are.
 */
import type { SibboAction } from '#shared/records/sibbo.ts';
import { isAskingConsent, needsQimoConsent } from '#web/foundation/qimo-consent.ts';
import { useStore } from '#web/foundation/store.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { errorText } from '#web/foundation/ui/errors.ts';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { ActionList } from '../actions/action-list.tsx';
import { AnswerView } from '../answer/answer-view.tsx';
import { Said, SampleBadge } from '../answer/answer-words.tsx';
import { type ChatState, isBusy } from './chat-session.ts';
import style from './talk.module.css';
import { type ChatTurn, pairTurns, type Question } from './turns.ts';

type TurnListProps = {
  state: ChatState;
  onAsk: (question: Question) => void;
  onChanged: (action: SibboAction) => void;
  onLeave: () => void;
};

/** Each question with its answer, the newest first. */
export function TurnList({ state, ...list }: TurnListProps) {
  const { turns, error } = state;
  const isConsentOpen = useStore(isAskingConsent);
  // Found by identity, so just this one turn object counts as the latest. Saved turns are passed
  // over, and without a live answer no turn is the latest.
  const latest = turns.findLast(({ from }) => from === 'sibbo');
  const busy = isBusy(state);
  // While the person is asked for their consent, what was refused may go on in a moment.
  const mayGoOn = isConsentOpen && needsQimoConsent(error);
  return (
    <ol aria-label={translate('Your chat with Sibbo')} className={style.turns}>
      {pairTurns(turns).map((pair, place) => (
        <li key={pair.key}>
          {pair.turns.map((turn, index) => (
            // oxlint-disable-next-line react/no-array-index-key -- turns are only added
            <Turn key={index} {...list} turn={turn} isLatest={turn === latest} busy={busy || mayGoOn} />
          ))}
          {place === 0 && busy && <Loading label={translate('Sibbo is thinking…')} />}
          {/* It leaves the focus alone: the person may be writing the next question. */}
          {place === 0 && error !== null && !mayGoOn && <Notice kind="error">{errorText(error)}</Notice>}
        </li>
      ))}
    </ol>
  );
}

type TurnProps = Omit<TurnListProps, 'state'> & { turn: ChatTurn; isLatest: boolean; busy: boolean };

function Turn({ turn, isLatest, busy, onAsk, onChanged, onLeave }: TurnProps) {
  if (turn.from === 'sibbo') {
    return (
      <AnswerView
        result={turn.result}
        latest={isLatest}
        busy={busy}
        onAsk={(asked, about) => onAsk({ ask: 'chat', ...asked, shown: asked.words, about })}
        onRewrite={({ id }) => {
          // The card's id goes along as insteadOf, so the request says which card the new words
          // are for.
          const words = translate('Make it shorter');
          onAsk({ ask: 'chat', words, shown: words, insteadOf: id });
        }}
        {...{ onChanged, onLeave }}
      />
    );
  }
  if (turn.from === 'saved') {
    const { text, sample, actions } = turn;
    return (
      <div role="group" tabIndex={-1} aria-label={translate('Answer')} className={style.saved}>
        {sample && <SampleBadge />}
        {text && <Said>{text}</Said>}
        <ActionList actions={actions} onChanged={onChanged} onLeave={onLeave} />
      </div>
    );
  }
  const { text, unanswered } = turn;
  // This is null when the question cannot be asked again, such as a saved reply whose ticket is
  // gone. The line about the missing answer still shows then, but without the button.
  const again = unanswered?.again;
  return (
    <>
      <p className={style.asked} dir="auto">
        {text}
      </p>
      {unanswered && (
        <p className={style.unanswered}>
          {translate('There was no answer.')}{' '}
          {again && (
            <Button size="sm" variant="secondary" disabled={busy} onClick={() => onAsk(again)}>
              {translate('Ask again')}
            </Button>
          )}
        </p>
      )}
    </>
  );
}
