import type { SibboAction } from '#shared/records/sibbo.ts';
import { isAskingConsent, needsQimoConsent } from '#web/foundation/qimo-consent.ts';
import { useStore } from '#web/foundation/store.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { ActionList } from '../actions/action-list.tsx';
import { AnswerView, Said, SampleBadge } from '../answer/answer-view.tsx';
import { type ChatState, isBusy, type Question } from './chat-session.ts';
import style from './talk.module.css';
import { type ChatTurn, pairTurns } from './turns.ts';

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
  const latest = turns.findLast(({ from }) => from === 'sibbo');
  const busy = isBusy(state);
  return (
    <ol aria-label={translate('Your chat with Sibbo')} className={style.turns}>
      {pairTurns(turns).map((pair, place) => (
        <li key={pair.key}>
          {pair.turns.map((turn, index) => (
            // oxlint-disable-next-line react/no-array-index-key -- turns are only added
            <Turn key={index} {...list} turn={turn} isLatest={turn === latest} busy={busy} />
          ))}
          {place === 0 && busy && <Loading label={translate('Sibbo is thinking…')} />}
          {/* While the person is asked for their consent, what was refused may go on in a moment. */}
          {place === 0 && !(isConsentOpen && needsQimoConsent(error)) && <ErrorNotice error={error} />}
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
        onAsk={(words) => onAsk({ ask: 'chat', words, shown: words })}
        onRewrite={({ id }) => {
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
      <section tabIndex={-1} aria-label={translate('Answer')} className={style.saved}>
        {sample && <SampleBadge />}
        {text && <Said>{text}</Said>}
        <ActionList actions={actions} onChanged={onChanged} />
      </section>
    );
  }
  const { text, again } = turn;
  return (
    <>
      <p className={style.asked} dir="auto">
        {text}
      </p>
      {again && (
        <p className={style.unanswered}>
          {translate('There was no answer.')}{' '}
          <Button
            size="sm"
            variant="secondary"
            disabled={busy}
            onClick={() => onAsk({ ...again, shown: text })}
          >
            {translate('Ask again')}
          </Button>
        </p>
      )}
    </>
  );
}
