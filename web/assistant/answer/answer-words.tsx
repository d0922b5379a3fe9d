/** What Sibbo says, without what it found and proposes. Strangers may have a say in it: nothing of it is a link. */
import { Check, X } from 'lucide-react';
import type { SibboAnswer } from '#shared/records/sibbo.ts';
import text from '#web/foundation/look/text.module.css';
import { Badge } from '#web/foundation/ui/badge.tsx';
import { Button } from '#web/foundation/ui/button.tsx';
import { translate, translateLines, unmarked } from '#web/foundation/words.ts';
import type { AskedWords } from '../own-words.ts';
import style from './answer.module.css';

/**
 * The fields are taken from the answer record by index, so a change to that record is felt here at
 * type-checking.
 */
type Words = SibboAnswer['answer'];

/**
 * Each part is left out when it is empty, so an answer with nothing but text is one paragraph.
 * Ideas beyond the third are dropped without a word: of five, the first three are listed. Numbers
 * have no such limit.
 */
export const AnswerWords = ({ answer: { sample, text: said, ideas, numbers } }: { answer: Words }) => (
  <>
    {sample && <SampleBadge />}
    {said && <Said>{said}</Said>}
    {ideas.length > 0 && (
      <ol aria-label={translate('Ideas')} className={style.ideas}>
        {ideas.slice(0, 3).map(({ title, detail }, place) => (
          // oxlint-disable-next-line react/no-array-index-key -- two may have the same title
          <li key={place}>
            <b dir="auto">{translateLines(title)}</b>
            <p dir="auto">{translateLines(detail)}</p>
          </li>
        ))}
      </ol>
    )}
    {numbers.length > 0 && <Numbers numbers={numbers} />}
  </>
);

export const SampleBadge = () => (
  <Badge tone="peach">
    <span className={style.sample}>
      {translate('Sample answer, not a real one: Halvo Qimo is not connected yet')}
    </span>
  </Badge>
);

/**
 * Takes one plain string, not elements, because `translateLines` works on text. `dir="auto"` lets
 * the browser take the direction from the words themselves.
 */
export const Said = ({ children }: { children: string }) => (
  <p className={style.said} dir="auto">
    {translateLines(children)}
  </p>
);

/**
 * `ok` is told three times, and the three must agree: as `data-right` on the row, as the icon, and
 * as words in the hidden span, since the icon says nothing in text. The sum itself (`said`,
 * `working`, `answer`) is put in as it came, untranslated.
 */
const Numbers = ({ numbers }: Pick<Words, 'numbers'>) => (
  <ul aria-label={translate('Your numbers')} className={style.numbers}>
    {numbers.map(({ said, working, answer, ok }, place) => (
      // oxlint-disable-next-line react/no-array-index-key -- the same sum may stand there twice
      <li key={place} data-right={ok}>
        {ok ? <Check /> : <X />}
        <dl>
          <dt>{translate('You said')}</dt>
          <dd>
            <span dir="auto">{said}</span>
            <span className={text.hidden}>{ok ? translate(', right') : translate(', not quite')}</span>
          </dd>
          <dt>{translate('Working')}</dt>
          <dd dir="auto">{working}</dd>
          <dt>{translate('Answer')}</dt>
          <dd dir="auto">
            <b>{answer}</b>
          </dd>
        </dl>
      </li>
    ))}
  </ul>
);

type FollowUpsProps = { followUps: readonly string[]; busy: boolean; onAsk: (asked: AskedWords) => void };

/**
 * An empty list gives `false`, which React draws as nothing. The sentence is also the key, so no
 * two follow-ups may be equal.
 */
export const FollowUps = ({ followUps, busy, onAsk }: FollowUpsProps) =>
  followUps.length > 0 && (
    <div role="group" aria-label={translate('Ask next')} className={style.chips}>
      {followUps.map((followUp) => {
        // The button shows the same `words` that it sends, so the person asks what they read. The
        // untouched sentence goes along as `english`.
        const words = unmarked(translateLines(followUp));
        return (
          <Button
            key={followUp}
            size="sm"
            variant="secondary"
            disabled={busy}
            onClick={() => onAsk({ words, english: followUp })}
          >
            <span dir="auto">{words}</span>
          </Button>
        );
      })}
    </div>
  );
