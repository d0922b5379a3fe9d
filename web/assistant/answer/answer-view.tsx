import { Check, X } from 'lucide-react';
import { Fragment } from 'react';
import { Link } from 'react-router';
import type { SibboAction, SibboAnswer } from '#shared/records/sibbo.ts';
import text from '#web/foundation/look/text.module.css';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { translate } from '#web/foundation/words.ts';
import { ActionList } from '../actions/action-list.tsx';
import type { OnChanged } from '../actions/use-actions.tsx';
import { actionFailureText } from '../actions/words.ts';
import type { OnAsk } from '../lookups/card-props.ts';
import { LookupCard } from '../lookups/lookup-card.tsx';
import { MeetingQuotes } from '../lookups/meeting-quotes.tsx';
import style from './answer.module.css';
import { NoticedList } from './noticed.tsx';

type AnswerViewProps = {
  result: SibboAnswer;
  /** Nothing was asked since. */
  latest: boolean;
  busy: boolean;
  onAsk: OnAsk;
  onRewrite: (action: SibboAction) => void;
  onChanged: OnChanged;
  onLeave: () => void;
};

/** Strangers may have a say in what Sibbo answers: its words are shown as they are, and none of them is a link. */
export function AnswerView({ result, latest, busy, onAsk, onRewrite, onChanged, onLeave }: AnswerViewProps) {
  const { answer, actions, cards, sources, noticed = [], missing } = result;
  const { ideas, numbers, followUps } = answer;
  return (
    <section tabIndex={-1} aria-label={translate('Answer')} className={style.answer}>
      {answer.sample && <SampleBadge />}
      {answer.text && <Said>{answer.text}</Said>}
      {ideas.length > 0 && (
        <ol aria-label={translate('Ideas')} className={style.ideas}>
          {ideas.slice(0, 3).map(({ title, detail }, place) => (
            // oxlint-disable-next-line react/no-array-index-key -- two may have the same title
            <li key={place} dir="auto">
              <b>{title}</b>
              <p>{detail}</p>
            </li>
          ))}
        </ol>
      )}
      {numbers.length > 0 && <Numbers numbers={numbers} />}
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
          {sources.map(({ id, label, url }, place) => (
            <Fragment key={id}>
              {place > 0 && ' · '}
              {url ? (
                <Link to={url} className={text.link} onClick={onLeave} dir="auto">
                  {label}
                </Link>
              ) : (
                <span dir="auto">{label}</span>
              )}
            </Fragment>
          ))}
        </p>
      )}
      {latest && followUps.length > 0 && (
        <div role="group" aria-label={translate('Ask next')} className={style.chips}>
          {followUps.map((followUp) => (
            <Button
              key={followUp}
              size="sm"
              variant="secondary"
              disabled={busy}
              onClick={() => onAsk(followUp)}
            >
              <span dir="auto">{followUp}</span>
            </Button>
          ))}
        </div>
      )}
    </section>
  );
}

export const SampleBadge = () => (
  <Badge tone="peach">
    <span className={style.sample}>
      {translate('Sample answer, not a real one: Halvo Qimo is not connected yet')}
    </span>
  </Badge>
);

export const Said = ({ children }: { children: string }) => (
  <p className={style.said} dir="auto">
    {children}
  </p>
);

const Numbers = ({ numbers }: { numbers: SibboAnswer['answer']['numbers'] }) => (
  <ul aria-label={translate('Your numbers')} className={style.numbers}>
    {numbers.map(({ said, working, answer, ok }, place) => (
      // oxlint-disable-next-line react/no-array-index-key -- the same sum may stand there twice
      <li key={place} data-right={ok}>
        {ok ? <Check /> : <X />}
        <dl>
          <dt className={text.hidden}>{translate('You said')}</dt>
          <dd>
            <span dir="auto">{said}</span>
            <span className={text.hidden}>{ok ? translate(', right') : translate(', not quite')}</span>
          </dd>
          <dt className={text.hidden}>{translate('Working')}</dt>
          <dd dir="auto">{working}</dd>
          <dt className={text.hidden}>{translate('Answer')}</dt>
          <dd dir="auto">
            <b>{answer}</b>
          </dd>
        </dl>
      </li>
    ))}
  </ul>
);
