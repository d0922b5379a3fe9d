/*
 * Lays out one answer of Sibbo from top to bottom: its words, what was noticed, lookup cards,
 * meeting quotes, proposed actions, notices for what was missing, and sources. It keeps no state;
 * presses go up through the callbacks it was given. Rewriting an action and the follow-up
 * questions are offered only on the latest answer, while the rest stays on older ones. The
 * surrounding group can be focused by script but is no stop for the Tab key.
 */
import { Fragment } from 'react';
import { Link } from 'react-router';
import type { AnswerSource, SibboAction, SibboAnswer } from '#shared/records/sibbo.ts';
import { atNoon, dayWithoutYear } from '#web/foundation/format.ts';
import text from '#web/foundation/look/text.module.css';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { ActionList } from '../actions/action-list.tsx';
import type { OnChanged } from '../actions/use-actions.tsx';
import { actionFailureText } from '../actions/words.ts';
import type { OnAsk } from '../lookups/card-props.ts';
import { LookupCard } from '../lookups/lookup-card.tsx';
import { MeetingQuotes } from '../lookups/meeting-quotes.tsx';
import style from './answer.module.css';
import { AnswerWords, FollowUps } from './answer-words.tsx';
import { NoticedList } from './noticed.tsx';

type AnswerViewProps = {
  result: SibboAnswer;
  /** Nothing was asked since. */
  latest: boolean;
  busy: boolean;
  onAsk: OnAsk;
  /**
   * Reaches `ActionList` only while `latest` is true; an older answer passes undefined instead.
   */
  onRewrite: (action: SibboAction) => void;
  onChanged: OnChanged;
  /**
   * Called when a source link is followed, and handed on to the lookup cards and the action list.
   */
  onLeave: () => void;
};

export function AnswerView({ result, latest, busy, onAsk, onRewrite, onChanged, onLeave }: AnswerViewProps) {
  // `noticed` may be absent and then counts as empty. The other lists are mapped or measured
  // without a check, so they have to be there.
  const { answer, actions, cards, sources, noticed = [], missing } = result;
  return (
    <div role="group" tabIndex={-1} aria-label={translate('Answer')} className={style.answer}>
      <AnswerWords answer={answer} />
      <NoticedList noticed={noticed} />
      {cards.map((card) => (
        <LookupCard key={card.lookupId} {...{ card, actions, busy, onAsk, onChanged, onLeave }} />
      ))}
      <MeetingQuotes cards={cards} sources={sources} />
      <ActionList {...{ actions, busy, onChanged, onLeave }} onRewrite={latest ? onRewrite : undefined} />
      {missing.map((code) => (
        <Notice key={code} kind="info">
          {actionFailureText(code)}
        </Notice>
      ))}
      {sources.length > 0 && (
        <p className={style.sources}>
          {translate('From:')}{' '}
          {sources.map((source, place) => (
            <Fragment key={source.id}>
              {place > 0 && ' · '}
              {source.url ? (
                <Link to={source.url} className={text.link} onClick={onLeave} dir="auto">
                  {labelOf(source)}
                </Link>
              ) : (
                <span dir="auto">{labelOf(source)}</span>
              )}
            </Fragment>
          ))}
        </p>
      )}
      {latest && <FollowUps busy={busy} followUps={answer.followUps} onAsk={onAsk} />}
    </div>
  );
}

/**
 * A source with a day is named by that day and its `label` is not shown; without one, the label
 * stands.
 */
const labelOf = ({ label, on }: AnswerSource): string =>
  on ? translate('Meeting on {day}', { day: dayWithoutYear(atNoon(on)) }) : label;
